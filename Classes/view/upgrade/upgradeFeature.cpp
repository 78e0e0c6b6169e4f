// How the build menu and the upgrade windows plug in.
#include "BuildListView.h"
#include "BuildUpgradeView.h"
#include "BuildUpgradeView2.h"
#include "Ext/GUI/WindowKit.h"
#include "UnlockViews.h"
#include "controller/Features.h"

// The buildings are those of the sample city.
constexpr WindowRow upgradeWindows[] = {
    {"BuildListView", [] { return asPanel(BuildListView::create(29)); }},
    {"BuildUpgradeView", [] { return asPanel(BuildUpgradeView::create(400000000)); }},
    {"BuildUpgradeView.new", [] { return asPanel(BuildUpgradeView::create(415000, 29)); }},
    {"BuildUpgradeView.panels", [] { return asPanel(BuildUpgradeView::create(461000055)); }},
    {"BuildUpgradeView.rows", [] { return asPanel(BuildUpgradeView::create(404000007)); }},
    {"BuildUpgradeView.unit", [] { return asPanel(BuildUpgradeView::create(423000010)); }},
    {"BuildUpgradeView2", [] { return asPanel(BuildUpgradeView2::create(404000007)); }},
    {"BuildUpgradeView2.unit", [] { return asPanel(BuildUpgradeView2::create(416000016)); }},
    {"BuildUpgradeView2.words", [] { return asPanel(BuildUpgradeView2::create(428000053)); }},
    {"Show424000TipView", [] { return asDialog(Show424000TipView::create(424000)); }},
    {"Show424000TipView.land", [] { return asDialog(Show424000TipView::create(9994)); }},
    {"UpgradeUnlockDetailView", [] { return asDialog(UpgradeUnlockDetailView::create("403000", 0)); }},
    {"UpgradeUnlockDetailView.soldier", [] { return asDialog(UpgradeUnlockDetailView::create("107100", 1)); }},
};

void registerUpgrade() { features::add(upgradeWindows); }
