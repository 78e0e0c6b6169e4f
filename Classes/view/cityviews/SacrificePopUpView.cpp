// The wishing well: four things to wish for, a few times a day for nothing, then for gold.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/GUI/WebImages.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/utils/dailyReset.h"
#include "Ext/utils/written.h"
#include "cityviews.h"
#include "commands/items/PrayerCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/social/sharing.h"
#include "engine/base/random.h"
#include "engine/scene/actions.h"
#include "records/city/notices.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/items/SacrificeInfo.h"
#include "view/kit/GainAnimations.h"
#include "view/kit/kit.h"

// The building's figures come by the old names of the resources.
struct Wish {
    int resource;
    int SacrificeInfo::*amount, SacrificeInfo::*price;
    const char* picture;
    int (FunBuildController::*opensAt)() const;
};
using S = SacrificeInfo;
constexpr Wish wishes[] = {
    // from left to right
    {Reward::kWood, &S::wood, &S::goldWood, "img_ranyou.png", nullptr},
    {Reward::kFood, &S::food, &S::goldFood, "img_liangshi.png", nullptr},
    {Reward::kIron, &S::iron, &S::goldIron, "img_gangtie.png", &FunBuildController::getIronOpenLv},
    {Reward::kStone, &S::silver, &S::goldSilver, "img_hejin.png", &FunBuildController::getStoneOpenLv},
};

class SacrificeOneCell : public CCAniNode, public LayoutView {
public:
    static SacrificeOneCell* create(const Wish& wish, std::function<void(SacrificeOneCell*)> tapped) {
        return createNode<SacrificeOneCell>(wish, std::move(tapped));
    }
    using CCAniNode::init;
    bool init(const Wish& wish, std::function<void(SacrificeOneCell*)> tapped);
    void refresh();
    void rise() { play("NewTimeline"); }
    const Wish& wish() const { return *m_wish; }
    ControlButton* button() const { return m_okBtn; }
    bool isOpen() const { return m_openNode->isVisible(); }

private:
    BIND_ALL(m_hintBG, m_openNode, m_closeNode, m_closeDesText, m_clickText, m_costNumText, m_getNumText, m_goldSpr, m_picSpr, m_okBtn,
             onClick);
    void onClick() { m_tapped(this); }
    const Wish* m_wish = nullptr;
    std::function<void(SacrificeOneCell*)> m_tapped;
    CCSafeObject<Node> m_openNode, m_closeNode;
    CCSafeObject<Sprite> m_hintBG, m_goldSpr, m_picSpr;
    CCSafeObject<CCLabelVQ> m_closeDesText, m_clickText, m_costNumText, m_getNumText;
    CCSafeObject<ControlButton> m_okBtn;
};

bool SacrificeOneCell::init(const Wish& wish, std::function<void(SacrificeOneCell*)> tapped) {
    if (!CCAniNode::init() || !load("SacrificeCell")) return false;
    m_wish = &wish;
    m_tapped = std::move(tapped);
    m_picSpr->setSpriteFrame(CCLoadSprite::loadResource(wish.picture));
    m_clickText->setString(lang("102323"));
    refresh();
    return true;
}

void SacrificeOneCell::refresh() {
    const SacrificeInfo& well = sacrificeInfo();
    const int opensAt = m_wish->opensAt ? (buildings().*m_wish->opensAt)() : 0;
    const bool isOpen = buildings().getMainCityLv() >= opensAt, isFree = well.canFreePray();
    m_getNumText->setString(written::count(well.*m_wish->amount));
    m_openNode->setVisible(isOpen);
    m_closeNode->setVisible(!isOpen);
    m_closeDesText->setString(lang("102299", opensAt));
    m_okBtn->setEnabled(isOpen && well.canPray());
    m_clickText->setVisible(isFree);
    m_costNumText->setVisible(!isFree);
    m_goldSpr->setVisible(!isFree);
    m_costNumText->setString(written::count(well.*m_wish->price));
    CCCommonUtils::setSpriteGray(m_hintBG, !isOpen || !well.canPray());
}

class SacrificePopUpView : public ArcPopupBaseView {
public:
    static SacrificePopUpView* create() { return make<SacrificePopUpView>(); }
    bool init() override;
    HudMode hudMode() const override { return HudMode::sacrifice; }
    void onShown() override {
        setTitleName("");
        fetch();
    }

private:
    BIND_ALL(m_totalNode, m_infoList, m_battlePicNode, m_desText, m_desTime, m_middleRewardNode, m_hintNode, m_dropNode, m_getNumText,
             m_shareTip, m_shareBtn, m_tipTxt, m_tipNode, m_fblikebtn, m_fblikedbtn, onClickFblikeBtn, onTipBtnClick, onShareBtnClick,
             onCloseClick);
    static void fetch() { (new SacrificeGetCommand)->withSpinner()->sendAndRelease(); }
    void showCells();
    void refresh();
    void wish(SacrificeOneCell* cell);
    void pay(SacrificeOneCell* cell);
    void celebrate(const Dictionary& luck);
    void showLuck(int factor);
    // Nobody is asked to share: a wish that was shared earns nothing.
    void onShareBtnClick() { (new SacrificeShareCommand)->sendAndRelease(); }
    void onClickFblikeBtn() { (new SacrificeLikeCommand)->sendAndRelease(); }
    void onTipBtnClick() { openDialog(TipsView::create(lang("102327"))); }
    void onCloseClick() { closeSelf(); }

    bool m_isWaiting = false, m_wasFree = false;
    std::vector<SacrificeOneCell*> m_cells;
    CCSafeObject<Node> m_totalNode, m_infoList, m_battlePicNode, m_middleRewardNode, m_hintNode, m_dropNode, m_tipNode;
    CCSafeObject<Label> m_getNumText;
    CCSafeObject<CCLabelVQ> m_desText, m_desTime, m_shareTip, m_tipTxt;
    CCSafeObject<ControlButton> m_shareBtn, m_fblikebtn, m_fblikedbtn;
    Observers m_observers{this};
};

bool SacrificePopUpView::init() {
    if (!ArcPopupBaseView::init(5, 1.4f) || !load("SacrificeCCB", {common(14), common(26)})) return false;
    hudRecord().resources = true;
    hudRecord().popupPlaces = true;
    for (Node* hidden : std::initializer_list<Node*>{m_getNumText, m_fblikebtn, m_fblikedbtn, m_shareTip, m_shareBtn})
        hidden->setVisible(false);
    m_tipTxt->setString(lang("102330"));
    m_observers.on(notice::prayed, [this](Dictionary* luck) {
        if (luck->has("hint")) celebrate(*luck);
    });
    m_observers.on(notice::wishesCame, [this] {  // also when the building has risen
        if (m_cells.empty()) showCells();
        else if (!sacrificeInfo().isFirstFree) m_tipNode->setVisible(false);
        refresh();
    });
    m_observers.on(notice::dayTurned, [] { fetch(); });
    return true;
}

void SacrificePopUpView::showCells() {
    for (const Wish& each : wishes) {
        SacrificeOneCell* cell = SacrificeOneCell::create(each, [this](SacrificeOneCell* tapped) { wish(tapped); });
        cell->setPositionX(160 * float(m_cells.size()));
        m_infoList->addChild(cell);
        cell->rise();
        m_cells.push_back(cell);
    }
    if (sacrificeInfo().isFirstFree) play("NewTimeline");
    if (const std::string& url = sacrificeInfo().urlRecieve; !url.empty()) {
        LoadWebImg* picture = LoadWebImg::create();
        picture->setLoadURL(url);
        m_battlePicNode->addChild(picture);
    }
}

void SacrificePopUpView::refresh() {
    const SacrificeInfo& well = sacrificeInfo();
    for (SacrificeOneCell* cell : m_cells) cell->refresh();
    const int free = well.getLeftFreeCount();
    m_desText->setString(!well.canPray() ? lang("102325") : free > 0 ? written::titled(lang("102324"), std::to_string(free)) : "");
    m_desTime->setString(lang("77770040", well.getPrayCountMax() - well.getPrayCount(), well.getPrayCountMax()));
}

void SacrificePopUpView::wish(SacrificeOneCell* cell) {
    const SacrificeInfo& well = sacrificeInfo();
    if (m_isWaiting || !well.canPray()) return;
    // The first one that costs gold is asked for; those behind it aren't.
    if (well.canFreePray() || (well.getLeftFreeCount() != 0 && !m_wasFree)) return pay(cell);
    askText(lang("102329"), [this, cell] { pay(cell); }, well.*cell->wish().price);
}

void SacrificePopUpView::pay(SacrificeOneCell* cell) {
    const SacrificeInfo& well = sacrificeInfo();
    const int price = well.canFreePray() ? 0 : well.*cell->wish().price;
    if (player().gold < price) return void(YesNoDialog::gotoPayTips());
    m_isWaiting = true;
    m_wasFree = price == 0;
    auto* request = new SacrificeBuyCommand(cell->wish().resource, price, well.*cell->wish().amount);
    request->busy(cell->button());
    request->atEnd(this, [this] { m_isWaiting = false; })->orElse(this, [] { fetch(); });  // it may have been granted
    if (price > 0) request->then(this, [] { popups().waitForPause(); });                   // the next one costs more
    request->sendAndRelease();
}

void SacrificePopUpView::celebrate(const Dictionary& luck) {
    const int factor = luck.getInt("hint"), resource = luck.getInt("resource"), amount = luck.getInt("num");
    m_middleRewardNode->removeAllChildren();
    ParticleController::burst(m_middleRewardNode, "WishPoolReward_", 7);
    const Size room = m_dropNode->getContentSize();
    for (int i = 0; i < shownCount(factor); ++i) {
        Node* crate = ParachuteAnim::create(resource);
        crate->setPosition(random01() * room.width, random01() * room.height);
        m_dropNode->addChild(crate);
    }
    if (resource == Reward::kSilver) CCCommonUtils::flyHintWithDefault("", "", lang("102364", written::count(factor * amount)));

    m_getNumText->stopAllActions();
    m_getNumText->setVisible(true);
    m_getNumText->setOpacity(255);
    m_getNumText->setScale(0.1f);
    m_getNumText->setString(written::count(amount));
    m_getNumText->runAction(
        Sequence::create(EaseIn::create(ScaleTo::create(0.2f, 1.2f), 2), DelayTime::create(0.65f), FadeOut::create(0.2f), Hide::create()));
    m_hintNode->removeAllChildren();
    m_tipNode->runAction(Sequence::create(FadeOut::create(0.5f), Hide::create()));
    if (factor > 1) showLuck(factor);
    if (factor >= 5) sharing::tellStory(factor == 10 ? "wishing_ten" : "wishing_five", {std::to_string(factor)});
    refresh();
}

void SacrificePopUpView::showLuck(int factor) {
    Label* label = Label::createWithBMFont("pve_fnt_boss.fnt", written::times(factor));
    label->setName("luck");
    label->setScale(5);
    label->setOpacity(0);
    m_hintNode->addChild(label);
    auto* shake = CallAction::create([total = m_totalNode] {
        total->runAction(Sequence::create(EaseIn::create(ScaleTo::create(0.1f, 1.03f), 2), EaseIn::create(ScaleTo::create(0.1f, 1), 2)));
    });
    label->runAction(Sequence::create(DelayTime::create(0.25f),
                                      FadeTo::create(0, 255),
                                      ScaleTo::create(0.2f, 1),
                                      DelayTime::create(0.3f),
                                      shake,
                                      DelayTime::create(0.4f),
                                      FadeOut::create(0.1f)));
    if (factor >= 5) ParticleController::burst(m_hintNode, "ScienceOut_", 8);
    if (factor == 10) ParticleController::burst(m_hintNode, "LevelUp_", 9);
}

PopupBaseView* openWishingWell() { return asPanel(SacrificePopUpView::create()); }
