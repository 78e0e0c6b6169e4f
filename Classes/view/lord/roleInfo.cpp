// The plain profile of a lord whose record is at hand, the menu on another player, and the profile of a virtual one.
#include "Ext/GUI/TipsView.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/utils/written.h"
#include "commands/alliance/AllianceCommands.h"
#include "commands/chat/ChatCommands.h"
#include "commands/lord/ProfileCommands.h"
#include "controller/chat/ChatController.h"
#include "controller/equipment/QJEquipmentController.h"
#include "controller/mail/MailController.h"
#include "controller/platform/SoundController.h"
#include "controller/quests/AchievementController.h"
#include "engine/scene/actions.h"
#include "lord.h"
#include "lordParts.h"
#include "records/alliance/AllianceInfo.h"
#include "records/alliance/notices.h"
#include "records/chat/ChatShieldInfo.h"
#include "records/data.h"
#include "records/equipment/forging.h"
#include "records/lord/notices.h"
#include "records/quests/notices.h"
#include "view/account/account.h"
#include "view/quests/achievements.h"

class RoleInfoView : public PopupBaseView {
public:
    static RoleInfoView* create(PlayerInfo* lord) { return make<RoleInfoView>(lord); }
    using PopupBaseView::init;
    bool init(PlayerInfo* lord) {
        m_player = lord;
        m_isOwn = lord->uid == player().uid;
        if (!load("RoleInfoView", {common(6), common(102)})) return false;
        m_list.make(m_infoList, {608, 40});
        TapArea::over(m_head, {-60, -60, 120, 120}, [this] {
            m_isOwn ? void(openPortraits()) : openBigHead(m_player->uid, m_player->pic, m_player->picVer);
        });
        TapArea::over(m_clickNode, [this] {
            if (!m_isOwn || achievements().openFlag != 1) return;
            achievements().firstOpenPopup();
            openAchievements();
        });
        TranscripBtn_shan->runAction(RepeatForever::create(Sequence::create(FadeOut::create(1), FadeIn::create(1))));
        m_observers.on(
            {notice::portraitChanged, notice::lordRenamed, notice::lordExpChanged, notice::achievementsChanged, notice::allianceLeft},
            [this] { refresh(); });
        onFriendChange(m_observers, [this] { refresh(); });
        if (m_isOwn) (new GetPowerInfoCommand)->then(this, [this] { refresh(); })->sendAndRelease();
        return true;
    }
    void onShown() override {
        setTitleName(lang("105000"));
        refresh();
    }
    void onAllianceClick() { useAllianceButton(*m_player); }
    void onChangeName() { openRenaming(); }
    void onMessageClick() { mails().openMailDialogViewFirst(m_player->name, m_player->uid); }
    void onFriendClick() { useFriendButton(m_player->uid); }

private:
    BIND_ALL(m_friendBtn, onFriendClick, m_infoList, m_head, m_nameTxt, m_nameSpr, m_serverTxt, m_levelTxt, m_expTxt, m_expBar, m_powerTxt,
             m_killTxt, m_ZomTxt, m_citymoveTxt, m_liveTimeTxt, m_achieveTTF, m_clickNode, TranscripBtn_shan, m_medalNode, m_btnAlliance,
             m_msgBtn, onAllianceClick, onMessageClick, onChangeName);

    void refresh() {
        PlayerInfo& player = *m_player;
        const LordFace face = m_isOwn ? LordFace::own() : LordFace::of(player);
        PlayerHead::in(m_head, face, 120);
        if (m_isOwn) showWornMedal(m_medalNode);
        m_nameTxt->setString(face.nameWithTag());
        m_nameSpr->setVisible(m_isOwn);
        m_nameSpr->setPositionX(m_nameTxt->getPositionX() + m_nameTxt->getContentSize().width * m_nameTxt->getScaleX() + 26);
        m_serverTxt->setString(lang("108755") + std::to_string(player.serverId));
        m_levelTxt->setString(written::level(player.level));
        m_expTxt->setString(written::count(player.exp) + "/" + written::count(player.maxExp));
        fillBar(m_expBar, player.exp, player.maxExp);
        const auto line = [](CCLabelVQ& label, const char* key, long long value) {
            label.setString(lang(key) + "  " + written::count(value));
        };
        line(*m_powerTxt, "105022", (long long)(m_isOwn ? player.getTotalPower() : player.power));
        line(*m_killTxt, "77770054", player.armyKill);
        line(*m_ZomTxt, "77770050", player.zombieBattleWin);
        line(*m_citymoveTxt, "77770051", player.moveCityTotal);
        line(*m_liveTimeTxt, "3200000", player.aliveDays);
        if (m_isOwn) m_achieveTTF->setString(fmt::format("{}{:.2f}%", lang("137409"), 100 * achievements().getAchieveProgress()));
        TranscripBtn_shan->setVisible(m_isOwn && achievements().claimable() > 0);

        m_msgBtn->setVisible(!m_isOwn);
        const std::string text = allianceButtonText(player);
        m_btnAlliance->setVisible(!text.empty());
        if (!text.empty()) CCCommonUtils::setButtonTitle(m_btnAlliance, lang(text));
        const std::string friendship = friendButtonText(player.uid);
        m_friendBtn->setVisible(!friendship.empty());
        if (!friendship.empty()) CCCommonUtils::setButtonTitle(m_friendBtn, lang(friendship));
        spreadButtons();

        m_list.add<HeadingRow>(44, lang("105010"));
        for (const RecordRow& row : battleRecord()) m_list.add<RoleCell>(40, lang(row.key), row.value(player));
        if (m_isOwn) {
            m_list.add<HeadingRow>(44, lang("107510"));
            for (const RecordRow& row : powerRecord()) m_list.add<RoleCell>(40, lang(row.key), row.value(player));
            listEquipment();
        }
        m_list.show();
    }

    void spreadButtons() {
        std::vector<ControlButton*> shown = {m_btnAlliance, m_friendBtn, m_msgBtn};
        std::erase_if(shown, [](ControlButton* button) { return !button->isVisible(); });
        for (size_t i = 0; i < shown.size(); ++i) shown[i]->setPositionX(getContentSize().width / float(shown.size()) * (float(i) + 0.5f));
    }

    // What the worn pieces give; of several effects with one name the first.
    void listEquipment() {
        std::set<std::string> names;
        for (int effect : equipment().getEquipAllEffectID()) {
            const std::string name = lang(equipment().getEquipEffectName(effect));
            const float value = equipment().getEquipEffect(effect);
            if (!names.insert(name).second) continue;
            if (names.size() == 1) m_list.add<HeadingRow>(44, lang("77100074"));
            m_list.add<RoleCell>(40, name, forging::isPlainNumber(effect) ? fmt::format("+{:.0f}", value) : fmt::format("{:.2f}%", value));
        }
    }

    CCSafeObject<PlayerInfo> m_player;
    bool m_isOwn = false;
    CCSafeObject<Node> m_infoList, m_clickNode, TranscripBtn_shan, m_head, m_medalNode, m_expBar;
    CCSafeObject<CCLabelVQ> m_nameTxt, m_serverTxt, m_levelTxt, m_expTxt, m_powerTxt, m_killTxt, m_ZomTxt, m_citymoveTxt, m_liveTimeTxt,
        m_achieveTTF;
    CCSafeObject<ControlButton> m_btnAlliance, m_friendBtn, m_msgBtn, m_nameSpr;
    MixedList m_list;
    Observers m_observers{this};
};

PopupBaseView* openRoleInfo(PlayerInfo* player) { return player ? asPanel(RoleInfoView::create(player)) : nullptr; }

// --- the menu on another player

class PlayerInfoBtnPopUpView : public PopupBaseView {
public:
    static PlayerInfoBtnPopUpView* create(const PlayerMenu& menu) { return make<PlayerInfoBtnPopUpView>(menu); }
    using PopupBaseView::init;
    bool init(const PlayerMenu& menu) {
        m_menu = menu;
        if (!load("PlayerInfoBtnView")) return false;
        closeOutside(m_bg);
        m_nameLabel->setString(menu.name);
        const int rank = ownAlliance().rank;
        m_kickBtn->setVisible(menu.allianceRank > 0 && rank > 3 && menu.allianceRank < rank);
        m_mailBtn->setVisible(menu.mail);
        CCCommonUtils::setButtonTitle(m_blockBtn, lang(chatShieldInfo().isShield(menu.uid) ? "105315" : "105312"));
        constexpr float kRow = 74;
        float y = 42;
        for (ControlButton* button : {m_kickBtn.get(), m_blockBtn.get(), m_viewBtn.get(), m_mailBtn.get()}) {
            if (!button->isVisible()) continue;
            button->setPositionY(y);
            y += kRow;
        }
        resizeOnPlate(m_bg, m_totalNode, y - kRow + 36);
        return true;
    }

    void onMailClick() {
        if (isRenamed()) return tell("105717");
        const PlayerMenu menu = m_menu;
        closeSelf();
        mails().openMailDialogViewFirst(menu.name, menu.uid);
    }
    void onViewClick() {
        if (isRenamed()) return tell("105716");
        const std::string uid = m_menu.uid;
        closeSelf();
        openProfile(uid);
    }
    void onBlockClick() {
        const std::string uid = m_menu.uid;
        if (uid.empty()) return closeSelf();
        if (chatShieldInfo().isShield(uid)) {
            (new ChatUnLockCommand(chatShieldInfo().getUuid(uid)))->sendAndRelease();
            return closeSelf();
        }
        const std::string name = m_menu.name;
        closeSelf();
        confirm(lang("105313", name), holding(uid, [](const std::string& blocked) { (new ChatLockCommand(blocked))->sendAndRelease(); }));
    }
    void onKickClick() {
        const PlayerMenu menu = m_menu;
        closeSelf();
        confirm(lang("115041", menu.name), holding(menu, [](const PlayerMenu& member) {
                    auto* request = new AllianceKickMemberCommand(member.uid);
                    // Only once he is out.
                    request->then([member](const Dictionary&) { chats().sayAutomatically(lang("115187", member.name)); });
                    request->sendAndRelease();
                }));
    }

private:
    BIND_ALL(m_bg, m_totalNode, m_nameLabel, m_mailBtn, m_viewBtn, m_blockBtn, m_kickBtn, onMailClick, onViewClick, onBlockClick,
             onKickClick);
    bool isRenamed() const { return !m_menu.referenceName.empty() && m_menu.referenceName != m_menu.name; }

    PlayerMenu m_menu;
    CCSafeObject<Node> m_bg, m_totalNode;
    CCSafeObject<CCLabelVQ> m_nameLabel;
    CCSafeObject<ControlButton> m_mailBtn, m_viewBtn, m_blockBtn, m_kickBtn;
};

void openPlayerMenu(const PlayerMenu& menu) {
    if (menu.uid == player().uid) return void(openRoleInfo(&player()));
    openDialog(PlayerInfoBtnPopUpView::create(menu));
}

// --- virtual players, whom the server runs

class VirtualPlayerInfoView : public PopupBaseView {
public:
    static VirtualPlayerInfoView* create(const std::string& uid) { return make<VirtualPlayerInfoView>(uid); }
    using PopupBaseView::init;
    bool init(const std::string& uid) {
        if (!load("GeneralDetailNew", {common(12), common(13), common(17)})) return false;
        (new GetVirtualUserInfoCommand(uid))
            ->then(this, [this](const Dictionary& reply) { fill(reply); })
            ->orElse(this, [this] { closeSelf(); })
            ->sendAndRelease();
        return true;
    }
    void onShown() override { setTitleName(lang("105000")); }

private:
    BIND_ALL(m_head, m_nameTxt, m_powerValueTxt, m_killEnemyValueTxt, m_killZombieValueTxt);
    void fill(const Dictionary& reply) {
        PlayerHead::in(m_head, {.pic = reply.getString("pic")}, 140);
        m_nameTxt->setString(nameWithTag(lang(reply.getString("name")), reply.getString("abbr")));
        m_powerValueTxt->setString(written::count(reply.getLong("power")));
        m_killEnemyValueTxt->setString(written::count(reply.getInt("killEnemyAmount")));
        m_killZombieValueTxt->setString(written::count(reply.getInt("killZombieAmount")));
    }
    CCSafeObject<Node> m_head;
    CCSafeObject<CCLabelVQ> m_nameTxt, m_powerValueTxt, m_killEnemyValueTxt, m_killZombieValueTxt;
};

void openVirtualProfile(const std::string& uid) { openPanel(VirtualPlayerInfoView::create(uid)); }
