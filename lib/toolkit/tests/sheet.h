/*
 * Gives tests a sheet window on a document window, built from an interface file in the test data,
 * and records what the sheet's controls report. A handler on the sheet turns each change of a
 * control and each command into a line of the log, and reports hands these lines out and empties
 * the log. A test can also set changed to act on a control while its report is being handled. The
 * program's identity is replaced for the length of a test and put back at its end.
 */
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "platform/interfacefile.h"
#include "platform/program.h"
#include "platform/testing/driver.h"
#include "toolkit/anycontrol.h"

// A sheet with one of every control, and a record of what its window hears from them.
class ControlSheet : public testing::Test {
protected:
    ControlSheet() {
        // The identity has to be in place before the interface file is opened, since its resources
        // folder is in the test data.
        Platform::setProgram({.identifier = "test.controls",
                              .name = L"Controls",
                              .eventClass = 0x74657374,
                              .signature = 0x74657374,
                              .resources = std::filesystem::path(TEST_DATA) / "resources"});
        Platform::InterfaceFile file;
        EXPECT_EQ(Platform::InterfaceFile::open("controls", file), Platform::NoError);
        EXPECT_EQ(file.createWindow("Sheet", window), Platform::NoError);
        document.show();
        document.select();
        window.showSheet(document);
        Platform::Handler::install(
            window, {KindOf(ProgramEvent::ControlUpdated), Platform::Events::CommandProcess},
            [this](Platform::HandlerCall&, const Platform::Event& event) {
                if (event.eventClass() == Platform::Events::CommandClass) {
                    // A command without a number, or an event that carries none, is not recorded.
                    if (event.valueOr(Platform::Params::Command, {}).id) log.push_back(CommandIdText(event));
                } else {
                    AnyControl* const control = event.valueOr(ProgramParams::Control, nullptr);
                    std::wstring line = std::to_wstring(control->control().controlId().id);
                    if (event.has(ProgramParams::Clicks.name)) line += L" twice";
                    log.push_back(line);
                    if (changed) changed(*control);
                }
                // The events are only listened to, so whatever else handles them still gets them.
                return Platform::EventNotHandled;
            });
        Platform::Testing::settle();
        window.clearFocus();  // which is in the first field
        // Opening the sheet and moving the focus may have reported something; a test starts with
        // an empty log.
        log.clear();
    }
    ~ControlSheet() override {
        // The sheet goes before the document it is attached to, and the identity is put back once
        // both are gone.
        window.dispose();
        document.dispose();
        Platform::Testing::settle();
        Platform::setProgram(before);
    }

    // What has been reported since the last call: the controls' numbers, and commands.
    std::wstring reports() {
        std::wstring all;
        // The exchange leaves the log empty while its old lines are joined: a change of control 3
        // and then a double click on 5 give "3, 5 twice".
        for (const std::wstring& line : std::exchange(log, {})) all += (all.empty() ? L"" : L", ") + line;
        return all;
    }

    static Platform::Point at(const AnyControl& control, double x, double y) {
        return control.control().convert(Platform::Point{x, y}, Platform::Coordinates::View,
                                         Platform::Coordinates::Workspace);
    }

    // Members are initialized before the constructor's body runs, so this still holds the identity
    // from before the test.
    const Platform::ProgramIdentity before = Platform::program();
    const Platform::Window document =
        Platform::Window::create(Platform::WindowClass::Document, {}, {60, 60, 800, 640});
    Platform::Window window;
    std::function<void(AnyControl&)> changed;

private:
    std::vector<std::wstring> log;
};
