#pragma once

class CTarvekDoc;

// Lets the user hide materials of the model: windows, ceilings, whatever stands in the way.
void EditMaterials(CTarvekDoc& document);
