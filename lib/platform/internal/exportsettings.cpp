/*
 * Asks for the quality of an exported picture with a slider in a window of its own, and hands it
 * to the exporter if the user accepts.
 */
#include "platform/control.h"
#include "platform/imagefile.h"
#include "platform/internal/settingswindow.h"
#include "zuvcore/pathtext.h"

namespace Platform {

Status ImageExporter::askSettings() {
    if (!hasSettings()) return NoError;
    // The pictures may become part of a file of another kind.
    Internal::SettingsWindow window(fileKind(Zuv::TextFromPath(file_.extension())), {320, 52}, {}, L"Export");
    const auto label = [&](const Rect& frame, const std::wstring& text, SystemFont font) {
        const Control control = Control::create(ControlKind::StaticText, frame, text);
        control.setFont(font);
        window.room().addSubview(control);
        return control;
    };
    label({0, 0, 60, 20}, L"Quality:", SystemFont::System);
    const Control percent = label({280, 0, 40, 20}, std::to_wstring(quality_) + L" %", SystemFont::System);
    label({64, 24, 100, 18}, L"Small file", SystemFont::SmallSystem);
    label({200, 24, 74, 18}, L"Best picture", SystemFont::SmallSystem);
    const Control slider = Control::create(ControlKind::Slider, {62, 0, 212, 22});
    slider.setRange(0, 100);
    slider.setValue(quality_);
    // Keeps the percentage beside the slider up to date. Both controls are locals of this
    // function, so the references hold while ask() runs below.
    slider.setAction([&](Control, int) { percent.setText(std::to_wstring(slider.value()) + L" %"); });
    window.room().addSubview(slider);

    // Cancelled until the callback hears an acceptance, so that quality_ keeps its old value
    // otherwise.
    Status answer = UserCancelled;
    const Status status = window.ask([&](bool accepted) {
        if (!accepted) return;
        setQuality(slider.value());
        answer = NoError;
    });
    // A failure of the window itself goes before the user's answer.
    return status ? status : answer;
}

}  // namespace Platform
