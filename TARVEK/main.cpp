#include <iostream>

#include "platform/application.h"
#include "tarvek/app/tarvekapp.h"
#include "tarvek/identity.h"
#include "toolkit/texts.h"

int main(int argc, char** argv) {
    Platform::setProgram(TarvekIdentity());
    const Platform::Application application(argc, argv);
    if (application.handedOver()) return 0;
    if (LoadTexts()) {
        std::cerr << "Files of the program are missing or damaged in "
                  << Platform::program().resources.parent_path() << ". Please install it again.\n";
        return 1;
    }
    CTarvekApp tarvek;
    return tarvek.run();
}
