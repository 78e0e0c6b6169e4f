// Reports that stand alone: camps, bosses and their rewards, and one harvest or hunt without its group.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/utils/written.h"
#include "ReportCard.h"
#include "battleCells.h"
#include "engine/base/convert.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/mail/mailContents.h"
#include "records/world/worldGrid.h"
#include "reportWindows.h"
#include "troopRows.h"

// --- a camp, or the Capitol

class OccupyMailPopUpView : public ReportView {
public:
    static OccupyMailPopUpView* create(MailInfo& mail) { return make<OccupyMailPopUpView>(mail); }
    using ReportView::init;
    bool init(MailInfo& mail) { return loadFor(mail, "OccupyMailCCB"); }

private:
    bool isCamp() const { return !isOneOf(m_info->pointType, {kThroneTile, kTrebuchetTile}); }

    void fillHeader() override {
        m_shareBtn->setVisible(false);
        m_shareWorldBtn->setVisible(false);
        setTitleName(m_info->senderName);
        const bool isEmpty = isCamp() && m_info->isReadContent && !m_info->occupyUser && (!m_info->arms || !m_info->arms->count());
        showEvent(isCamp() ? "Mail_zhaying_succeed.png" : "Mail_darksoil.png",
                  lang("105536"),
                  isEmpty ? lang("105588") : mailContents::occupationText(*m_info));
        showPlace("", placeAt(m_info->occupyPointId, m_info->warServerId));
    }

    void fillReport() override {
        const Dictionary* lord = m_info->occupyUser;
        if (lord) m_column.add(LordRow::create(*lord), 30);
        if (!isCamp() || !m_info->arms) return;
        if (!m_info->arms->count() && !lord) return addNote(lang("114009"));
        if (!m_info->arms->count()) return;
        DetectBgCell* section = DetectBgCell::create();
        section->setNumTitle(lang("108557"), lang("105558"));
        eachDictionary(m_info->arms, [&](const Dictionary& army) {
            section->addRow(DetectArmyCell::create(army.getString("armyId"), army.getInt("armyNum"), false));
        });
        m_column.add(section, 30);
        m_column.addGap(32);
    }
};

// --- a boss

class WorldBossMailView : public ReportView {
public:
    static WorldBossMailView* create(MailInfo& mail) { return make<WorldBossMailView>(mail); }
    using ReportView::init;
    bool init(MailInfo& mail) { return loadFor(mail, "WorldBossMailView"); }

private:
    BIND_ALL(m_bossNode, m_monsterNameText, m_monsterLifeText, m_bar, m_leftNode, m_picNode, m_nameTxt, m_killTxt, m_killCountTxt,
             m_deadTxt, m_deadCountTxt, m_woundTxt, m_woundCountTxt, m_getRewardBtn, onGetRewardBtnPressed);
    const Dictionary& fight() const { return *CCCommonUtils::castDict(m_info->worldBossContent); }
    const Dictionary& boss() const { return *CCCommonUtils::castDict(fight().objectForKey("def")); }
    std::string bossName() const { return boss().has("id") ? CCCommonUtils::getNameById(boss().getString("id")) : ""; }

    void fillHeader() override {
        m_shareBtn->setVisible(false);
        m_shareWorldBtn->setVisible(false);
        setTitleName(lang("137451"));
        showEvent("world_boss_mail.png", lang("137451"), lang("105547", lang("102187"), bossName()));
        showPlace(lang("105499"), placeAt(fight().getInt("xy"), fight().getInt("serverId")));
    }

    void fillReport() override {
        const long long life = boss().getLong("mmhp"), left = boss().getLong("mchp");
        m_monsterNameText->setString(bossName());
        m_monsterLifeText->setString(percentOf(left, life));
        m_bar->setScaleX(shareOf(double(left), double(life)));
        m_column.add(m_bossNode);

        const Dictionary* own = nullptr;
        eachDictionary(fight().getArray("attList"), [&](const Dictionary& lord) {
            if (lord.getString("uid") == player().uid) own = &lord;
        });
        if (own) showOwnPart(*own, life);
        addLoot();
    }

    void showOwnPart(const Dictionary& own, long long life) {
        const Dictionary& part = *CCCommonUtils::castDict(own.objectForKey("att"));
        addNote(lang("137455", mailContents::bossLeaderOf(*m_info)));
        PlayerHead::in(m_picNode, faceOf(&own), 80);
        m_nameTxt->setString(own.getString("name"));
        m_killTxt->setString(lang("105543"));
        m_killCountTxt->setString(percentOf(part.getLong("kill"), life));
        m_deadTxt->setString(lang("105544"));
        m_deadCountTxt->setString(written::count(part.getLong("dead")));
        m_woundTxt->setString(lang("105545"));
        m_woundCountTxt->setString(written::count(part.getLong("hurt")));
        m_column.add(m_leftNode, 8);
    }

    void addLoot() {
        if (m_info->rewardId.empty()) return;
        m_column.add(DetectBgCell::create(lang("137452")), 10);
        addRewards(mailRewardsOf(m_info->rewardId));
        m_getRewardBtn->setEnabled(m_info->holdsReward());
        m_column.add(m_getRewardBtn, 12);
    }
    void onGetRewardBtnPressed() { claim(m_getRewardBtn); }

    CCSafeObject<Node> m_bossNode, m_bar, m_leftNode, m_picNode;
    CCSafeObject<CCLabelVQ> m_monsterNameText, m_monsterLifeText, m_nameTxt, m_killTxt, m_killCountTxt, m_deadTxt, m_deadCountTxt,
        m_woundTxt, m_woundCountTxt;
    CCSafeObject<ControlButton> m_getRewardBtn;
};

class WorldBossRewardMailView : public ReportView {
public:
    static WorldBossRewardMailView* create(MailInfo& mail) { return make<WorldBossRewardMailView>(mail); }
    using ReportView::init;
    bool init(MailInfo& mail) { return loadFor(mail, "WorldBossRewardMailView"); }

private:
    BIND_ALL(m_getRewardBtn, onRewardClick);
    void fillHeader() override {
        m_shareBtn->setVisible(false);
        m_shareWorldBtn->setVisible(false);
        setTitleName(lang("137451"));
        showEvent("world_boss_mail.png", lang("137451"), m_info->title);
    }
    void fillReport() override {
        if (!m_info->showContent.empty()) addNote(m_info->showContent);
        addRewards(mailRewardsOf(m_info->rewardId));
        if (m_info->rewardId.empty()) return;
        m_getRewardBtn->setEffectStr("ui_collect");
        m_getRewardBtn->setEnabled(m_info->holdsReward());
        m_column.add(m_getRewardBtn, 12);
    }
    void onRewardClick() { claim(m_getRewardBtn); }
    CCSafeObject<ControlButton> m_getRewardBtn;
};

// --- one harvest, one hunt

class ResourceMailPopUpView : public ReportView {
public:
    static ResourceMailPopUpView* create(MailInfo& mail) { return make<ResourceMailPopUpView>(mail); }
    using ReportView::init;
    bool init(MailInfo& mail) { return loadFor(mail, "ResourceMailCCB"); }

private:
    void fillHeader() override {
        m_shareBtn->setVisible(false);
        m_shareWorldBtn->setVisible(false);
        setTitleName(lang("105516"));
        const Rewards load = amountsOf(m_info->reward);
        const std::string field = load.empty() ? "" : fieldName(m_info->level, load[0].type);
        showEvent("Mail_caiji.png", lang("105516"), field.empty() ? lang("108896") : lang("105517", field));
        showPlace(lang("105577"), placeAt(m_info->pointId, m_info->warServerId));
    }
    void fillReport() override { addGoods(); }
};

class MonsterAttackPopUpView : public ReportView {
public:
    static MonsterAttackPopUpView* create(MailInfo& mail) { return make<MonsterAttackPopUpView>(mail); }
    using ReportView::init;
    bool init(MailInfo& mail) { return loadFor(mail, "MonsterAttackReportCCB"); }

private:
    BIND_ALL(m_playerNode, m_picNode1, m_selfName, m_totalText, m_loseText, m_woundedText, m_surplusText, m_chestNode, m_chest1);
    void fillHeader() override {
        m_shareBtn->setVisible(false);
        m_shareWorldBtn->setVisible(false);
        setTitleName(m_info->senderName);
        showEvent("Mail_monster.png", lang("103702"), m_info->title);
        if (const MailMonsterInfo* hunt = newestHunt()) showPlace(lang("105499"), placeAt(hunt->xy, hunt->serverId));
    }
    const MailMonsterInfo* newestHunt() const {
        const auto* group = dynamic_cast<const MailMonsterCellInfo*>(m_info.get());
        return group && !group->monsters.empty() ? group->monsters[0].get() : nullptr;
    }
    void fillReport() override {
        const MailMonsterInfo* hunt = newestHunt();
        const struct {
            CCLabelVQ* label;
            const char* key;
            int MailMonsterInfo::* number;
        } figures[] = {
            {m_totalText, "108600", &MailMonsterInfo::total},
            {m_loseText, "105544", &MailMonsterInfo::dead},
            {m_woundedText, "105545", &MailMonsterInfo::hurt},
            {m_surplusText, "105546", &MailMonsterInfo::survived},
        };
        for (const auto& [label, key, number] : figures)
            label->setString(hunt ? written::titled(lang(key), written::count(hunt->*number)) : lang(key));
        PlayerHead::in(m_picNode1, LordFace::own(), 90);
        m_selfName->setString(LordFace::own().nameWithTag());
        m_column.add(m_playerNode, 10);
        if (!m_info->holdsReward()) return;
        TapArea::over(m_chest1, [this] {
            ParticleController::burst(this, "Capacity_", 3, convertToNodeSpace(middleOf(m_chest1)), 1);
            claim(m_chest1);
        });
        m_column.add(m_chestNode, 10);
    }
    CCSafeObject<Node> m_playerNode, m_picNode1, m_chestNode, m_chest1;
    CCSafeObject<CCLabelVQ> m_selfName, m_totalText, m_loseText, m_woundedText, m_surplusText;
};

PopupBaseView* makeCampReport(MailInfo& mail) { return OccupyMailPopUpView::create(mail); }
PopupBaseView* makeBossReport(MailInfo& mail) {
    if (mail.isWorldBossReward) return WorldBossRewardMailView::create(mail);
    return WorldBossMailView::create(mail);
}
PopupBaseView* makeSingleHarvest(MailInfo& mail) { return ResourceMailPopUpView::create(mail); }
PopupBaseView* makeSingleHunt(MailInfo& mail) { return MonsterAttackPopUpView::create(mail); }
