// The toolkit's own windows in the list of all windows, with sample data.
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/uiHooks.h"
#include "controller/Features.h"

static std::string sampleText() { return uiHooks().text("77100052"); }

constexpr WindowRow toolkitWindows[] = {
    {"YesNoDialog", []() -> PopupBaseView* { return YesNoDialog::show(sampleText()); }},
    {"YesNoDialog.gold", []() -> PopupBaseView* { return YesNoDialog::show(sampleText(), nullptr, 1250); }},
    {"YesNoDialog.mute", []() -> PopupBaseView* {
         auto* dialog = YesNoDialog::show(sampleText());
         dialog->showMuteTimeNode();
         return dialog;
     }},
    {"YesNoDialog.time", []() -> PopupBaseView* { return YesNoDialog::showTime(sampleText(), nullptr, 5000, uiHooks().text("104903").c_str(), false, 10000, 300); }},
    {"YesNoDialog.two", []() -> PopupBaseView* { return YesNoDialog::marchAlertShow(sampleText(), nullptr, nullptr); }},
};

void registerToolkitWindows() { features::add(toolkitWindows); }
