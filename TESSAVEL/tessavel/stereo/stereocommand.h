#pragma once

class MacVumoDocument;

// Asks how, and adds layers that show the document as two eyes would see it.
void StereoPairCommand(MacVumoDocument& document);
