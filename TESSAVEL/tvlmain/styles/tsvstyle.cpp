/*
 * Holds a style's values as read from its dictionary and the operations on them. Construction from
 * a dictionary fills the public fields through readStyleKeys, which also marks the tool state
 * stale; toolState then has it read on first use. ApplyStyle goes the other way and loads the
 * style's settings into the tools.
 */
#include "tvlmain/styles/tsvstyle.h"

#include "platform/desktop.h"
#include "toolkit/texts.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylelib.h"
#include "tvlmain/styles/stylevalues.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/widestring.h"

TsvStyle::TsvStyle() : StyleItem(Style, nullptr, nullptr) {
    flags_ = Live;
    name_ = L"[Registry Style]";
    activeFields = availableFields = ToolboxHost::current().styleFields();
}

TsvStyle::TsvStyle(StyleCat& category, int id, Platform::PropertyDictionaryRef dictionary)
    : StyleItem(Style, &category, std::move(dictionary)), id_(id) {
    readOwnKeys();
    readStyleKeys();
}

StyleCat* TsvStyle::parentCategory() const { return static_cast<StyleCat*>(owner_); }

bool TsvStyle::isNameTaken(const std::wstring& name) const {
    // A style's own name does not count as taken, and without a category no name does.
    const TsvStyle* const found = parentCategory() ? parentCategory()->findChild(name) : nullptr;
    return found && found != this;
}

void TsvStyle::readStyleKeys() {
    const auto* from = dictionary_.get();
    const auto integer = [from](const wchar_t* key, std::int32_t standard) {
        // The parameter serves as both default and result.
        ReadStyleInt(from, key, standard);
        return standard;
    };
    availableFields = integer(L"FldAvail", 0xFF);
    // Needs availableFields first, as default and as limit: 0x1F active with 0x0F available leaves
    // 0x0F.
    activeFields = integer(L"FldActive", availableFields) & availableFields;
    command = integer(L"Command", 0);
    layerBlendAmount = integer(L"LayerBlendAmount", 100);
    layerBlendType = integer(L"LayerBlendType", 0);
    // Cleared before reading, as the strokes are below, so that nothing of an earlier reading
    // stays.
    thumbFile.clear();
    ReadStyleString(from, L"ThumbFile", thumbFile);
    strokes.clear();
    ReadStyleStrokes(from, L"Stroke", strokes);
    thumbnailFields = (activeFields & (ToolField | TextureField | GrainField)) |
                      (thumbFile.empty() ? 0u : +ThumbnailFileField);
    stale_ = true;
}

void TsvStyle::setStrokeUndone(int position, bool undone) {
    // A position outside the list is ignored.
    if (position >= 0 && position < int(strokes.size())) strokes[std::size_t(position)].undone = undone;
}

const ToolState& TsvStyle::toolState() {
    SaveToolState(*this, false);
    return state_;
}

// With the tool field inactive this answers without reading any settings.
ToolMode TsvStyle::toolMode() { return activeFields & ToolField ? toolState().toolMode : ToolMode::None; }

void ApplyStyle(TsvStyle& style) {
    if (style.isCommand()) return;
    SettingsStore store(&style);
    store.loadTools();
}

void OpenStyleURL(const std::wstring& text) {
    if (text.empty()) return;
    const std::wstring address = text.find(L"://") == text.npos ? L"http://" + text : text;
    if (Platform::openWebAddress(Zuv::Utf8ToWide(PercentEncodeUrl(address, true, true))) == Platform::NoError)
        return;
    std::wstring message;
    Zuv::GetResourceString(10029, message);
    UserDialogue::current().alertText(Zuv::FormatWideString(message, text), {}, AlertKind::Caution);
}
