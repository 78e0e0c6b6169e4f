#pragma once
// Stand-ins until the city and the diner are there.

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
}
