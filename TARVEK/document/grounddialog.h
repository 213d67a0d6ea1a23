#pragma once

class CTarvekDoc;

// Asks how large the ground is to be, and how high, and lays it under the model.
void EditGroundPlane(CTarvekDoc& document);
