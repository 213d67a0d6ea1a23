/*
 * Turns FBX text into a tree of elements in one pass from start to end. parseElements reads a name
 * and its colon, has parseValues read what follows and calls itself for a block in braces, until
 * the block or the text ends. All methods move the same position on, so each must leave it where
 * the next expects it. Numbers aren't converted here: they stay text, a long list as one piece.
 */
#include <algorithm>
#include <cstring>

#include "zuvtarve/fbx/element.h"
#include "zuvtarve/fbx/numbers.h"

namespace Zuv::Fbx {

namespace {

bool StartsNumber(char c) { return (c >= '0' && c <= '9') || c == '-' || c == '+' || c == '.'; }
bool EndsWord(char c) {
    return IsBlank(c) || c == ',' || c == ':' || c == '{' || c == '}' || c == '"' || c == ';';
}

// Name: value, value, … { elements }
class TextParser {
public:
    TextParser(std::string_view contents, const Checkpoint& checkpoint)
        : start_(contents.data()),
          at_(contents.data()),
          end_(contents.data() + contents.size()),
          checkpoint_(checkpoint) {}

    Element parse() {
        Element root;
        parseElements(root.children, 0);
        return root;
    }

private:
    [[noreturn]] void fail(const char* text) const {
        throw FormatError(text, 1 + static_cast<std::size_t>(std::count(start_, at_, '\n')));
    }

    // Also over comments. Answers false at the end.
    bool skipBlanks() {
        for (; at_ != end_; ++at_) {
            if (*at_ == ';') {
                // Stays on the line break, which the loop then steps over; at the end of the text
                // that step would lead past end_, hence the return.
                at_ = std::find(at_, end_, '\n');
                if (at_ == end_) return false;
            } else if (!IsBlank(*at_)) {
                return true;
            }
        }
        return false;
    }

    // Blanks are passed even when the answer is false, so a caller that must go back keeps its own
    // position.
    bool take(char c) {
        if (!skipBlanks() || *at_ != c) return false;
        ++at_;
        return true;
    }

    std::string_view takeWord() {
        const char* const from = at_;
        while (at_ != end_ && !EndsWord(*at_)) ++at_;
        return {from, at_};
    }

    void parseElements(std::vector<Element>& list, int level) {
        if (level > DeepestLevel) fail("The model is damaged");
        while (skipBlanks()) {
            // At level 0 a closing brace has nothing to close: takeWord then finds no name, and
            // the parse fails.
            if (*at_ == '}' && level > 0) {
                ++at_;
                return;
            }
            const std::string_view name = takeWord();
            if (name.empty() || !take(':')) {
                if (list.empty() && level == 0) throw FormatError("There is no FBX model");
                fail("The model is damaged");
            }
            if (checkpoint_ && ++count_ % 10000 == 0) checkpoint_();
            // The reference holds while the children are read, as they go to another list.
            Element& element = list.emplace_back();
            element.name = name;
            parseValues(element.values);
            if (take('{')) parseElements(element.children, level + 1);
        }
        if (level > 0) fail("The model is cut short");
    }

    void parseValues(std::vector<Value>& values) {
        if (!skipBlanks()) return;
        if (*at_ == '*') {
            values.push_back(takeArray());
            return;
        }
        bool onlyNumbers = true;
        const char* const listStart = at_;
        do {
            if (!skipBlanks()) return;
            const char* const from = at_;
            if (*at_ == '"') {
                ++at_;
                const char* const close = std::find(at_, end_, '"');
                if (close == end_) fail("The model is cut short");
                values.emplace_back(Value::String, std::string_view(at_, close));
                at_ = close + 1;
                onlyNumbers = false;
            } else if (StartsNumber(*at_)) {
                values.emplace_back(Value::NumberText, takeWord());
            } else {
                const std::string_view word = takeWord();
                // A brace ends the values here. Before a comma the empty word is a value left out:
                // ", 5" gives None and 5.
                if (word.empty() && *at_ != ',') return;
                // Where a value is left out, the next element follows at once.
                if (skipBlanks() && *at_ == ':') {
                    // With "A:" on one line and "B: 1" on the next, B was read as a value of A;
                    // going back lets parseElements take it as a name.
                    at_ = from;
                    return;
                }
                values.emplace_back(word.empty() ? Value::None : Value::Word, word);
                onlyNumbers = false;
            }
            // Past the limit the separate values give way to a single one, whose text runs from
            // the first number to the last, commas included.
            if (onlyNumbers && values.size() > LongestListOfValues) {
                skipNumbers();
                values.assign(1, {Value::NumberText, std::string_view(listStart, at_)});
                return;
            }
        } while (take(','));
    }

    // Older files have their long lists without a count and brackets.
    void skipNumbers() {
        for (const char* last = at_; take(','); last = at_) {
            if (!skipBlanks() || !StartsNumber(*at_)) {
                at_ = last;
                return;
            }
            takeWord();
            if (checkpoint_ && ++count_ % 1000000 == 0) checkpoint_();
        }
    }

    // *COUNT { a: numbers }
    Value takeArray() {
        while (at_ != end_ && *at_ != '{') ++at_;
        if (!take('{') || !skipBlanks()) fail("The model is cut short");
        if (*at_ == '}') {
            ++at_;
            return {Value::NumberText, {}};
        }
        takeWord();
        if (!take(':')) fail("The model is damaged");
        // For "*3 { a: 1,2,3 }" the value is all the text between the colon and the closing brace;
        // the count isn't used. The brace is passed here, so that parseElements doesn't meet it.
        const char* const from = at_;
        const void* const close = std::memchr(at_, '}', static_cast<std::size_t>(end_ - at_));
        if (!close) fail("The model is cut short");
        at_ = static_cast<const char*>(close);
        return {Value::NumberText, std::string_view(from, at_++)};
    }

    const char *start_, *at_, *end_;
    const Checkpoint& checkpoint_;
    std::size_t count_ = 0;
};

}  // namespace

Element ParseText(std::string_view contents, const Checkpoint& checkpoint) {
    // A byte order mark would otherwise be read as the start of a name.
    if (contents.starts_with("\xef\xbb\xbf")) contents.remove_prefix(3);
    return TextParser(contents, checkpoint).parse();
}

}  // namespace Zuv::Fbx
