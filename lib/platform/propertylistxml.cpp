/*
 * Turns property trees into XML and back with two recursive classes. The writer appends to one
 * string, and the kind of each value picks the function that writes it. The reader eats a view of
 * the text from the front, so each step starts just behind what the last one took. Trouble travels
 * up as false when writing and as a thrown Damaged when reading, and the two public functions turn
 * it into a status. Both hand over their result only when the whole is done.
 */
#include <QByteArray>
#include <array>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <optional>

#include "platform/propertylist.h"
#include "zuvcore/widestring.h"

// A parser of our own: a general one lets a file define entities or take minutes over a million attributes,
// and property lists need neither.
namespace Platform {

namespace {

constexpr std::string_view Header =
    "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
    "<!DOCTYPE plist PUBLIC \"-//Apple//DTD PLIST 1.0//EN\" "
    "\"http://www.apple.com/DTDs/PropertyList-1.0.dtd\">\n"
    "<plist version=\"1.0\">\n";

// The highest code point of Unicode. It takes a wchar_t of more than 16 bits to hold it.
constexpr wchar_t LastCharacter = 0x10FFFF;

// ---- Writing

class Writer {
public:
    explicit Writer(std::string& xml) : xml_(xml) {}

    // False for what couldn't be read again.
    bool value(const PropertyValue& value, int depth) {
        // The root has depth 0 and depth 256 still passes, the same test as in the reader. It also
        // ends the descent into a node that contains itself. The size is looked at before each
        // value, so that a huge tree stops early; what the last value adds is checked in
        // writePropertyList.
        if (depth > MaxPropertyListDepth || xml_.size() > MaxPropertyListBytes) return false;
        indent(depth);
        // The alternative's exact type picks the overload, so true is written as a truth value and
        // never as the number 1.
        return std::visit([&](const auto& it) { return put(it, depth); }, value);
    }

private:
    void indent(int depth) { xml_.append(depth, '\t'); }

    bool element(std::string_view name, std::string_view contents) {
        xml_.append("<").append(name).append(">").append(contents);
        xml_.append("</").append(name).append(">\n");
        return true;
    }

    bool put(std::int64_t integer, int) { return element("integer", std::to_string(integer)); }

    bool put(double real, int) {
        if (std::isnan(real)) return element("real", "nan");
        // std::from_chars knows "infinity" and "nan" but no leading plus, which the reader's
        // real() takes off first.
        if (std::isinf(real)) return element("real", real > 0 ? "+infinity" : "-infinity");
        // The longest such text, like -1.7976931348623157e+308, has 24 characters, so 32 are
        // enough and the conversion can't fail for lack of room.
        std::array<char, 32> digits;  // the fewest that give the same number again
        const auto end = std::to_chars(digits.begin(), digits.end(), real).ptr;
        return element("real", {digits.begin(), end});
    }

    bool put(bool truth, int) {
        xml_ += truth ? "<true/>\n" : "<false/>\n";
        return true;
    }

    bool put(const std::wstring& text, int) {
        // A character takes at least one byte in the file, so a longer text can't fit, and we
        // needn't escape it to find out.
        return text.size() <= MaxPropertyListBytes && element("string", escaped(text));
    }

    bool put(const PropertyData& data, int) {
        if (data.size() > MaxPropertyListBytes) return false;
        // Only borrows the bytes, which is enough because toBase64 makes an array of its own.
        const auto bytes = QByteArray::fromRawData(reinterpret_cast<const char*>(data.data()), data.size());
        const QByteArray text = bytes.toBase64();
        return element("data", {text.data(), static_cast<std::size_t>(text.size())});
    }

    bool put(const PropertyDate& date, int) {
        // Rounds down before 1970 too: one second before the epoch is 1969-12-31 with 23:59:59
        // left over. A plain cast would round toward zero and leave a negative time of day.
        const auto day = std::chrono::floor<std::chrono::days>(date);
        const std::chrono::year_month_day calendar = day;
        const std::chrono::hh_mm_ss time(date - day);
        // The format has four digits for the year, and the reader takes no more than four.
        if (calendar.year() < std::chrono::year(0) || calendar.year() > std::chrono::year(9999)) return false;
        char text[64];
        std::snprintf(text, sizeof text, "%04d-%02u-%02uT%02d:%02d:%02dZ", int(calendar.year()),
                      unsigned(calendar.month()), unsigned(calendar.day()), int(time.hours().count()),
                      int(time.minutes().count()), int(time.seconds().count()));
        return element("date", text);
    }

    // When an item fails, the opening tag and the items so far stay in the text. That does no
    // harm, as writePropertyList then drops all of it.
    bool put(const PropertyArrayRef& array, int depth) {
        xml_ += "<array>\n";
        for (const PropertyValue& item : array->items)
            if (!value(item, depth + 1)) return false;
        indent(depth);
        xml_ += "</array>\n";
        return true;
    }

    bool put(const PropertyDictionaryRef& dictionary, int depth) {
        xml_ += "<dict>\n";
        // The map goes by key, so equal contents give the same text whatever the order in which
        // they were set.
        for (const auto& [key, item] : dictionary->items) {
            indent(depth + 1);
            element("key", escaped(key));
            if (!value(item, depth + 1)) return false;
        }
        indent(depth);
        xml_ += "</dict>\n";
        return true;
    }

    // XML has no form for some characters, such as those that stand for the odd bytes of a file name. They
    // get a number all the same, which we read back.
    static std::string escaped(std::wstring_view text) {
        // A carriage return is among these because the reader would turn a bare one into a line
        // feed. Where wchar_t is signed, negative values are caught by the comparison with 0x20.
        const auto special = [](wchar_t c) {
            return c == '<' || c == '>' || c == '&' || (c < 0x20 && c != '\t' && c != '\n') ||
                   (c >= 0xD800 && c <= 0xDFFF) || c == 0xFFFE || c == 0xFFFF || c > LastCharacter;
        };
        std::string result;
        while (!text.empty()) {
            std::size_t plain = 0;
            while (plain < text.size() && !special(text[plain])) plain++;
            // Whole runs of plain characters are converted at once; only the special ones are
            // handled singly.
            result += Zuv::WideToUtf8(text.substr(0, plain));
            text.remove_prefix(plain);
            if (text.empty()) break;
            switch (const auto c = static_cast<std::uint32_t>(text.front())) {
                case '<':
                    result += "&lt;";
                    break;
                case '>':
                    result += "&gt;";
                    break;
                case '&':
                    result += "&amp;";
                    break;
                default:
                    // A carriage return becomes &#13; and the lone surrogate 0xDC80 becomes
                    // &#56448;. What lies beyond Unicode, negative values included, can't be read
                    // back and becomes the replacement character 0xFFFD.
                    result += "&#" + std::to_string(c > std::uint32_t(LastCharacter) ? 0xFFFD : c) + ';';
            }
            text.remove_prefix(1);
        }
        return result;
    }

    std::string& xml_;
};

// ---- Reading

struct Damaged {};

// The number must fill the whole text: "12a", "12 " and an empty text throw, and so does a value
// that Number can't hold.
template <class Number>
Number numberFrom(std::string_view text, int base = 10) {
    Number number = 0;
    std::from_chars_result read;
    if constexpr (std::is_floating_point_v<Number>)
        read = std::from_chars(text.data(), text.data() + text.size(), number);
    else
        read = std::from_chars(text.data(), text.data() + text.size(), number, base);
    if (read.ec != std::errc() || read.ptr != text.data() + text.size()) throw Damaged();
    return number;
}

constexpr std::string_view Blanks = " \t\r\n";

std::string_view trimmed(std::string_view text) {
    // For nothing but blanks the search gives npos, which std::min turns into the full length. The
    // text is then empty, the second search gives npos as well, and adding 1 wraps it to 0.
    text.remove_prefix(std::min(text.find_first_not_of(Blanks), text.size()));
    return text.substr(0, text.find_last_not_of(Blanks) + 1);
}

class Reader {
public:
    explicit Reader(std::string_view xml) : rest_(xml) {}

    PropertyValue document() {
        take("\xEF\xBB\xBF");
        // The <?xml line is skipped here too, since it starts with "<?" like any other
        // instruction.
        skipGaps();
        if (take("<!DOCTYPE")) {
            // No definitions: with them a small file can grow without end, or fetch others.
            const auto end = rest_.find_first_of("[>");
            if (end == rest_.npos || rest_[end] == '[') throw Damaged();
            rest_.remove_prefix(end + 1);
            skipGaps();
        }
        const Tag plist = tag();
        if (plist.name != "plist" || plist.closing || plist.empty) throw Damaged();
        // Exactly one value may stand in the plist. Without one, its end tag arrives here and
        // value() throws; after a second one, close() finds the wrong tag.
        PropertyValue root = value(tag(), 0);
        close("plist");
        skipGaps();
        if (!rest_.empty()) throw Damaged();
        return root;
    }

private:
    // The name points into the text that is being read, so a tag lasts as long as that text does.
    struct Tag {
        std::string_view name;
        bool closing = false;  // </name>
        bool empty = false;    // <name/>
    };

    bool take(std::string_view text) {
        if (!rest_.starts_with(text)) return false;
        rest_.remove_prefix(text.size());
        return true;
    }

    // Gives what stands before the end mark and moves behind the mark. Text that breaks off early
    // throws here, so no caller has to look for the end of the input.
    std::string_view until(std::string_view end) {
        const auto at = rest_.find(end);
        if (at == rest_.npos) throw Damaged();
        const std::string_view before = rest_.substr(0, at);
        rest_.remove_prefix(at + end.size());
        return before;
    }

    // Blanks, comments and instructions may follow each other in any order, hence the loop. At the
    // end of the input neither take succeeds and it returns.
    void skipGaps() {
        for (;;) {
            rest_.remove_prefix(std::min(rest_.find_first_not_of(Blanks), rest_.size()));
            if (take("<!--"))
                until("-->");
            else if (take("<?"))
                until("?>");
            else
                return;
        }
    }

    // The next tag. Attributes mean nothing here.
    Tag tag() {
        skipGaps();
        if (!take("<")) throw Damaged();
        std::string_view inside = until(">");
        Tag tag;
        if (inside.starts_with('/')) {
            tag.closing = true;
            inside.remove_prefix(1);
        } else if (inside.ends_with('/')) {
            tag.empty = true;
            inside.remove_suffix(1);
        }
        // From <plist version="1.0"> this leaves "plist", and from <true /> it leaves "true", the
        // slash being gone already. Without a blank, npos takes everything.
        tag.name = inside.substr(0, inside.find_first_of(Blanks));
        return tag;
    }

    void close(std::string_view name) {
        const Tag end = tag();
        if (!end.closing || end.name != name) throw Damaged();
    }

    // The characters up to the element's end.
    std::wstring text(const Tag& element) {
        // Bytes gather in plain and are converted together, so a piece of CDATA or a comment
        // doesn't split them. Entities go straight into the wide result, because a surrogate given
        // by number has no proper UTF-8. For "a&lt;b" that means "a" is flushed, '<' appended, and
        // "b" flushed at the end tag.
        std::wstring result;
        if (element.empty) return result;
        std::string plain;
        const auto flush = [&] {
            result += Zuv::Utf8ToWide(plain);
            plain.clear();
        };
        for (;;) {
            const auto special = rest_.find_first_of("<&\r");
            if (special == rest_.npos) throw Damaged();
            plain += rest_.substr(0, special);
            rest_.remove_prefix(special);
            if (take("\r")) {  // every way to end a line means the same
                take("\n");
                plain += '\n';
            } else if (take("<![CDATA[")) {
                plain += until("]]>");
            } else if (take("<!--")) {
                until("-->");
            } else if (take("&")) {
                flush();
                result += entity(until(";"));
            } else {
                // Any other "<" has to begin this element's own end tag; an element inside a text
                // makes close() throw.
                flush();
                close(element.name);
                return result;
            }
        }
    }

    static wchar_t entity(std::string_view name) {
        // Hexadecimal comes first, for "#" alone would match it as well and then fail on the x.
        // Both "#x41" and "#65" give 'A'.
        if (name.starts_with("#x")) return character(numberFrom<std::uint32_t>(name.substr(2), 16));
        if (name.starts_with("#")) return character(numberFrom<std::uint32_t>(name.substr(1)));
        constexpr std::pair<std::string_view, wchar_t> Known[] = {
            {"lt", '<'}, {"gt", '>'}, {"amp", '&'}, {"quot", '"'}, {"apos", '\''}};
        for (const auto& [known, meaning] : Known)
            if (name == known) return meaning;
        throw Damaged();
    }

    // Surrogates and control characters pass, since the writer gives numbers to just these.
    static wchar_t character(std::uint32_t code) {
        if (code > std::uint32_t(LastCharacter)) throw Damaged();
        return static_cast<wchar_t>(code);
    }

    // What numbers, dates and data are written in.
    std::string simpleText(const Tag& element) {
        // Only ASCII is taken, so one wide character becomes one char. Blanks around the value are
        // dropped, which lets it stand on lines of its own.
        const std::wstring wide = text(element);
        std::string narrow;
        narrow.reserve(wide.size());
        for (const wchar_t c : wide) {
            if (c <= 0 || c >= 0x80) throw Damaged();
            narrow += static_cast<char>(c);
        }
        return std::string(trimmed(narrow));
    }

    PropertyValue value(const Tag& element, int depth) {
        // An end tag where a value should be, as after a key without one, is refused. The depth
        // limit keeps the recursion, and with it the use of the stack, bounded.
        if (element.closing || depth > MaxPropertyListDepth) throw Damaged();
        if (element.name == "dict") return dictionary(element, depth);
        if (element.name == "array") return array(element, depth);
        if (element.name == "string") return text(element);
        if (element.name == "integer") return integer(simpleText(element));
        if (element.name == "real") return real(simpleText(element));
        if (element.name == "data") return data(simpleText(element));
        if (element.name == "date") return date(simpleText(element));
        if (element.name != "true" && element.name != "false") throw Damaged();
        // <true/> is complete, while <true> must be followed by </true>.
        if (!element.empty) close(element.name);
        return element.name == "true";
    }

    PropertyDictionaryRef dictionary(const Tag& element, int depth) {
        auto result = std::make_shared<PropertyDictionary>();
        // <dict/> never enters the loop. Otherwise only its end tag or an exception leaves it.
        while (!element.empty) {
            const Tag next = tag();
            if (next.closing && next.name == element.name) break;
            if (next.closing || next.name != "key") throw Damaged();
            const std::wstring key = text(next);
            // When a key comes twice, set replaces the value and the last one stays.
            result->set(key, value(tag(), depth + 1));
        }
        return result;
    }

    PropertyArrayRef array(const Tag& element, int depth) {
        auto result = std::make_shared<PropertyArray>();
        while (!element.empty) {
            const Tag next = tag();
            if (next.closing && next.name == element.name) break;
            // An end tag of another name comes here as well, and value() throws on it.
            result->items.push_back(value(next, depth + 1));
        }
        return result;
    }

    // std::from_chars takes a minus but neither a plus nor a prefix, so both are removed here:
    // "+0x10" gives 16.
    static std::int64_t integer(std::string_view text) {
        if (text.starts_with('+')) text.remove_prefix(1);
        if (text.starts_with("0x")) return numberFrom<std::int64_t>(text.substr(2), 16);
        return numberFrom<std::int64_t>(text);
    }

    static double real(std::string_view text) {
        if (text.starts_with('+')) text.remove_prefix(1);
        return numberFrom<double>(text);
    }

    static PropertyData data(std::string text) {
        // Data may be broken into indented lines, but the strict decoding below would stop at the
        // blanks. That is why the text comes as a copy.
        std::erase_if(text, [](char c) { return Blanks.find(c) != Blanks.npos; });
        const auto bytes = QByteArray::fromBase64Encoding(QByteArray::fromRawData(text.data(), text.size()),
                                                          QByteArray::AbortOnBase64DecodingErrors);
        if (!bytes) throw Damaged();
        return {bytes.decoded.begin(), bytes.decoded.end()};
    }

    static PropertyDate date(const std::string& text) {
        unsigned month = 0, day = 0;
        int year = 0, hour = 0, minute = 0, second = 0, end = 0;
        // %n doesn't count among the six. It is reached only behind the Z, so end stays 0 when the
        // Z is missing and falls short of the size when more text follows.
        if (std::sscanf(text.c_str(), "%4d-%2u-%2uT%2d:%2d:%2dZ%n", &year, &month, &day, &hour, &minute,
                        &second, &end) != 6 ||
            end != static_cast<int>(text.size()))
            throw Damaged();
        using namespace std::chrono;
        const year_month_day calendar{std::chrono::year(year), std::chrono::month(month),
                                      std::chrono::day(day)};
        // ok() refuses days such as February 30. Second 60 is let in for leap seconds and runs
        // over in the sum: 23:59:60 becomes midnight of the next day.
        if (!calendar.ok() || hour < 0 || hour > 23 || minute < 0 || minute > 59 || second < 0 || second > 60)
            throw Damaged();
        return sys_days(calendar) + hours(hour) + minutes(minute) + seconds(second);
    }

    std::string_view rest_;
};

}  // namespace

Status writePropertyList(const PropertyValue& root, std::string& xml) {
    std::string text(Header);
    if (!Writer(text).value(root, 0)) return BadParameter;
    text += "</plist>\n";
    // The reader refuses anything longer, so the finished text with its end tag is measured once
    // more.
    if (text.size() > MaxPropertyListBytes) return BadParameter;
    xml = std::move(text);
    return NoError;
}

Status readPropertyList(std::string_view xml, PropertyValue& root) {
    if (xml.size() > MaxPropertyListBytes) return DamagedContents;
    try {
        // The assignment comes after document() has returned, so root keeps its old value when
        // that throws.
        root = Reader(xml).document();
    } catch (const Damaged&) {
        return DamagedContents;
    }
    return NoError;
}

}  // namespace Platform
