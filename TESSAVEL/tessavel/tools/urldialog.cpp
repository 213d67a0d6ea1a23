#include "tessavel/tools/urldialog.h"

#include <cctype>
#include <cwctype>
#include <string_view>

#include "tessavel/tessavelapp.h"
#include "tessavel/web/webconsent.h"
#include "toolkit/modaldialog.h"
#include "toolkit/textcontrol.h"
#include "zuvcore/widestring.h"

namespace {

class CEnterURL final : public ModalDialog {
public:
    explicit CEnterURL(const std::wstring& address) : ModalDialog("settings", "EnterURL") {
        field.attach(window, UrlDialogControlIds[0]);
        field.setText(address);
    }
    std::wstring address() const { return Zuv::TrimWhiteSpace(field.getText()); }

private:
    Platform::View firstField() override { return field.control(); }
    // White space alone counts as empty, since address() trims it first.
    bool accept() override { return !address().empty(); }

    TextControl field;
};

// An escaped "%2F" isn't the "/" between two folders: servers tell them apart.
bool hasMeaningInAddresses(char character) {
    return std::iscntrl(static_cast<unsigned char>(character)) ||
           std::string_view("%/?#[]@:!$&'()*+,;=").find(character) != std::string_view::npos;
}

// As it was when any escape is no character.
std::wstring withoutEscapes(const std::wstring& address) {
    // Gathers UTF-8 bytes, since one letter may take several escapes: "%C3%A9" gives two bytes
    // that become one "é" only in the conversion at the end. "%2F" stays as three characters. A
    // "%" without two hexadecimal digits after it, as in "100%", returns the whole address
    // untouched.
    std::string bytes;
    for (std::size_t i = 0; i < address.size(); ++i) {
        if (address[i] != L'%') {
            bytes += Zuv::WideToUtf8(address.substr(i, 1));
            continue;
        }
        if (i + 2 >= address.size() || !std::iswxdigit(wint_t(address[i + 1])) ||
            !std::iswxdigit(wint_t(address[i + 2])))
            return address;
        const std::wstring escape = address.substr(i, 3);
        const char character = char(std::stoi(escape.substr(1), nullptr, 16));
        bytes += hasMeaningInAddresses(character) ? Zuv::WideToUtf8(escape) : std::string(1, character);
        i += 2;
    }
    // Bytes that aren't UTF-8, such as a lone "%E9", show as U+FFFD here; the address then keeps
    // all its escapes.
    const std::wstring plain = Zuv::Utf8ToWide(bytes);
    return plain.find(L'\uFFFD') == plain.npos ? plain : address;
}

}  // namespace

bool AskForURL(std::wstring& address) {
    const bool isAddress = address.find(L"://") != address.npos;
    CEnterURL dialog(isAddress ? address : std::wstring());
    if (!dialog.run()) return false;
    address = dialog.address();
    if (address.find(L"://") == address.npos) address = L"http://" + address;
    address = withoutEscapes(address);
    TheApp().lasting<WebConsent>().agree(address);
    return true;
}
