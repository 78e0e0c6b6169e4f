// The player's VIP standing, and a page for what each level gives.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/GUI/fireBorder.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/utils/written.h"
#include "VipStoreView.h"
#include "engine/scene/actions.h"
#include "records/data.h"
#include "records/store/VipUtil.h"
#include "records/store/notices.h"
#include "storeKit.h"

namespace {
// One line of the benefit table. The key serves both to look up the value at a level and to name
// the cell, and the unit decides how benefitText writes the number.
struct VipBenefit {
    enum Unit { percent, number, minutes, open };
    const char *key, *name, *icon;
    // Rows that leave the unit out are percentages.
    Unit unit = percent;
};
// clang-format off
constexpr VipBenefit vipBenefits[] = {
    {"hurt",    "103040", "skill2_650205.png"},
    {"health",  "103039", "skill2_652205.png"},
    {"attack",  "103037", "skill2_606201.png"},
    {"defense", "103038", "skill2_606202.png"},
    {"troop",   "103041", "skill2_603103.png", VipBenefit::number},
    {"team",    "111611", "march_format.png",  VipBenefit::open},
    {"march",   "103036", "skill2_650000.png"},
    {"monster", "103042", "skill2_650400.png"},
    {"body",    "103043", "skill2_650405.png"},
    {"speedup", "103034", "skill2_650403.png", VipBenefit::minutes},
    {"wood",    "103035", "item603.png"},
};
// clang-format on

std::string benefitText(const VipBenefit& benefit, int value) {
    // The same number reads differently by unit: 15 becomes "15%" as a percentage and "15"
    // followed by the minutes text as a time. For open, anything above 0 gives the text for
    // unlocked and 0 gives a dash.
    switch (benefit.unit) {
        case VipBenefit::number: return written::count(value);
        case VipBenefit::minutes: return CC_ITOA(value) + lang("103033");
        case VipBenefit::open: return value > 0 ? lang("115052") : "-";
        default: return CC_ITOA(value) + "%";
    }
}
}

class VipEffectCell : public LayoutCell<VipEffectCell> {
public:
    bool init() override { return load("VipEffectCell"); }
    void setData(const VipBenefit* benefit, int level);  // null: the way into the VIP store
    // Moves the first child and leaves the cell's own position alone. Running actions are stopped
    // first, since a quick second turn would otherwise leave two moves pulling at the same row.
    void slideIn(float from, float seconds) {
        Node* row = getChildren().front();
        row->stopAllActions();
        row->setPositionX(from);
        row->runAction(EaseOut::create(MoveTo::create(seconds, {0, 0})));
    }

private:
    BIND_ALL(m_green, m_red, m_vip10unlockBg, m_leftPicNode, m_leftText, m_leftValueText, m_rightAddFlag, m_rightValueText, m_openBtn,
             onOpenBtnClick);
    void onOpenBtnClick() { enterVipStore(); }
    CCSafeObject<Node> m_green, m_red, m_vip10unlockBg, m_leftPicNode, m_rightAddFlag;
    CCSafeObject<CCLabelVQ> m_leftText, m_leftValueText, m_rightValueText;
    CCSafeObject<ControlButton> m_openBtn;
};

// Sets each part's visibility either way, so the result does not depend on what the cell showed
// before, be it a benefit or the entry to the store.
void VipEffectCell::setData(const VipBenefit* benefit, int level) {
    const bool isTop = level >= VipUtil::kTopLevel;
    const int now = benefit ? VipUtil::valueAtLevel(level, benefit->key) : 0;
    // At the top level next equals now, which avoids asking for a level beyond the last and also
    // hides the sign of an increase below.
    const int next = benefit && !isTop ? VipUtil::valueAtLevel(level + 1, benefit->key) : now;
    setName(benefit ? benefit->key : "vipStore");
    icon(m_leftPicNode, benefit ? benefit->icon : "vip_badge.png", 80);
    m_leftText->setString(lang(benefit ? benefit->name : "170204", ""));
    // A benefit shows green when the level already gives something and red when its value is 0.
    // The store row shows neither.
    m_green->setVisible(now != 0);
    m_red->setVisible(benefit && now == 0);
    // Marks a change between the levels: 5 now and 8 next shows it, 5 and 5 does not.
    m_rightAddFlag->setVisible(next != now);
    m_vip10unlockBg->setVisible(!benefit);
    m_openBtn->setVisible(!benefit);
    m_openBtn->setTitleForState(lang(player().vipStoreOpen ? "170222" : "170206"), ControlState::normal);
    m_leftValueText->setString(benefit ? benefitText(*benefit, now) : "");
    // The store row has no text here. At the top level a number gives way to a fixed text, while
    // an unlock repeats its own state; below the top the value of the next level is written.
    m_rightValueText->setString(!benefit                                     ? ""
                                : isTop && benefit->unit != VipBenefit::open ? lang("80170012")
                                                                             : benefitText(*benefit, next));
}

// --- the window

class VipDetailView : public PopupBaseView {
public:
    static VipDetailView* create(bool guided) { return make<VipDetailView>(guided); }
    using PopupBaseView::init;
    bool init(bool guided);
    void onShown() override;
    // setVipProgress turns to the page of the player's own level, so the page being read is noted
    // first and shown again afterwards. Someone of level 3 reading page 7 stays on page 7.
    void onNewLogin() override {
        const int page = m_shownLevel;
        setVipProgress();
        showPage(page);
    }
    // Refusing a touch that begins outside the list means its end is not delivered either, so a
    // swipe must start on the list to turn the page.
    bool onTouchBegan(Touch* touch, Event*) override { return isTouchInside(m_listContainer, touch); }
    void onTouchEnded(Touch* touch, Event*) override;

private:
    BIND_ALL(m_picHeadNode, m_touchVipNode, m_sprActive1, m_sprActive2, m_sprActive3, m_vipAnimNode, m_vipLvText, m_vipLeftTimeText,
             m_arrow, m_barTouchNode, m_barNode, m_lblVIP2, m_lblVIP4, m_progress, m_vipLastPointNumText, m_vipNextPointNumText,
             m_vip10Node, m_vip10_lab1, m_vip10_lab2, m_vip10_point, m_desText, m_currentVIPText, m_arrowToNext, m_NextVIPText,
             m_listContainer, m_downNode, m_pageFlag, onTipBtnClick);
    // Level 1 lies at -130.5 and level 10 at 130.5, so ten dots 29 apart are centred about zero.
    // The dots and the page flag both use this, which keeps them in line.
    static float dotPlace(int level) { return float(level) * 29 - 159.5f; }
    // Worked out anew at each call, so the guidance ends by itself once VIP has been active.
    bool isGuiding() const { return m_guided && !VipUtil::wasEverActive(); }
    void setVipProgress();
    void showStorePoints();
    void setBtnState();
    void showPage(int level);
    void turnPage(int by);
    void onTipBtnClick();

    bool m_guided = false;
    int m_shownLevel = 1;
    CCSafeObject<Node> m_picHeadNode, m_touchVipNode, m_sprActive1, m_sprActive2, m_sprActive3, m_vipAnimNode, m_arrow, m_barTouchNode,
        m_barNode, m_progress, m_vip10Node, m_arrowToNext, m_listContainer, m_downNode, m_pageFlag;
    CCSafeObject<Label> m_vipLvText, m_vipLeftTimeText, m_lblVIP2, m_lblVIP4, m_vipLastPointNumText, m_vipNextPointNumText, m_vip10_lab1,
        m_vip10_lab2, m_vip10_point, m_desText, m_currentVIPText, m_NextVIPText;
    ListOf<VipEffectCell> m_list;
    Countdown m_timeLeft{this};
    Observers m_observers{this};
};

bool VipDetailView::init(bool guided) {
    if (!load("VipMain")) return false;
    m_guided = guided;
    PlayerHead::in(m_picHeadNode, LordFace::own(), 96);
    for (Label* level : {m_lblVIP2.get(), m_lblVIP4.get(), m_currentVIPText.get(), m_NextVIPText.get()})
        level->setBMFontFilePath("Pve_Fnt_Vip.fnt");
    // The dots are made once and stay where they are; turning a page moves just the flag over
    // them.
    for (int level = 1; level <= VipUtil::kTopLevel; ++level) {
        Sprite* dot = CCLoadSprite::createSprite("page_dot_off.png");
        dot->setPositionX(dotPlace(level));
        m_downNode->addChild(dot);
    }
    // The turning runs on while the sprite is hidden, as setBtnState changes only its visibility.
    m_sprActive2->runAction(RepeatForever::create(RotateBy::create(10, 360)));
    m_list.make(m_listContainer, {608, 100});
    // The key is chosen at the tap, not here, so the same area opens the guide's items first and
    // the usual ones after VIP has been active.
    TapArea::over(m_touchVipNode, [this] { openUseTool(isGuiding() ? "use.vip.guide" : "use.vip.activity"); });
    TapArea::over(m_barTouchNode, [] { openUseTool("use.vip"); });
    // Touches are watched for swipes but not kept, so what lies beneath can still receive them.
    setSwallowsTouches(false);
    setTouchEnabled(true);
    m_observers.on(notice::vipChanged, [this] { setVipProgress(); });
    return true;
}

void VipDetailView::onShown() {
    setTitleName(lang("103000"));
    setVipProgress();
}

void VipDetailView::setVipProgress() {
    // The bar and the pages need a level within the table, so level 0 is treated as 1 here. The
    // text with the player's level below still takes the unclamped value.
    const int level = std::clamp(VipUtil::ownLevel(), 1, VipUtil::kTopLevel);
    const int from = VipUtil::valueAtLevel(level, "point"), to = VipUtil::valueAtLevel(level + 1, "point");
    m_desText->setString(lang("103045", player().vipNextDayScore));
    m_vipLvText->setString(lang("103001", VipUtil::ownLevel()));
    m_vipLastPointNumText->setString(written::count(player().vipScore));
    m_vipNextPointNumText->setString("/" + written::count(to));
    m_lblVIP2->setString("VIP" + CC_ITOA(level));
    m_lblVIP4->setString("VIP" + CC_ITOA(level + 1));
    // The bar measures the way from this level to the next, not from zero. With 100 points for
    // this level, 300 for the next and a score of 150, it gets the share of 50 in 200. The minimum
    // of 1 keeps the divisor positive where the next level has no higher threshold.
    m_progress->setScaleX(shareOf(player().vipScore - from, std::max(to - from, 1)));
    // The bar and the store points take turns: below the top level the first is shown, at the top
    // the second.
    m_barNode->setVisible(level < VipUtil::kTopLevel);
    m_vip10Node->setVisible(level >= VipUtil::kTopLevel);
    showStorePoints();
    setBtnState();
    showPage(level);
    fireBorder(m_touchVipNode, isGuiding());
}

void VipDetailView::showStorePoints() {
    // With 500 needed and 380 held, 120 are missing and the text names them. At zero or below, the
    // other text says so without a number.
    const int missing = player().vipUpgradePoint - player().vipActivePoint;
    m_vip10_lab1->setString(lang("170200", ""));
    m_vip10_point->setString(written::count(player().vipActivePoint));
    m_vip10_lab2->setVisible(!player().vipStoreOpen);
    m_vip10_lab2->setString(missing > 0 ? lang("170202", written::count(missing)) : lang("170201"));
}

// Brings the window in line with whether VIP is active now. It runs after each update and again
// when the countdown ends, so it clears what an earlier run left.
void VipDetailView::setBtnState() {
    const bool active = VipUtil::isActive();
    for (Node* part : {m_sprActive1.get(), m_sprActive2.get()}) part->setVisible(active);
    for (Node* part : {m_sprActive3.get(), m_arrow.get()}) part->setVisible(!active);
    m_vipLvText->setBMFontFilePath(active ? "Pve_Fnt_Vip.fnt" : "Pve_Gray_Vip.fnt");
    m_vipLeftTimeText->setColor(active ? Color3B{130, 253, 255} : Color3B{247, 238, 223});
    // Without this, each run while VIP is active would add another set of sparks.
    m_vipAnimNode->removeAllChildren();
    // Stopped before the early return, or an old countdown could write over the text for inactive
    // VIP.
    m_timeLeft.stop();
    if (!active) return m_vipLeftTimeText->setString(lang("103012"));
    // When the time is up, the same method runs again and settles on whichever state then holds.
    m_timeLeft.start(m_vipLeftTimeText, player().vipEndTime, [this] { setBtnState(); });
    if (Node* sparks = ParticleController::createParticle("VIPUI_1")) {
        sparks->setScale(0.65f);
        m_vipAnimNode->addChild(sparks);
    }
}

// Callers keep the level between 1 and the top. The shown level is stored here, so turning a page
// and a new login both start from the page last shown.
void VipDetailView::showPage(int level) {
    const bool isTop = level == VipUtil::kTopLevel;
    std::vector<const VipBenefit*> rows;
    // The null row stands for the entry to the VIP store and comes first, on the top page alone.
    if (isTop) rows.push_back(nullptr);
    // Below the top a benefit is listed by its value at the next level, so one that begins there
    // already appears, with nothing yet for the current level. The top page has no next level and
    // goes by its own values.
    for (const VipBenefit& benefit : vipBenefits)
        if (VipUtil::valueAtLevel(isTop ? level : level + 1, benefit.key) > 0) rows.push_back(&benefit);
    m_shownLevel = level;
    // The rows are copied into the function because the local vector ends with this method. The
    // pointers inside stay valid, as they lead to the static table.
    m_list.show(int(rows.size()), [rows, level](VipEffectCell* cell, int index) { cell->setData(rows[index], level); }, false);
    m_currentVIPText->setString("VIP" + CC_ITOA(level));
    m_NextVIPText->setString("VIP" + CC_ITOA(level + 1));
    m_NextVIPText->setVisible(!isTop);
    m_arrowToNext->setVisible(!isTop);
    m_pageFlag->setPositionX(dotPlace(level));
}

void VipDetailView::onTouchEnded(Touch* touch, Event*) {
    const Vec2 way = touch->getLocation() - touch->getStartLocation();
    // A swipe must pass 10 units and be more sideways than upright, so scrolling the list does not
    // turn the page. A move of -40 across and 12 up goes to the next page; one of 8 across does
    // nothing.
    if (std::abs(way.x) > 10 && std::abs(way.x) > std::abs(way.y)) turnPage(way.x < 0 ? 1 : -1);
}

void VipDetailView::turnPage(int by) {
    // The pages do not wrap round: a swipe beyond the first or last level leaves everything as it
    // is.
    if (m_shownLevel + by < 1 || m_shownLevel + by > VipUtil::kTopLevel) return;
    showPage(m_shownLevel + by);
    // The page is filled first, so the rows that slide in already carry the new values. They start
    // one list width away, on the right for the next page, and each takes 0.1 seconds longer than
    // the one before, so the fourth needs 0.4.
    for (int index = 0; VipEffectCell* row = m_list.cellAt(index); ++index)
        row->slideIn(float(by) * m_listContainer->getContentSize().width, 0.1f * float(index + 1));
}

void VipDetailView::onTipBtnClick() {
    // The added paragraph about the store appears once the player has reached the top level.
    const std::string top = VipUtil::ownLevel() >= VipUtil::kTopLevel ? "\n\n" + lang("170203") : "";
    openDialog(TipsVipView::create(lang("103030"), lang("103031") + "\n\n" + lang("103032") + top));
}

PopupBaseView* openVip(bool guided) { return asPanel(VipDetailView::create(guided)); }
