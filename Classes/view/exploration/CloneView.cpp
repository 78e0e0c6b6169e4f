// The clone lab: the player's heroes who are out of action, and the way back for each.
#include "Ext/GUI/askToPay.h"
#include "Ext/GUI/game/ConfirmDialogView.h"
#include "Ext/shorthands.h"
#include "Ext/utils/written.h"
#include "commands/heroes/HeroCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/exploration/CloneController.h"
#include "controller/platform/GATrackingController.h"
#include "engine/base/find.h"
#include "exploration.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/heroes/notices.h"
#include "view/kit/kit.h"
#include "view/upgrade/UpgradeCell.h"

class CloneView : public PopupBaseView {
public:
    static CloneView* create(int building) { return make<CloneView>(building); }
    using PopupBaseView::init;
    bool init(int building);
    void onShown() override {
        setTitleName(lang("78000200"));
        listHeroes();
    }

private:
    BIND_ALL(m_nameBg, m_Namelabel, m_tomic, m_cloneSale, m_showBg, m_picBg, m_bust, m_tank, m_btnCloneFast, m_fastText, m_fastGold,
             m_btnClone, m_cloneInfoList, m_barNode, m_bar, m_barTime, m_timeTxt, m_leftBtn, m_rightBtn, onCloneFastClick, onCloneClick,
             onLetBtnClick, onRightBtnClick);
    using Missing = std::array<int, 4>;  // wood, stone, iron, food

    const HeroInfo* hero() const;
    HeroStateType state() const {
        const HeroStateType state = hero() ? hero()->getHeroState() : HERO_FREE;
        return state == HERO_CAPTURED && !data().cloneSwitch ? HERO_FREE : state;
    }
    const FunBuildInfo* lab() const { return buildings().getFunbuildById(m_building); }
    Missing costs() const;
    Missing missing() const;
    static int goldFor(const Missing& amounts);
    int price() const;  // of the gold button
    void listHeroes();
    void updateInfo();
    void updateTime();
    void showCosts();
    void send(HeroCommand::Type type, const char* event);
    void onCloneFastClick();
    void onCloneClick();
    void onLetBtnClick();
    void onRightBtnClick();

    int m_building = 0;
    std::vector<std::string> m_heroKeys;
    int m_index = 0, m_shownLeft = -1;
    CCSafeObject<Node> m_nameBg, m_showBg, m_bust, m_tank, m_cloneInfoList, m_barNode, m_bar, m_leftBtn, m_rightBtn;
    CCSafeObject<Sprite> m_picBg;
    CCSafeObject<CCLabelVQ> m_Namelabel, m_tomic, m_cloneSale, m_barTime, m_timeTxt, m_fastText, m_fastGold;
    CCSafeObject<ControlButton> m_btnCloneFast, m_btnClone;
    Observers m_observers{this};
    Timer m_tick{this};
};

static bool isOutOfAction(const HeroInfo& hero) {
    const HeroStateType state = hero.getHeroState();
    return hero.isOwn() && !hero.heroId.empty() && (state == HERO_CAPTURED || state == HERO_EXECUTED || state == HERO_CLONED);
}

bool CloneView::init(int building) {
    m_building = building;
    if (!PopupBaseView::init() || !load("LeaderClone", {common(5), general(100)})) return false;
    m_leftBtn->setVisible(false);
    m_observers.on(notice::heroesChanged, [this] { listHeroes(); });
    m_observers.on(notice::resourcesChanged, [this] { m_fastGold->setString(written::count(price())); });
    m_tick.every(1, [this] { updateTime(); });
    return true;
}

// Who has come home keeps his place: the player may be looking at the next one.
void CloneView::listHeroes() {
    for (auto& [key, hero] : heroState().heroMap)
        if (isOutOfAction(hero) && !std::ranges::count(m_heroKeys, key)) m_heroKeys.push_back(key);
    m_rightBtn->setVisible(m_heroKeys.size() > 1);
    updateInfo();
}

const HeroInfo* CloneView::hero() const {
    return m_index < int(m_heroKeys.size()) ? findIn(heroState().heroMap, m_heroKeys[size_t(m_index)]) : nullptr;
}

// --- what it takes

CloneView::Missing CloneView::costs() const {
    const FunBuildInfo* record = lab();
    return record ? Missing{record->rebirthCostWood, record->rebirthCostStone, record->rebirthCostIron, record->rebirthCostFood}
                  : Missing{};
}

CloneView::Missing CloneView::missing() const {
    const ResourceInfo& stock = data().resourceInfo;
    const int held[] = {stock.wood, stock.stone, stock.iron, stock.food};
    Missing missing = costs();
    for (size_t i = 0; i < missing.size(); ++i) missing[i] = std::max(0, missing[i] - held[i]);
    return missing;
}

int CloneView::goldFor(const Missing& amounts) {
    int gold = 0;
    for (int resource = 0; resource < int(amounts.size()); ++resource)
        if (amounts[size_t(resource)] > 0) gold += CCCommonUtils::getResGlodByType(resource, amounts[size_t(resource)]);
    return gold;
}

int CloneView::price() const {
    if (!lab()) return 0;
    const int forTime = CCCommonUtils::getGoldByTime(lab()->rebirthTime);
    switch (state()) {
        case HERO_CAPTURED: return lab()->cloneDiamond;
        case HERO_EXECUTED: return forTime + goldFor(missing());
        case HERO_CLONED: return forTime;
        default: return 0;
    }
}

// --- the picture

void CloneView::updateInfo() {
    struct Look {
        HeroStateType state;
        const char *text, *caption, *goldTitle;
    };
    constexpr Look looks[] = {{HERO_CAPTURED, "78000211", "78000205", "78000207"},
                              {HERO_EXECUTED, "78000210", "78000204", "78000206"},
                              {HERO_CLONED, "78000224", "", "78000206"}};
    const auto look = std::ranges::find(looks, state(), &Look::state);
    const bool isIdle = look == std::end(looks), isDead = state() == HERO_EXECUTED;
    m_picBg->setSpriteFrame(CCLoadSprite::loadResource(isIdle ? "u_CloneBg03.png" : "u_CloneBg02.png"));
    const Size picture = m_picBg->getContentSize(), area = m_showBg->getContentSize();
    m_picBg->setScale(std::max(area.width / picture.width, area.height / picture.height));
    m_bust->removeAllChildren();
    m_tank->setVisible(state() == HERO_CLONED);
    m_Namelabel->setString(isIdle ? "" : CCCommonUtils::getNameById(hero()->heroId));
    m_nameBg->setVisible(!isIdle);
    m_tomic->setString(isIdle ? lang("78000201") + "\n" + lang("78000209") : lang(look->text));
    m_cloneSale->setString(isIdle || !*look->caption ? "" : lang(look->caption));
    m_barNode->setVisible(!isIdle);
    m_btnClone->setVisible(isDead && lab());
    m_btnCloneFast->setVisible(!isIdle && lab());
    m_btnCloneFast->setPositionX(isDead ? window().width / 2 - 150 : window().width / 2);
    m_timeTxt->setString(isDead && lab() ? written::countdown(lab()->rebirthTime) : "");
    m_shownLeft = -1;
    if (!isIdle) {
        icon(m_bust, CCCommonUtils::getHeroBustPicById(hero()->heroId), 250);
        m_fastText->setString(lang(look->goldTitle));
        m_fastGold->setString(written::count(price()));
    }
    showCosts();
    updateTime();
}

void CloneView::showCosts() {
    m_cloneInfoList->removeAllChildren();
    if (state() != HERO_EXECUTED) return;
    float y = m_cloneInfoList->getContentSize().height - 35;
    for (int resource : {Reward::kStone, Reward::kIron, Reward::kFood, Reward::kWood}) {
        const int amount = costs()[size_t(resource)];
        if (amount <= 0) continue;
        UpgradeCell* row = UpgradeCell::create(Need::resource, resource, amount);
        row->setTouchNode(m_cloneInfoList, buildingTypes::kCloneLab);
        row->setPosition(45, y);
        y -= 55;
        m_cloneInfoList->addChild(row);
    }
}

void CloneView::updateTime() {
    const HeroInfo* shown = hero();
    if (!shown || state() == HERO_FREE) return;
    struct Wait {
        double start, length;  // milliseconds
        const char* text;
    };
    const bool isDead = state() == HERO_EXECUTED;
    const Wait wait = isDead                     ? Wait{shown->killNow, double(shown->rotCD), "78000226"}
                      : state() == HERO_CAPTURED ? Wait{shown->captureTime, shown->cdTime, "78000170"}
                                                 : Wait{shown->revivalTime, shown->revivalCD, "78000225"};
    const int left = clones::secondsLeft(wait.start, wait.length);
    if (left == m_shownLeft) return;
    m_shownLeft = left;
    m_bar->setScaleX(wait.length > 0 ? float(1 - std::min(1., left / (wait.length / 1000))) : 0);
    m_barTime->setString(isDead && left == 0 ? lang("78000227") : lang(wait.text, written::countdown(left)));
}

// --- buttons

void CloneView::send(HeroCommand::Type type, const char* event) {
    if (!hero()) return;
    if (*event) CCCommonUtils::addGAEvent(event, "click", 1, "10003");
    auto* request = new HeroCommand(type, hero()->heroId);
    request->withSpinner()->then(this, [this] { closeSelf(); });
    request->sendAndRelease();
}

void CloneView::onCloneFastClick() {
    const HeroStateType asked = state();
    if (asked == HERO_FREE) return;
    const auto yes = [this, asked] {
        if (state() != asked) return;  // he has come home meanwhile
        if (asked == HERO_EXECUTED) send(HeroCommand::kReviveNow, "heroact_reviveDMD");
        else send(HeroCommand::kCloneNow, "");
    };
    const std::string text = asked == HERO_EXECUTED ? lang("78000221", lang("78000202")) : lang("78000231", lang("克隆复活"));
    askToPay(this, text, lang("78000207"), [this] { return price(); }, yes);
}

void CloneView::onCloneClick() {
    if (state() != HERO_EXECUTED) return;
    const auto clone = [this] { send(HeroCommand::kClone, "heroact_reviveRSC"); };
    const auto price = [this] { return goldFor(missing()); };
    if (price() <= 0) return clone();
    const auto ask = [this](int gold, const std::function<void()>& yes) {
        const auto [wood, stone, iron, food] = missing();
        openDialog(ConfirmDialogView::create(food, wood, iron, stone, 0, gold, yes, lang("78000223"), lang("78000250")));
    };
    askToPay(this, {price, ask, clone});
}

// An arrow goes only when it leads nowhere and is pressed all the same.
void CloneView::onLetBtnClick() {
    m_rightBtn->setVisible(true);
    m_leftBtn->setVisible(m_index > 0);
    m_index = std::max(0, m_index - 1);
    updateInfo();
}

void CloneView::onRightBtnClick() {
    const int last = int(m_heroKeys.size()) - 1;
    m_leftBtn->setVisible(true);
    m_rightBtn->setVisible(m_index < last);
    m_index = std::clamp(m_index + 1, 0, std::max(0, last));
    updateInfo();
}

PopupBaseView* openClone(int building) { return asPanel(CloneView::create(building)); }
