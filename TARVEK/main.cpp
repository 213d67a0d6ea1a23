/*
 * Reads the command line and either renders one request without a window or runs the desktop
 * program. The identity is set before the application and the texts, which come later and may ask
 * for it.
 */
#include <iostream>
#include <string>

#include "platform/application.h"
#include "tarvek/app/tarvekapp.h"
#include "tarvek/identity.h"
#include "toolkit/texts.h"

int main(int argc, char** argv) {
    Platform::setProgram(TarvekIdentity());
    const BatchRequest request = BatchRequest::read(argc, argv);

    // To the desktop, every word of a command line is a file to open.
    std::string program = argv[0], model = request.model;
    char* words[] = {program.data(), model.data(), nullptr};
    // A model to be shown in a window gives 2 words; no model, or an unseen run, gives 1.
    int count = model.empty() || request.rendersUnseen() ? 1 : 2;
    if (count == 1) words[1] = nullptr;

    using Platform::Starts;
    const Platform::Application application(count, words,
                                            request.rendersUnseen() ? Starts::Unseen : Starts::OncePerUser);
    if (application.handedOver()) {
        // Handing over a plain model counts as success, but a request for more ends with 1, as it
        // was not carried out.
        if (!request.asksForMore()) return 0;
        std::cerr << "tarvek: The model opens in the Tarvek that is running, without the view, size and file "
                     "that were "
                     "asked for. Close that one first, or save without a window: -quit MODEL VIEW WIDTH "
                     "HEIGHT FILE\n";
        return 1;
    }
    if (LoadTexts()) {
        std::cerr << "Files of the program are missing or damaged in "
                  << Platform::program().resources.parent_path() << ". Please install it again.\n";
        return 1;
    }
    CTarvekApp tarvek;
    return request.rendersUnseen() ? RenderUnseen(request) : tarvek.run(request);
}
