#include "ScoreCrates.h"
#include "Ext/utils/written.h"
#include "contestRules.h"
#include "controller/platform/SoundController.h"
#include "engine/scene/actions.h"
#include "records/items/itemIds.h"

namespace {

// --- a crate's contents

class SingleScoreRwdPopView : public PopupBaseView {
public:
    static SingleScoreRwdPopView* create(const Rewards& rewards, int target, int value, bool isReached, const std::string& title) {
        return make<SingleScoreRwdPopView>(rewards, target, value, isReached, title);
    }
    using PopupBaseView::init;
    bool init(const Rewards& rewards, int target, int value, bool isReached, const std::string& title) {
        if (!load("SingleScoreRwdView", {itemIcons()})) return false;
        m_titleLabel->setString(title);
        m_info3Label->setString(written::count(target));
        putAfter(m_info3Label, m_info1Label);
        putAfter(m_scoreIcon, m_info3Label, 20);
        putAfter(m_info2Label, m_scoreIcon);
        m_priceLabel->setString(lang("150304", written::count(value)));
        putAfter(m_zuanshi, m_priceLabel, 17);
        m_stateLabel->setString(lang(isReached ? "150300" : "150299"));
        m_stateLabel->setColor(isReached ? palette::green : palette::dim);
        m_noticeLabel->setVisible(isReached);
        m_list.make(m_infoList, {m_infoList->getContentSize().width, 72}, nullptr, {.plate = m_clickArea});
        m_list.show(rewards);
        closeOutside(m_clickArea);
        return true;
    }

private:
    void onCloseBtnClick() { closeSelf(); }
    BIND_ALL(m_clickArea, m_infoList, m_titleLabel, m_info1Label, m_info2Label, m_info3Label, m_scoreIcon, m_priceLabel, m_zuanshi,
             m_stateLabel, m_noticeLabel, onCloseBtnClick);
    CCSafeObject<Node> m_clickArea, m_infoList, m_scoreIcon, m_zuanshi;
    CCSafeObject<CCLabelVQ> m_titleLabel, m_info1Label, m_info2Label, m_info3Label, m_priceLabel, m_stateLabel, m_noticeLabel;
    ListOf<RewardRow> m_list;
};

// --- the word when a further tier of crates begins

class CountrySingleFlyHint : public PopupBaseView {
public:
    static CountrySingleFlyHint* create(int tier) { return make<CountrySingleFlyHint>(tier); }
    using PopupBaseView::init;
    bool init(int tier) {
        if (!load("CountrySingleFlyHintCCB")) return false;
        m_shuoming->setString(lang("79000046", tier));
        return true;
    }
    void onShown() override {
        sounds().playEffects("world_march");
        m_end.once(4, [this] { closeSelf(); });
    }
    void onNewLogin() override {}

private:
    BIND_ALL(m_shuoming);
    CCSafeObject<CCLabelVQ> m_shuoming;
    Timer m_end{this};
};
}

// --- three crates on a bar

CrateSection* CrateSection::in(Node* holder, const CrateLook& look) {
    auto* section = make<CrateSection>(look);
    putInMiddle(holder, section, "m_crates");
    section->setPosition({0, 0});
    return section;
}

bool CrateSection::init(const CrateLook& look) {
    if (!load("ScoreCrates")) return false;
    m_look = &look;
    m_scoreTLabel->setString(lang(look.scoreKey, ""));
    const std::array boxes = crates();
    for (int place = 0; place < 3; ++place) TapArea::over(boxes[place].holder, [this, place] { openCrate(place); });
    return true;
}

void CrateSection::addWay(std::function<void()> tapped) {
    constexpr float kHead = 62;
    const Size size = getContentSize();
    Sprite* arrow = CCLoadSprite::createSprite("Mail_frame_xiao.png");
    CCCommonUtils::setSpriteMaxSize(arrow, 26, true);
    arrow->setRotation(-90);
    arrow->setPosition(size.width - 31, size.height - kHead / 2);
    addChild(arrow);
    addText(this, "where", {size.width - 52, size.height - kHead / 2}, {.font = 20, .color = palette::dim, .anchor = 1})
        ->setString(lang("150291"));
    TapArea::over(this, {{0, size.height - kHead}, {size.width, kHead}}, std::move(tapped));
}

void CrateSection::show(ActivityInfo& stage, int tier) {
    m_stage = &stage;
    m_tier = tier;
    m_scoreLabel->setString(numberText(stage.userScore));
    putAfter(m_scoreLabel, m_scoreTLabel);
    putAfter(m_scoreIcon, m_scoreLabel, 18);
    const std::array boxes = crates();
    for (int place = 0; place < 3; ++place) {
        const std::optional<int> target = targetOf(place);
        boxes[place].holder->setVisible(target.has_value());
        boxes[place].target->setString(target ? numberText(*target) : "");
        if (!target) continue;
        const bool isReached = *target <= stage.userScore;
        boxes[place].picture->setSpriteFrame(
            CCLoadSprite::loadResource(fmt::format("Commond7_5_{}{}.png", 11 - place, isReached && !m_look->isGreyed ? "_open" : "")));
        CCCommonUtils::setSpriteGray(boxes[place].picture, isReached && m_look->isGreyed);
    }
    m_Level1S->setVisible(tier == 1);
    m_Level2S->setVisible(tier == 2);
    moveBar(crateShare(stage, tier));
}

void CrateSection::enterTier(int tier) {
    const float share = crateShare(*m_stage, tier);
    m_bar->stopAllActions();
    m_bar->setVisible(true);
    m_bar2->setVisible(false);
    m_bar->setScaleX(0);
    m_bar->runAction(Sequence::create(ScaleTo::create(2, 1, 1),
                                      CallAction::create([this, tier] {
                                          m_bar->setScaleX(0);
                                          openDialog(CountrySingleFlyHint::create(tier));
                                      }),
                                      DelayTime::create(4),
                                      ScaleTo::create(2, share, 1)));
    play(tier == 1 ? "FirstType" : "SecondType");
}

std::array<CrateSection::Crate, 3> CrateSection::crates() const {
    return {Crate{m_touch1Node, m_box1OpenIcon, m_pt2Label},
            Crate{m_touch2Node, m_box2OpenIcon, m_pt3Label},
            Crate{m_touch3Node, m_box3OpenIcon, m_pt4Label}};
}

std::optional<int> CrateSection::targetOf(int place) const {
    const size_t index = m_tier * 3 + place;
    return m_stage && index < m_stage->targets.size() ? std::optional(m_stage->targets[index]) : std::nullopt;
}

std::string CrateSection::numberText(double number) const {
    return m_look->isBrief ? written::brief((long long)number) : written::count((long long)number);
}

void CrateSection::moveBar(float share) {
    m_bar2->setVisible(share >= 1);
    m_bar->setVisible(share < 1);
    if (m_look->slides && share == m_share) return;  // it is on its way there
    m_share = share;
    m_bar->stopAllActions();
    m_bar->setScaleX(m_look->slides ? 0 : share);
    if (m_look->slides) m_bar->runAction(ScaleTo::create(2, share, 1));
}

void CrateSection::openCrate(int place) {
    const std::optional<int> target = targetOf(place);
    if (!target || !m_stage->valueByTarget.contains(*target)) return;
    openDialog(SingleScoreRwdPopView::create(rewardsOf(m_stage->getScroeRweMapByKey(*target)),
                                             *target,
                                             m_stage->valueByTarget[*target],
                                             *target <= m_stage->userScore,
                                             lang(m_look->titles[place])));
}

PopupBaseView* openCrateSample() {
    return asDialog(
        SingleScoreRwdPopView::create({{Reward::kGold, 0, 120}, Reward::item(itemIds::kSpeedUp1h, 3)}, 12000, 300, true, lang("150437")));
}
