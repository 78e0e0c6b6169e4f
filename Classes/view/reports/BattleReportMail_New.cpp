// The reader of a battle.
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "MailBattleDetailNew.h"
#include "battleCells.h"
#include "engine/base/convert.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/mail/mailContents.h"
#include "records/world/worldGrid.h"
#include "reportRows.h"
#include "reportWindows.h"

enum : int { kFieldFight = 2, kCityFight = 3, kCampFight = 4, kHordeFight = 6, kTerritoryFight = 7 };  // as battleType counts

class BattleReportMail_New : public ReportView {
public:
    static BattleReportMail_New* create(MailInfo& mail) { return make<BattleReportMail_New>(mail); }
    using ReportView::init;
    bool init(MailInfo& mail) { return loadFor(mail, "NEW_BattleReportMailCCB"); }

protected:
    BIND_ALL(m_gmNode, m_roundNum, onGMBtnClick);
    bool isOfHorde() const { return m_info->battleType == kHordeFight || m_info->msReport == 1; }

    void fillHeader() override {
        m_roundNum->setString(std::to_string(m_info->roundNum));
        if (m_info->isDemoFight != 1) m_roundNum->setColor({255, 255, 255});
        m_shareBtn->setVisible(!isOfHorde() && !player().getAllianceId().empty());
        m_shareWorldBtn->setVisible(!isOfHorde() && CCCommonUtils::checkIsOpenByKey("mail_share_to_world"));
        setTitleName(lang(m_info->isSharedReport ? "115281" : "105513"));
        if (m_info->isReadContent) showEventOfBattle();
    }

    // A battle doesn't change: whoever reads its pages goes on where he was.
    void rebuild() override {
        refreshContent();
        showSaveButtons();
        spreadButtons();
    }

    virtual bool titleTellsOutcome() const { return true; }

    void showEventOfBattle() {
        const BattleReport::Outcome outcome = BattleReport::outcomeOf(*m_info);
        const bool hasWon = outcome == BattleReport::victory;
        const std::string result = lang(outcome == BattleReport::draw ? "105549" : hasWon ? "105117" : "105118");
        const bool isSiegeEnd = m_info->msReport == 1;
        if (titleTellsOutcome()) setTitleName(isSiegeEnd ? lang("133053") : result);
        showEvent(pictureOf(*m_info, hasWon),
                  isSiegeEnd                          ? lang("133083")
                  : m_info->battleType == kHordeFight ? lang("133053")
                                                      : written::titled(BattleReport::kindText(*m_info), result),
                  isSiegeEnd ? "" : BattleReport::attackText(*m_info));
        const worldGrid::Tile tile{int(m_info->warPoint.x), int(m_info->warPoint.y)};
        showPlace(lang("105499"), placeAt(worldGrid::indexOf(tile), m_info->warServerId));
    }

    static std::string pictureOf(const MailInfo& mail, bool hasWon) {
        if (mail.battleType == kHordeFight || mail.msReport == 1) return "Mail_monster.png";
        if (mail.battleType == kCityFight && isOneOf(mail.pointType, {kThroneTile, kTrebuchetTile})) return "Mail_darksoil.png";
        if (!hasWon) return "Mail_gongcheng_Failure.png";
        return mail.battleType == kFieldFight  ? "Mail_caiji.png"
               : mail.battleType == kCampFight ? "Mail_zhencha_succeed.png"
                                               : "Mail_gongcheng_succeed.png";
    }

    void fillReport() override {
        if (!m_info->atkUser || m_info->atkUser->count() == 0) return addNote(lang("115282"));
        if (player().isGameMaster()) m_column.add(m_gmNode);
        if (!BattleReport::tookPlace(*m_info)) return addNote(lang("105535"));
        if (isOfHorde()) addPoints();
        if (m_info->msReport == 1) return;
        const BattleReport report(*m_info);
        if (m_info->battleType == kHordeFight) {
            const bool ownAttacks = report.own.attacks;
            m_column.add(MonsterInfoCell_New::create(*m_info, ownAttacks ? report.own : report.other));
            return m_column.add(MonsterInfoCell_New::create(*m_info, ownAttacks ? report.other : report.own));
        }
        if (m_info->isResourceShieldState) addNote(lang("103765"));
        else if (m_info->battleType != kTerritoryFight) addLoot();
        fillBattle(report);
    }

    virtual void addLoot() {
        if (DetectBgCell* loot = lootSection(*m_info)) m_column.add(loot, 10);
    }

    virtual void fillBattle(const BattleReport& report) {
        addSides(report, kNewStyle);
        if (DetectBgCell* levels = armyAlterLevelView(report)) m_column.add(levels, 10);
        if (report.attributes.empty() && report.parties.empty()) return;
        auto* pages = BattleReportPageTitle::create(report, m_column);
        m_column.add(pages, 14);
        m_column.addGap(pages->getPageHeight());
    }

    void addSides(const BattleReport& report, const CellStyle& style) {
        m_column.add(
            sideBySide(PlayerInfoCell_New::create(*m_info, report.own, style), PlayerInfoCell_New::create(*m_info, report.other, style)),
            10);
        if (isHero(report.own.heroId) || isHero(report.other.heroId))
            m_column.add(sideBySide(HeroInfoCell_New::create(report.own, style), HeroInfoCell_New::create(report.other, style)), 8);
    }

    static Node* sideBySide(Node* left, Node* right) {
        Node* row = Node::create();
        row->setContentSize({DetectBgCell::kWidth, left->getContentSize().height});
        right->setPositionX(DetectBgCell::kWidth - right->getContentSize().width);
        row->addChild(left);
        row->addChild(right);
        return row;
    }

private:
    // What the siege has brought so far.
    void addPoints() {
        const MailInfo& mail = *m_info;
        DetectBgCell* section = DetectBgCell::create(lang("133094"));
        const auto addLine = [&](const std::string& text, const std::string& value) {
            Node* line = Node::create();
            line->setContentSize({DetectBgCell::kWidth, 36});
            addText(line, "m_pointText", {16, 18}, {.font = 20, .max = value.empty() ? 584.f : 440.f})->setString(text);
            addText(line, "m_pointValue", {600, 18}, {.font = 22, .color = palette::amber, .anchor = 1})->setString(value);
            section->addRow(line);
        };
        if (mail.msReport == 1) {
            addLine(lang("133081"), "");
            addLine(lang("133084"), written::count(mail.killRound));
            addLine(lang("105855"), written::count(mail.userScore));
        } else {
            const bool hasHeld = mail.winner == CCCommonUtils::castDict(mail.defUser)->getString("uid");
            if (!hasHeld) addLine(lang("133057", mail.failTimes), "");
            addLine(lang(hasHeld ? "133095" : "105855"), written::count(mail.userScore));
        }
        addLine(lang("133056"), "");
        m_column.add(section, 10);
    }

    void onGMBtnClick() { openEffectValues(effectValuesOf(m_info->atkWarEffect), effectValuesOf(m_info->dfWarEffect)); }

    // --- the chat

    ReportShare shareOf(bool toWorld) const {
        const bool attacked = mailContents::isAttacker(*m_info);
        constexpr const char* keys[][2] = {
            {"115279", "115277"}, {"115284", "115283"}, {"115280", "115278"}};  // by outcome: defended, attacked
        const std::string key = keys[BattleReport::outcomeOf(*m_info)][attacked];
        const Dictionary& enemy = *CCCommonUtils::castDict(attacked ? m_info->defUser : m_info->atkUser);
        return {.post = 4,
                .text = lang(key, nameWithTag(enemy.getString("name"), enemy.getString("alliance"))),
                .textKey = key,
                .toWorld = toWorld};
    }
    void onShareClick() override { shareReport(*m_info, shareOf(false), m_shareBtn); }
    void onShareWorldClick() override {
        const int price = data().reportShareGold;
        const auto share = [this] { shareReport(*m_info, shareOf(true), m_shareWorldBtn); };
        if (price > player().gold) tell("104912");
        else if (price <= 0) share();
        else askText(lang("171623", price), share, price);
    }

    CCSafeObject<Node> m_gmNode;
    CCSafeObject<CCLabelVQ> m_roundNum;
};

// --- the older reader: the same report in one column, with a window of its own for the soldiers

class MailBattleDetailView : public PopupBaseView {
public:
    static MailBattleDetailView* create(const MailInfo& mail) { return make<MailBattleDetailView>(mail); }
    using PopupBaseView::init;
    bool init(const MailInfo& mail) {
        if (!load("MailBattleDetailView")) return false;
        m_list.make(m_infoContainer, {DetectBgCell::kWidth, DetailBattleCellCCBNew::kHeight});
        const BattleReport report(mail);
        std::optional<bool> side;
        for (const ReportParty& party : report.parties) {
            if (side != party.attacks) m_list.add<HeadingRow>(44, lang(party.attacks ? "105559" : "105560"));
            side = party.attacks;
            m_list.add<Row<PictureRow>>(96, PartyHead{party});
            for (const ReportRow& row : party.rows)
                m_list.add<Row<DetailBattleCellCCBNew>>(DetailBattleCellCCBNew::kHeight, SoldierRow{row});
        }
        if (mail.defProtectActivate) m_list.add<HeadingRow>(60, lang("105151"));
        m_list.show();
        return true;
    }
    void onShown() override { setTitleName(lang("114114")); }

private:
    BIND_ALL(m_infoContainer);

    struct PartyHead {
        ReportParty party;
        Node* make() const {
            const std::string level = party.heroId.empty() ? "" : heroName(party.heroId) + "  " + lang("102272", party.heroLevel);
            return PictureRow::create(heroPicture(party.heroId), party.name, level);
        }
    };
    struct SoldierRow {
        ReportRow row;
        Node* make() const { return DetailBattleCellCCBNew::create(row, false); }
    };
    template <class> class Row : public TableViewCell {
    public:
        static Row* create() { return createNode<Row>(); }
        void setData(const auto& content) {
            removeAllChildren();
            addChild(content.make());
        }
    };

    CCSafeObject<Node> m_infoContainer;
    MixedList m_list;
};

class BattleReportMailPopUpView : public BattleReportMail_New {
public:
    static BattleReportMailPopUpView* create(MailInfo& mail) { return make<BattleReportMailPopUpView>(mail); }

private:
    bool titleTellsOutcome() const override { return !m_info->isSharedReport; }
    void addLoot() override { addGoods(); }

    void fillBattle(const BattleReport& report) override {
        addCapture(report);
        addSides(report, kOldStyle);
        if (Node* buffs = MailBattleDebuffCell::create(report)) m_column.add(buffs, 10);
        if (DetectBgCell* levels = armyAlterLevelView(report)) m_column.add(levels, 10);
        if (DetectBgCell* attributes = attributeSection(report, kOldStyle)) m_column.add(attributes, 10);
        auto* details = ControlButton::create(CCLoadSprite::createScale9Sprite("btn_red.png"));
        details->setName("m_detailBtn");
        details->setPreferredSize({300, 62});
        CCCommonUtils::setButtonTitle(details, lang("114114"));
        details->addHandler(ControlEvent::touchUpInside,
                            live([this](Ref*, ControlEvent) { openPanel(MailBattleDetailView::create(*m_info)); }));
        m_column.add(details, 14);
    }

    // The loser's hero, and the prisoners who came free.
    void addCapture(const BattleReport& report) {
        const bool isWinner = m_info->winner == BattleReport::viewerOf(*m_info);
        if (m_info->isFreeAll == 1) addNote(lang(isWinner ? "78000184" : "78000183"));
        if (m_info->heroState != 1) return;
        const ReportSide& loser = report.own.user->getString("uid") == m_info->winner ? report.other : report.own;
        const std::string hero = m_info->captureHeroId > 0 ? std::to_string(m_info->captureHeroId) : loser.heroId;
        if (!isHero(hero)) return;
        m_column.add(PictureRow::create(heroPicture(hero), lang(isWinner ? "78000311" : "78000313", heroName(hero)), ""), 10);
    }
};

PopupBaseView* makeNewBattleReport(MailInfo& mail) { return BattleReportMail_New::create(mail); }
PopupBaseView* makeOldBattleReport(MailInfo& mail) { return BattleReportMailPopUpView::create(mail); }
PopupBaseView* makeBattleReport(MailInfo& mail) {
    if (PopupBaseView* waves = makeWaveList(mail)) return waves;
    return CCCommonUtils::checkIsOpenByKey("new_battleReport") ? makeNewBattleReport(mail) : makeOldBattleReport(mail);
}
