/*
 * Sets up the program and runs it, unless the application reports that it was handed over: then it
 * ends with 0 before the texts are loaded.
 */
#include "platform/application.h"
#include "tessavel/identity.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/texts.h"

int main(int argc, char** argv) {
    Platform::setProgram(TessavelIdentity());
    const Platform::Application application(argc, argv);
    if (application.handedOver()) return 0;
    LoadTexts();
    CTessavelApp tessavel;
    return tessavel.run();
}
