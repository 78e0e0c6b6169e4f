// The toolkit's own windows in the list of all windows, with sample data.
#include "Ext/GUI/ConfirmDialogView.h"
#include "Ext/GUI/FlyReward.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/uiHooks.h"
#include "controller/Features.h"
#include "controller/cityHooks.h"

static std::string sampleText() { return uiHooks().text("77100052"); }

static PopupBaseView* opened(PopupBaseView* dialog) { return openDialog(dialog) < 0 ? nullptr : dialog; }

constexpr WindowRow toolkitWindows[] = {
    {"ConfirmDialogView", [] {
         auto* dialog = ConfirmDialogView::create(96500, 12400, 1200000, 800, 20, 1250, nullptr);
         dialog->addExtraRes(40, 999999);
         return opened(dialog);
     }},
    {"TipsGuideView", [] { return opened(TipsGuideView::create(lang("108784"))); }},
    {"TipsNewView", [] { return opened(TipsNewView::create(lang("170650"), lang("108629"))); }},
    {"TipsView", [] { return opened(TipsView::create(lang("108784"))); }},
    {"TipsVipView", [] { return opened(TipsVipView::create(lang("170650"), lang("108629"))); }},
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

void registerToolkitWindows() {
    features::add(toolkitWindows);
    cityHooks().showGains = [](const Dictionary& reply) { FlyReward::create(&reply); };
}
