#include "battleCells.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "engine/base/convert.h"
#include "engine/scene/progress.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "reportRows.h"

std::string percentOf(long long part, long long whole) {
    return fmt::format("{:.1f}%", whole > 0 ? double(part) * 100 / double(whole) : 0.);
}

// --- who fought

static int homeOf(const Dictionary& user) {
    const int home = user.getInt("crossFightSrcServerId");  // a guest's
    return home > 0 ? home : user.getInt("serverId");
}

// Where the two come from different States, that of whoever isn't the reader.
static std::string kingdomSuffix(const MailInfo& mail, const Dictionary& user) {
    const int attacker = homeOf(*CCCommonUtils::castDict(mail.atkUser)), defender = homeOf(*CCCommonUtils::castDict(mail.defUser));
    const bool isForeign = attacker > 0 && defender > 0 && attacker != defender && user.getString("uid") != player().uid;
    return isForeign ? fmt::format("  #{}", homeOf(user)) : "";
}

static void showParty(Node* holder, const ReportSide& side, float size) {
    const std::string npc = side.isNpc() ? side.user->getString("npcId") : side.user->getBool("monster") ? side.user->getString("uid") : "";
    const CCSafeObject<Dictionary> user = side.user;
    if (npc.empty()) PlayerHead::in(holder, faceOf(user), size, {.tapped = [user] { openLordOf(user); }});
    else icon(holder, hordePicture(npc), size);
}

bool PlayerInfoCell_New::init(const MailInfo& mail, const ReportSide& side, const CellStyle& style) {
    if (!load("BattleReportPlayerInfoCellCCB")) return false;
    showParty(m_picNode, side, 76);
    m_nameText->setString(side.name() + kingdomSuffix(mail, *side.user));
    linkToCity(m_posText, *side.user);
    m_powerText->setString(written::titled(lang("102163"), side.powerLost ? written::count(-side.powerLost) : lang("105508")));
    const struct {
        CCLabelVQ *caption, *number;
        const char* key;
        long long amount;
    } figures[] = {{m_surplusText, m_surplusNumText, "114113", side.standing},
                   {m_killText, m_killNumText, "105543", side.kills},
                   {m_loseText, m_loseNumText, style.lossesKey, side.dead},
                   {m_woundedText, m_woundedNumText, "105545", side.wounded},
                   {m_trapLossTxt, m_trapLossNum, "105555", side.trapsLost},
                   {m_woundedText2, m_woundedNumText2, "190039", side.rescued}};
    // What neither side can have is left out, and the others take its room.
    const float rows = 4.f + float(side.hasTraps) + float(side.rescued > 0), step = 144 / rows;
    float y = 154 - step / 2 - 13;
    for (const auto& [caption, number, key, amount] : figures) {
        caption->setString(lang(key));
        number->setString(written::count(amount));
        const bool isShown = caption == m_trapLossTxt ? side.hasTraps && !side.attacks : caption != m_woundedText2 || side.rescued > 0;
        if (Node* row = caption->getParent()) {
            row->setVisible(isShown);
            row->setPositionY(y);
        }
        if (isShown) y -= step;
    }
    m_bossNode->setVisible(side.isNpc());
    const double all = double(side.standing) + double(side.dead) + double(side.wounded);
    m_expBar->setScaleX(all > 0 ? float(double(side.standing) / all) : 0);
    return true;
}

bool HeroInfoCell_New::init(const ReportSide& side, const CellStyle& style) {
    if (!load("BattleReportHeroInfoCellCCB")) return false;
    const bool has = isHero(side.heroId), isCaptive = has && style.marksCaptives && side.heroIsCaptured;
    m_nameText->setString(lang("170637"));
    m_heroNode->setVisible(has);
    m_promptText->setVisible(!has);
    m_promptText->setString(lang("170638"));
    m_prisonNode->setVisible(isCaptive);
    m_heroState->setString(isCaptive ? lang("200499") : "");
    if (!has) return true;
    icon(m_picNode, heroPicture(side.heroId), 78);
    m_heroNameText->setString(heroName(side.heroId));
    m_heroLevelText->setString(lang("102272", side.heroLevel));
    return true;
}

bool MonsterInfoCell_New::init(const MailInfo& mail, const ReportSide& side) {
    if (!load("BattleMonsterInfoCell")) return false;
    showParty(m_picNode, side, 96);
    linkToCity(m_posText, *side.user);
    const long long all = side.dead + side.standing + side.wounded;
    const bool isHorde = side.attacks;
    const char* keys[2][3] = {{"133101", "105545", "105544"}, {"133096", "133097", "133098"}};
    const std::string values[2][3] = {{written::count(-side.powerLost), written::count(side.wounded), written::count(side.dead)},
                                      {written::count(all), written::count(side.dead), percentOf(side.dead, all)}};
    const std::array captions = {m_txt1, m_txt2, m_txt3}, numbers = {m_txtv1, m_txtv2, m_txtv3};
    for (int i = 0; i < 3; ++i) {
        captions[i]->setString(lang(keys[isHorde][i]));
        numbers[i]->setString(values[isHorde][i]);
    }
    m_title->setString(side.name() + (isHorde ? "  " + lang("102272", mail.monsterLevel) : ""));
    m_txtTip->setString(!isHorde ? ""
                        : mail.failTimes < 1
                            ? lang("133093", std::to_string(mail.winPercent) + "%")
                            : lang("133093", std::to_string(mail.winPercent) + "%") + "\n" + lang("133057", mail.failTimes));
    return true;
}

// --- what it brought, or cost

DetectBgCell* lootSection(const MailInfo& mail) {
    Rewards loot = amountsOf(mail.reward);
    std::erase_if(loot, [](const Reward& reward) { return reward.count == 0 && !reward.isThing(); });
    long long largest = 0;
    for (const Reward& reward : loot) largest = std::max(largest, std::abs(reward.count));
    if (loot.empty()) return nullptr;
    double full = 10;
    while (full <= double(largest)) full *= 10;

    constexpr float kHeight = 168;
    Node* row = Node::create();
    row->setContentSize({DetectBgCell::kWidth, kHeight});
    const float step = DetectBgCell::kWidth / float(loot.size());
    for (size_t i = 0; i < loot.size(); ++i) {
        const Reward& reward = loot[i];
        const long long amount = reward.count;
        Node* ring = Node::create();
        ring->setPosition(step * (float(i) + 0.5f), 98);
        ring->addChild(CCLoadSprite::createSprite("battle_huiquan.png"));
        auto* progress = ProgressTimer::create(CCLoadSprite::createSprite("battle_hongquan.png"));
        progress->setName("m_ring" + std::to_string(i));
        progress->setReverseDirection(amount < 0);
        progress->setPercentage(float(double(std::abs(amount)) * 100 / full));
        ring->addChild(progress);
        Node* picture = Node::create();
        icon(picture, rewardPicture(reward), 62);
        ring->addChild(picture);
        addText(ring,
                "m_loot" + std::to_string(i),
                {0, -72},
                {.font = 22, .color = amount < 0 ? palette::red : palette::green, .anchor = 0.5f, .max = step - 10})
            ->setString(amount ? written::count(amount) : rewardName(reward));
        row->addChild(ring);
    }
    auto* section = DetectBgCell::create(lang("104904"));
    section->addRow(row);
    return section;
}

// --- levels of soldiers, and attributes

class ArmAlterLevelCell_New : public Node, public LayoutView {
public:
    static ArmAlterLevelCell_New* create(int kind, int own, int other) { return make<ArmAlterLevelCell_New>(kind, own, other); }
    using Node::init;
    bool init(int kind, int own, int other) {
        if (!load("MailArmAlterLevelCell")) return false;
        const auto show = [kind](CCLabelVQ* name, CCLabelVQ* text, int level) {
            name->setString(level ? groupName(kind) : "");
            text->setString(level ? lang("102272", level) : "");
        };
        show(m_leftArmNameTxt, m_leftArmLevelTxt, own);
        show(m_rightArmNameTxt, m_rightArmLevelTxt, other);
        return true;
    }

private:
    BIND_ALL(m_leftArmNameTxt, m_leftArmLevelTxt, m_rightArmNameTxt, m_rightArmLevelTxt);
    CCSafeObject<CCLabelVQ> m_leftArmNameTxt, m_leftArmLevelTxt, m_rightArmNameTxt, m_rightArmLevelTxt;
};

DetectBgCell* armyAlterLevelView(const BattleReport& report) {
    DetectBgCell* section = nullptr;
    for (int kind = 1; kind < int(report.own.refits.size()); ++kind) {
        const int own = report.own.refits[kind], other = report.other.refits[kind];
        if (own == 0 && other == 0) continue;
        if (!section) section = DetectBgCell::create(lang("109132"));
        section->addRow(ArmAlterLevelCell_New::create(kind, own, other));
    }
    return section;
}

class MailBattlePropertyCell_New : public Node, public LayoutView {
public:
    static MailBattlePropertyCell_New* create(const BattleReportWarEffectNew& attribute, bool ownAttacks, const CellStyle& style) {
        return make<MailBattlePropertyCell_New>(attribute, ownAttacks, style);
    }
    using Node::init;
    bool init(const BattleReportWarEffectNew& attribute, bool ownAttacks, const CellStyle& style) {
        constexpr Color3B kAttacker{249, 72, 72};
        if (!load("MailBattlePropertyCell")) return false;
        m_leftValueTxt->setString(attribute.text(0, style.hasCommas));
        m_rightValueTxt->setString(attribute.text(1, style.hasCommas));
        m_speed_bar_left->setScaleX(attribute.share(0));
        m_speed_bar_right->setScaleX(attribute.share(1));
        (ownAttacks ? m_speed_bar_left : m_speed_bar_right)->setColor(kAttacker);
        icon(m_propertyPic, attribute.icon + ".png", 32);
        TapArea::over(m_propertyTouch, [this, name = attribute.name] { showName(name); });
        return true;
    }

private:
    BIND_ALL(m_leftValueTxt, m_rightValueTxt, m_speed_bar_left, m_speed_bar_right, m_propertyPic, m_propertyTouch);
    void showName(const std::string& name) { toastText(name); }
    CCSafeObject<CCLabelVQ> m_leftValueTxt, m_rightValueTxt;
    CCSafeObject<Node> m_speed_bar_left, m_speed_bar_right, m_propertyPic, m_propertyTouch;
};

DetectBgCell* attributeSection(const BattleReport& report, const CellStyle& style) {
    if (report.attributes.empty()) return nullptr;
    auto* section = DetectBgCell::create(lang("114140"));
    int group = -1;
    for (const BattleReportWarEffectNew& attribute : report.attributes) {
        if (group != attribute.armsType) {
            group = attribute.armsType;
            Node* caption = Node::create();
            caption->setContentSize({DetectBgCell::kWidth, 34});
            addText(caption, "m_groupText", {DetectBgCell::kWidth / 2, 14}, {.font = 22, .color = palette::amber, .anchor = 0.5f})
                ->setString(groupName(group));
            section->addRow(caption, 4);
        }
        section->addRow(MailBattlePropertyCell_New::create(attribute, report.own.attacks, style));
    }
    section->addGap(8);
    auto* legend = ControlButton::create(CCLoadSprite::createScale9Sprite("btn_dark.png"));
    legend->setName("m_legendBtn");
    legend->setPreferredSize({44, 36});
    legend->setReach(12);
    legend->setPosition(DetectBgCell::kWidth - 30, section->getBgCellHeight() - 20);
    CCCommonUtils::setButtonTitle(legend, "?");
    legend->addHandler(ControlEvent::touchUpInside, live(section, [](Ref*, ControlEvent) { openPropertyLegend(); }));
    section->addChild(legend);
    return section;
}

// --- buffs

class BuffDetailRow : public TableViewCell {
public:
    static constexpr float kHeight = 92;
    static BuffDetailRow* create() { return createNode<BuffDetailRow>(); }
    void setCellSize(Size size) { setContentSize(size); }
    void setData(const ReportBuff& buff) {
        removeAllChildren();
        const float width = getContentSize().width;
        Node* holder = Node::create();
        holder->setPosition(40, kHeight / 2);
        addChild(holder);
        icon(holder, buff.picture + ".png", 52);
        addText(this, "m_buffName", {80, kHeight - 20}, {.font = 20, .color = palette::amber, .max = width - 90})->setString(buff.name);
        CCLabelVQ* text = addText(this, "m_buffText", {80, 32}, {.font = 18});
        text->Label::setDimensions(width - 90, 54);
        text->Label::setAlignment(TextHAlignment::left, TextVAlignment::center);
        text->setString(buff.description);
    }
};

bool MailBattleDebuffCell::init(const BattleReport& report) {
    if (report.ownBuffs.empty() && report.otherBuffs.empty()) return false;
    if (!load("BattleReportDebuffCell")) return false;
    setLocalZOrder(1);  // its box lies over what follows
    m_buffDetailNode->setVisible(false);
    m_details.make(m_buffList, {m_buffList->getContentSize().width, BuffDetailRow::kHeight});
    addSigns(m_leftDebuffNode, report.ownBuffs, false);
    addSigns(m_rightDebuffNode, report.otherBuffs, true);
    // While the box is open, no tap reaches anything else; one beside it closes it.
    constexpr float kFar = 4000;
    TapArea* beside = TapArea::over(m_buffDetailNode, {-kFar, -kFar, 2 * kFar, 2 * kFar}, [this] { m_buffDetailNode->setVisible(false); });
    beside->setLocalZOrder(-1);
    beside->setSwallowsTouches(true);
    TapArea::over(m_buffBg, nullptr)->setSwallowsTouches(true);
    return true;
}

void MailBattleDebuffCell::addSigns(Node* holder, const std::vector<ReportBuff>& buffs, bool isRight) {
    constexpr float kStep = 42;
    const Size room = holder->getContentSize();
    for (size_t i = 0; i < buffs.size() && kStep * float(i + 1) <= room.width; ++i) {
        const float x = kStep * (float(i) + 0.5f);
        Node* sign = Node::create();
        sign->setPosition(isRight ? room.width - x : x, room.height / 2);
        holder->addChild(sign);
        icon(sign, buffs[i].picture + ".png", 40);
    }
    if (!buffs.empty()) TapArea::over(holder, [this, buffs] { showBuffDetail(buffs); });
}

void MailBattleDebuffCell::showBuffDetail(const std::vector<ReportBuff>& buffs) {
    for (const ReportBuff& buff : buffs) m_details.add<BuffDetailRow>(BuffDetailRow::kHeight, buff);
    m_details.show(false);
    m_buffDetailNode->setVisible(true);
    bringIntoSight(m_buffBg);
}
