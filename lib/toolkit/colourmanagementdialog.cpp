/*
 * Runs the colour settings as a modal dialog that works directly on the shared ColourManagement
 * object. The constructor fills the controls from it and installs the handler, and each change
 * then goes through apply into the object and redraws the windows. Because choices take effect at
 * once, run notes them before the loop and afterwards either saves the new ones or puts the old
 * ones back. It also disposes of the window, so a dialog object is good for one run.
 */
#include <algorithm>

#include "platform/alert.h"
#include "platform/control.h"
#include "platform/eventkinds.h"
#include "platform/interfacefile.h"
#include "platform/program.h"
#include "platform/runloop.h"
#include "platform/workspace.h"
#include "toolkit/colourmanagement.h"

using Platform::Control;
using Platform::Event;
using Platform::Status;
namespace Events = Platform::Events;

namespace {

// These numbers find the controls in the interface file, so the order can't change here alone.
enum ControlNumber { WorkingPopUp = 1, IntentPopUp, SoftProofBox, TargetPopUp, OkButton, CancelButton };

class ColourManagementDialog {
public:
    explicit ColourManagementDialog(Platform::Window itsWindow) : window(itsWindow) {
        fill(working, colours.displayProfiles());
        fill(target, colours.outputProfiles());
        // Without printers the pop-up still gets one blank item, which keeps its range at 1 to 1.
        // Choosing it ends as index 0, since the list is empty.
        if (colours.outputProfiles().empty()) fill(target, {std::wstring()});
        // Item 1 stands for no profile, so index 3 is item 4. The menu must therefore bring one
        // item of its own before the names are appended. The printer pop-up has no such item, and
        // there index 3 is item 3.
        working.setValue(colours.workingIndex() + 1);
        intent.setValue(static_cast<int>(colours.renderingIntent()) + 1);
        softProof.setValue(colours.softProof());
        target.setValue(colours.targetIndex());
        target.setEnabled(colours.softProof());
        window.setDefaultButton(control(OkButton));
        window.setCancelButton(control(CancelButton));
        // The handler keeps a pointer to this object, which must outlive the window; run disposes
        // of the window while the object still exists.
        Platform::Handler::install(
            window, {Events::ControlHit, Events::CommandProcess, Events::WindowClose},
            [this](Platform::HandlerCall&, const Event& event) { return handle(event); });
    }

    void run() {
        const Choice before = choice();
        window.show();
        window.select();
        runModalLoop(window);
        window.hide();
        if (accepted)
            colours.save();
        else
            takeBack(before);
        window.dispose();
    }

private:
    struct Choice {
        int working, target;
        Platform::RenderingIntent intent;
        bool softProof;
    };
    Choice choice() const {
        return {colours.workingIndex(), colours.targetIndex(), colours.renderingIntent(),
                colours.softProof()};
    }

    Control control(ControlNumber number) const {
        return Control(window.findControl({Platform::program().signature, number}));
    }
    static void fill(Control popUp, const std::vector<std::wstring>& names) {
        for (const std::wstring& name : names) popUp.menu().append(name);
        popUp.setRange(1, popUp.menu().itemCount());
    }

    Status handle(const Event& event) {
        if (event.is(Events::ControlHit)) return apply(Control(event.valueOr(Platform::Params::View, {})));
        const Platform::Code command = event.valueOr(Platform::Params::Command, {}).id;
        if (command == Platform::AlertCommand::Default) {
            window.clearFocus();
            accepted = true;
        } else if (!event.is(Events::WindowClose) && command != Platform::AlertCommand::Cancel) {
            // Commands other than OK and Cancel pass through. Closing the window gets past this
            // branch with accepted still false, so it ends like Cancel.
            return Platform::EventNotHandled;
        }
        quitModalLoop(window);
        // Counts as handled for a close, too: run still needs the window, to hide and dispose of
        // it.
        return Platform::NoError;
    }

    Status apply(Control changed) {
        if (changed == working) {
            colours.chooseWorking(working.value() - 1);
        } else if (changed == intent) {
            colours.setIntent(static_cast<Platform::RenderingIntent>(intent.value() - 1));
        } else if (changed == softProof) {
            colours.setSoftProof(softProof.value() != 0);
            target.setEnabled(colours.softProof());
            // The pop-up shows a printer from the start: that one is meant.
            if (colours.softProof() && !colours.targetIndex()) colours.chooseTarget(target.value());
        } else if (changed == target) {
            colours.chooseTarget(target.value());
        } else {
            // Hits on OK and Cancel end here as well, without a redraw.
            return Platform::EventNotHandled;
        }
        RedrawAllWindows();
        return Platform::NoError;
    }

    void takeBack(const Choice& before) {
        const Choice now = choice();
        // Choosing a profile reads its file again, so it's done just for an index that changed.
        if (now.working != before.working) colours.chooseWorking(before.working);
        if (now.target != before.target) colours.chooseTarget(before.target);
        colours.setIntent(before.intent);
        colours.setSoftProof(before.softProof);
        // A different printer alone matters only if the proof was on before. If it was off then
        // and is on now, the changed softProof already asks for the redraw.
        if (now.working != before.working || now.intent != before.intent ||
            now.softProof != before.softProof || (now.target != before.target && before.softProof))
            RedrawAllWindows();
    }

    ColourManagement& colours = ColourManagement::instance();
    const Platform::Window window;
    // Members are initialised in the order of their declaration, and control() searches window, so
    // window has to stay above these.
    const Control working = control(WorkingPopUp), intent = control(IntentPopUp),
                  softProof = control(SoftProofBox), target = control(TargetPopUp);
    bool accepted = false;
};

}  // namespace

void RunColourManagementDialog() {
    Platform::InterfaceFile file;
    Platform::Window window;
    // A nonzero status means failure: no dialog appears and the settings stay as they are.
    if (Platform::InterfaceFile::open("colourmanagement", file) ||
        file.createWindow("ColourManagement", window))
        return;
    ColourManagementDialog(window).run();
}

void RedrawAllWindows() { Platform::Workspace::invalidate(); }
