#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "platform/image.h"
#include "platform/input.h"
#include "platform/view.h"
#include "platform/window.h"

// Works a program as its user does: with mouse and keys, which take the same way as real ones. Points are the
// workspace's. Every call returns when the program has nothing left to do.
namespace Platform::Testing {

// The workspace's size, whatever the screen. Before anything shows.
void setWorkspaceSize(int width, int height);
void resizeWorkspace(int width, int height);  // as the user does with its frame

// The mouse. Clicks that belong together are one call: those of two calls never make a double click. The hand
// trembles a little in the second one.
void click(Point where, int count = 1, std::uint32_t modifiers = 0, int button = 1);
void drag(Point from, Point to, std::uint32_t modifiers = 0, int button = 1);  // in eight steps
void moveTo(Point where, std::uint32_t modifiers = 0);
void moveInARow(const std::vector<Point>& way);  // as it comes when the program was busy meanwhile
bool mergesMoves();  // whether of such moves only the last would come from the desktop
void press(Point where, std::uint32_t modifiers = 0, int button = 1);
void release(Point where, std::uint32_t modifiers = 0, int button = 1);
void wheel(Point where, int notches, std::uint32_t modifiers = 0);

// The mouse is a pen that presses this hard, 0 to 1, or the other end of one; none: it is a mouse again. Not
// every tablet tells when a pen comes near and leaves.
void holdPen(std::optional<double> pressure, bool eraser = false, bool isTold = true);

void click(View view, int count = 1, std::uint32_t modifiers = 0, int button = 1);  // into its middle
Point middleOf(View view);
// What shows on the workspace under this name: the title or the first words of the help tag. None when the
// user couldn't find it, or it is greyed out.
View named(const std::wstring& name);
// What interface files call the view and all that is in it.
std::set<std::string> namesIn(View view);

// The keyboard. Characters without a sign are those of KeyChar.
void key(char32_t character, std::uint32_t modifiers = 0, int repeats = 0);  // as long as it is held
void type(const std::wstring& text);
void holdModifiers(std::uint32_t modifiers);  // until it is called with other ones

// Input that comes while the program is busy: it waits until the program looks for it.
void keyAhead(char32_t character, std::uint32_t modifiers = 0);
void clickAhead(Point where);

// Whether a menu has popped up, or a modal window or dialog runs its loop.
bool isAsking();
// Runs the function when the program next waits for an answer: a menu has popped up, a modal window or dialog
// runs its loop. Say so before the call that opens it.
void whenAsked(std::function<void()> answer);

// Answers the alert, sheet or file dialog in front with its button: 1 agrees, 2 cancels, 3 is the other one.
// False when none shows. Those that block their caller are answered from whenAsked.
bool answer(int button);
// Names these files of one folder in the file dialog in front, and agrees.
bool answer(const std::vector<std::filesystem::path>& files);

std::vector<Code> menuBarCommands();  // also those of hidden items
// Opens the menus that lead to the item and clicks it. False when the menu bar has no such item, or it is
// disabled by then.
bool chooseFromMenuBar(Code command);
// Clicks the item with this text in the menu that is open.
bool chooseFromOpenMenu(const std::wstring& text);
// The same by its place among those that can be chosen, from 0.
bool chooseFromOpenMenu(int item);
int openMenuItems();  // how many there are; 0 when no menu is open

// Files from another program, dropped there.
void dropFiles(Point where, const std::vector<std::filesystem::path>& files);

// Starts the program again with these files, as the user does while it runs. True when the running one took
// them.
bool startAgain(const std::vector<std::filesystem::path>& files,
                const std::vector<std::filesystem::path>& print = {});

// Lets the program do what waits: events, timers that are due, drawing.
void settle();
// The same for so many seconds.
void pass(double seconds);

// The workspace as it shows, with open menus and dialogs, as PNG.
bool savePicture(const std::filesystem::path& file);
// The same without dialogs, but as it was last drawn: what nobody has redrawn shows as it was before.
Image screen();

}  // namespace Platform::Testing
