#pragma once

#include <atomic>
#include <filesystem>
#include <functional>
#include <list>
#include <string>
#include <thread>
#include <vector>

#include "platform/runloop.h"
#include "platform/view.h"
#include "platform/window.h"

// For tests that do whatever a user can, without knowing what it is for.
namespace Platform::Testing {

// Brings the window to the front, and lists the controls, and views of the program's own, that the mouse can
// reach in it; its toolbar, too. Buttons that end a dialog aren't among them.
std::vector<View> viewsToWork(Window window);

// One thing that can be done with a view: to click it, to bring its slider to an end, to enter a number that
// is far too large.
struct Deed {
    std::string name;
    std::function<void()> act;  // nothing when the view can't be reached any more
};
// Onto views of the program's own this file is dropped, too.
std::vector<Deed> deedsWith(View view, const std::filesystem::path& toDrop = {});
std::string describe(View view);  // its window, number and kind, to find it again

// Answers whatever the program asks while this lives, with the way out. When the program works for long, its
// user presses Escape.
class AnyAnswer {
public:
    AnyAnswer();
    ~AnyAnswer();

    // From menus that pop up this item is chosen, counted from 0 and round and round; -1: none.
    int item = -1;
    int itemsSeen = 0;       // in the last one
    std::wstring itemNamed;  // this one, when the menu has it
    // Does it as often as the menu that pops up by it has items, and chooses each once.
    void tryAllItems(const Deed& deed);
    // Works a dialog before it is left, or leaves it itself. It may ask further questions.
    std::function<void(Window dialog)> inDialog;
    std::atomic<double> patience = 2;  // seconds of its work

    void leaveDialogs();  // those that nobody waits for, too

private:
    void tick();
    bool answerOne();

    int attempts = 0;
    bool waited = false;  // for the mouse, when it was looked at last
    std::vector<Window> worked;
    std::vector<Window> inWork;  // their way out comes later
    Window answering;
    std::list<Timer> work;
    Timer timer;

    std::atomic<double> lastHeard;
    std::atomic<bool> ends = false;
    std::thread impatience;
};

}  // namespace Platform::Testing
