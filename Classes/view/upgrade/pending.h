#pragma once
// Stand-ins until the city, the diner and the dialog of missing resources are there.
#include "Ext/GUI/YesNoDialog.h"
#include "view/queue/AcceleratePropsView.h"

namespace {
struct DozizedoBaseScene {
    static DozizedoBaseScene* shown() { return nullptr; }
    bool hasActor(int) { return false; }
    bool getZhuDaoBuild() { return true; }
    int getCheBuildTileId() { return -1; }
    void onMoveToBuildAndPlay(int, bool, bool, bool) {}
    void onMoveToBuildAndOpen(int, int, float, bool) {}
    void onShowBuildBtnsView(int) {}
    void hideTmpBuild(int) {}
    void showTmpBuild(int, int) {}
};
struct FoodShopController {
    static FoodShopController* getInstance() { static FoodShopController one; return &one; }
    bool isInState() { return false; }
    void setEndTime(double) {}
};
struct ConfirmDialogView : YesNoDialog {
    static ConfirmDialogView* create(int, int, int, int, int, int gold, std::function<void()> yes, const std::string& text, const std::string&) {
        return createNode<ConfirmDialogView>(Question{.text = text, .gold = gold, .yes = CallFunc::create(yes)});
    }
    void addExtraRes(int, int) {}
};
}
