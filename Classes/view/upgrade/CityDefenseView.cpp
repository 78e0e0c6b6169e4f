/*
 * Shows the state of the city wall and offers a repair and the end of a fire. updateInfo()
 * rebuilds the whole display from the current records; it runs when the window is shown, once a
 * second, and after either command ends. It reads the clock once and hands the result to the
 * repair and fire parts, so they agree within one pass. The buttons change nothing locally: they
 * send a command and let the next update show the outcome.
 */
#include "CityDefenseView.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/utils/written.h"
#include "commands/city/CityCommands.h"
#include "controller/city/cityDefence.h"
#include "records/GlobalData.h"
#include "records/data.h"

static int repairPoints() { return data().worldConfig.cityFire1Values[2]; }
static int priceOfPuttingOut() { return data().worldConfig.cityFire1Values[3]; }

// "Loses 1 every 6 s", or several each second; "" when the rules name no rate.
static std::string lossText() {
    // Seconds between two losses. A first value of 1 gives 120 s, and a fasterFire() of 100 halves
    // that to 60 s.
    const double seconds = data().worldConfig.cityFire1Values[0] * 120. / (1 + fasterFire() / 100);
    const int points = data().worldConfig.cityFire2Values[data().gridType ? 0 : 2];
    if (seconds <= 0 || points <= 0) return "";
    // The larger figure is divided by the smaller to keep both whole: 1 point in 6 s reads as 1
    // and 6, 20 points in 6 s as 3 and 1. Fractions are cut off.
    return points > seconds ? lang("102337", int(points / seconds), 1) : lang("102337", 1, int(seconds / points));
}

// Gives one unit only, rounded down: 5400 s becomes 1 hour. Less than a minute still shows 1, not
// 0.
static std::string roughTime(double seconds) {
    if (seconds >= 86400) return CC_ITOA(int(seconds / 86400)) + lang("105592");
    if (seconds >= 3600) return CC_ITOA(int(seconds / 3600)) + lang("105591");
    return CC_ITOA(std::max(1, int(seconds / 60))) + lang("105590");
}

void CityDefenseView::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_defbar, m_fullbar, m_defbarLabel, m_middleNode, m_smokeNode, m_particalNode, m_rulesNode, m_defBtn, m_defLabel,
                 m_fireLabel, m_defMsgLabel, m_statusTxt, m_statusDesc, m_timeDesc, m_fullTip, m_fufeiBtn, m_fuFeiValue, onFuFeiClick,
                 onHelpClick, onClickAddDefense);
}

bool CityDefenseView::init(int) {  // a city has one wall
    if (!load("CityDefenseView", {common(28)})) return false;
    ParticleController::burst(m_particalNode, "CityWall_light_", 3, {}, 0, false);
    m_fuFeiValue->setString(written::count(priceOfPuttingOut()));
    m_tick.every(1, [this] { updateInfo(); });
    return true;
}

void CityDefenseView::onShown() {
    setTitleName(lang("102206"));
    updateInfo();
}

void CityDefenseView::updateInfo() {
    const double now = GlobalData::shared()->getMarchTime();
    const int value = cityDefence(now), most = cityDefenceMax();
    // A full wall doesn't count as burning here, whatever the fire's clock says.
    const bool isWhole = value >= most, burns = !isWhole && isCityBurning(now);
    // A full wall skips the division, so a value above the maximum can't stretch the bar, and 0 of
    // 0 isn't divided.
    m_defbar->setScaleX(isWhole ? 1 : float(value) / most);
    m_defbarLabel->setString(lang("102170", written::count(value), written::count(most)));
    m_fullbar->setVisible(isWhole);
    m_fullTip->setString(isWhole ? lang("102331") : "");
    m_defMsgLabel->setString(isWhole ? "" : lang(burns ? "102332" : "102341"));
    m_rulesNode->setVisible(isWhole);
    m_defbar->setVisible(!isWhole);
    m_middleNode->setVisible(!isWhole);
    m_defBtn->setVisible(!isWhole);
    m_fufeiBtn->setEnabled(burns);
    m_statusTxt->setString(lang(burns ? "102335" : "102342"));
    m_statusDesc->setString(burns ? lossText() : lang("102343"));
    // The clock and the fire's end are in milliseconds, the text wants seconds.
    m_timeDesc->setString(burns ? lang("102338", roughTime((data().cityFireTime - now) / 1000)) : lang("102344"));
    showRepair(now);
    showFire(burns);
}

void CityDefenseView::showRepair(double now) {
    // The button doubles as the clock: while the repair isn't ready it is disabled and its title
    // counts down.
    const bool isReady = now > nextFreeRepair();
    m_defBtn->setEnabled(isReady);
    CCCommonUtils::setButtonTitle(m_defBtn, isReady ? "" : written::countdown((long long)((nextFreeRepair() - now) / 1000)));
    m_fireLabel->setString(isReady ? lang("102339") : "");
    m_defLabel->setString(isReady ? CC_ITOA(repairPoints()) : "");
}

void CityDefenseView::showFire(bool burns) {
    // The update comes every second; without this check the particles would be cleared and started
    // anew each time.
    if (m_showsFire == burns) return;
    m_showsFire = burns;
    m_smokeNode->removeAllChildren();
    if (!burns) return;
    if (data().gridType) return ParticleController::burst(m_smokeNode, "gongcheng_", 5, {}, 0, false);
    constexpr std::pair<const char*, float> flames[] = {
        {"BrokenCityUIFire_1", -260},
        {"BrokenCityUIFire_1", 260},
        {"BrokenCityUIFire_2", 0},
        {"BrokenCityUIFire_3", 0},
        {"BrokenCityUIFire_4", 0},
    };
    // A particle that can't be made is left out, and the other flames still burn.
    for (auto [name, x] : flames)
        if (Node* flame = ParticleController::createParticle(name, {x, 0})) m_smokeNode->addChild(flame);
}

void CityDefenseView::onClickAddDefense() {
    // Keeps a second tap from sending the command again. The next updateInfo(), from the timer or
    // the command's end, decides anew whether the button works.
    m_defBtn->setEnabled(false);
    (new AddDefenseCommand)->atEnd(this, [this] { updateInfo(); })->sendAndRelease();
}

void CityDefenseView::onFuFeiClick() {
    auto pay = live([this] {
        // It ended while the player thought about it.
        if (!isCityBurning(GlobalData::shared()->getMarchTime())) return;
        // The gold is checked on paying, not on opening the dialog, since it may have changed in
        // between.
        if (player().gold < priceOfPuttingOut()) return void(YesNoDialog::gotoPayTips());
        (new BuyCityDefCommand)->atEnd(this, [this] { updateInfo(); })->sendAndRelease();
    });
    YesNoDialog::showButtonAndGold(lang("102334"), CallFunc::create(pay), lang("102340").c_str(), priceOfPuttingOut());
}

void CityDefenseView::onHelpClick() { openDialog(TipsView::create(lang("102333"))); }
