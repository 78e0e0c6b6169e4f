// A lord's profile: the player's own, with all that he can do here, or another's.
#include "Ext/CCDevice.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/fireBorder.h"
#include "Ext/LocalController.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "commands/lord/ProfileCommands.h"
#include "controller/core/GameController.h"
#include "controller/items/ToolController.h"
#include "controller/mail/MailController.h"
#include "controller/quests/AchievementController.h"
#include "controller/world/WorldController.h"
#include "engine/base/convert.h"
#include "lord.h"
#include "lordParts.h"
#include "lordWindows.h"
#include "records/account/notices.h"
#include "records/alliance/AllianceInfo.h"
#include "records/alliance/notices.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/equipment/notices.h"
#include "records/fillRecord.h"
#include "records/items/notices.h"
#include "records/lord/OfficeInfo.h"
#include "records/lord/notices.h"
#include "records/marches/notices.h"
#include "records/quests/notices.h"
#include "records/store/VipUtil.h"
#include "records/store/notices.h"
#include "view/account/account.h"
#include "view/alliance/alliance.h"
#include "view/allianceservices/allianceservices.h"
#include "view/equipment/equipment.h"
#include "view/heroes/heroes.h"
#include "view/payment/paymentWindows.h"
#include "view/quests/achievements.h"
#include "view/store/store.h"
#include "view/tutorial/tutorial.h"

// --- troubles

struct Trouble {
    std::string name, text, picture;
};

static std::string withValues(const std::string& key, const std::vector<std::string>& values) {
    switch (values.size()) {
        case 1: return lang(key, values[0]);
        case 2: return lang(key, values[0], values[1]);
        case 3: return lang(key, values[0], values[1], values[2]);
        default: return lang(key);
    }
}

static void readTroubles(PlayerInfo& player, const Dictionary& reply) {
    player.debuffMap.clear();
    eachDictionary(reply.getArray("buffList"), [&](Dictionary& debuff) { player.debuffMap[debuff.getInt("buffID")] = &debuff; });
}

static std::vector<Trouble> troublesOf(PlayerInfo& player) {
    constexpr const char *kUsualPicture = "debuff_fangyu", *kProfile = "2";
    std::vector<Trouble> shown;
    for (auto entry = player.debuffMap.begin(); entry != player.debuffMap.end();) {
        const Dictionary* debuff = entry->second;
        const Dictionary& record = *LocalController::shared()->getObjectByKey(std::to_string(entry->first));
        const std::string places = record.getString("pos");
        const bool isElsewhere = !places.empty() && places != "0" && !std::ranges::count(splitText(places, ";"), kProfile);
        if (!debuff || debuff->getDouble("endTime") <= data().getTimeStamp() || isElsewhere) {
            entry = player.debuffMap.erase(entry);
            continue;
        }
        shown.push_back({lang(record.getString("name")),
                         withValues(record.getString("description"), CCCommonUtils::splitString(debuff->getString("attr"), ";")),
                         record.getString("pic", kUsualPicture) + ".png"});
        ++entry;
    }
    return shown;
}

class BuffInfoCell : public LayoutCell<BuffInfoCell> {
public:
    bool init() override { return load("GeneralBuffCell"); }
    void setData(const Trouble& trouble) {
        m_cellTitle->setString(trouble.name);
        m_des->setString(trouble.text);
        centreBlock({m_cellTitle, m_des});
        icon(m_cellIcon, trouble.picture, 56);
    }

private:
    BIND_ALL(m_cellTitle, m_des, m_cellIcon);
    CCSafeObject<CCLabelVQ> m_cellTitle, m_des;
    CCSafeObject<Node> m_cellIcon;
};

class BuffListView : public PopupBaseView {
public:
    static BuffListView* create(const std::vector<Trouble>& troubles) { return make<BuffListView>(troubles); }
    using PopupBaseView::init;
    bool init(const std::vector<Trouble>& troubles) {
        if (!load("GeneralBuffView")) return false;
        closeOutside(m_buffBg);
        m_list.make(m_buffList, {520, 110}, nullptr, {.plate = m_buffBg});
        m_list.show(troubles);
        return true;
    }

private:
    BIND_ALL(m_buffBg, m_buffList);
    CCSafeObject<Node> m_buffBg, m_buffList;
    ListOf<BuffInfoCell> m_list;
};

// --- the window

class GeneralsPopupViewNew : public PopupBaseView {
public:
    static GeneralsPopupViewNew* create(PlayerInfo* lord = nullptr, Array* medals = nullptr) {
        return make<GeneralsPopupViewNew>(lord, medals);
    }
    using PopupBaseView::init;
    bool init(PlayerInfo* lord, Array* medals) {  // null: the player himself
        m_isOwn = !lord || lord->uid == player().uid;
        m_player = m_isOwn ? &player() : lord;
        m_medals = medals;
        if (!load("GeneralsPopupView", {common(12), common(13), common(17), common(26), itemIcons(), equipIcons()})) return false;
        m_equipmentAt = m_equipAllNode->getPositionY();
        m_doorHeight = m_doorNode->getContentSize().height;
        m_observers.on({notice::lordRenamed,
                        notice::lordExpChanged,
                        notice::portraitChanged,
                        notice::vipChanged,
                        notice::toolUseEnded,
                        notice::resourcesChanged,
                        notice::staminaChanged,
                        notice::lordSkillsChanged,
                        notice::officeChanged,
                        notice::allianceLeft,
                        notice::piecePutOn,
                        notice::pieceTakenOff,
                        notice::medalGained},
                       [this] { refreshView(); });
        m_observers.on(notice::statesChanged, [this](Integer* changed) {  // this kind: any state may have
            if (changed && changed->intValue() == ToolInfo::kSkin) askTroubles();
        });
        onFriendChange(m_observers, [this] { showDoors(); });
        m_observers.on({notice::platformAnswered, notice::achievementsChanged, notice::officeChanged}, [this] { showDoors(); });
        TapArea::over(m_head, {-70, -70, 140, 140}, [this] {
            m_isOwn ? void(openPortraits()) : openBigHead(m_player->uid, m_player->pic, m_player->picVer);
        });
        TapArea::over(m_vipNode, [this] {
            if (m_isOwn) openVip();
        });
        TapArea::over(m_monthCardBrandIcon,
                      [this] { openMonthCardBrand(m_isOwn && CCCommonUtils::isBuyMonthCard(kBrandCard), kBrandCard); });
        TapArea::over(m_showPowerNode, [this] { showNumbers(kPowerParts); });
        TapArea::over(m_showKillEnemyNode, [this] { showNumbers(kBattleRecord); });
        TapArea::over(m_showKillZombieNode, [this] {
            if (m_isOwn) tell("170626");
        });
        return true;
    }
    void onShown() override {
        setTitleName(lang("105000"));
        refreshView();
        askTroubles();
        if (m_isOwn && player().chNameCount == 0 && takeRenamingHint()) fireBorder(m_nameChange);
        showDoors();
    }

    void onChangeName() { openRenaming(); }
    void onUseGoods(Ref* sender) {
        const int kind = static_cast<Node*>(sender)->getTag();
        m_goods = m_goods == kind ? -1 : kind;
        showGoods();
    }

private:
    static constexpr int kBrandCard = 6;
    enum { kBattleRecord, kPowerParts };
    BIND_ALL(m_head, m_nameTxt, m_nameChange, m_allicaneTxt, m_serverName, m_changPicSpr, m_vipNode, m_monthCardBrandIcon, m_sprVip,
             m_sprVipOff, m_vipText, m_expLabel, m_expProgress, m_expNode, m_stamineProNode, m_stamineText, m_progress, m_attriNode,
             m_allGoodsNode, m_powerValueTxt, m_killEnemyValueTxt, m_killZombieValueTxt, m_showPowerNode, m_showKillZombieNode,
             m_showKillEnemyNode, m_officalNode, m_officalName, m_officalIcon, m_txt1, m_txt2, m_txt3, m_buffIconNode, m_equipAllNode,
             m_doorNode, m_medalNode, onChangeName, onUseGoods);

    void refreshView() {
        PlayerInfo& player = *m_player;
        const LordFace face = m_isOwn ? LordFace::own() : LordFace::of(player);
        PlayerHead::in(m_head, face, 140);
        m_allicaneTxt->setString(face.tag.empty() ? "" : "[" + face.tag + "]");
        m_nameTxt->setString(player.name);
        m_nameTxt->setPositionX(m_allicaneTxt->getPositionX() +
                                (face.tag.empty() ? 0 : m_allicaneTxt->getContentSize().width * m_allicaneTxt->getScaleX() + 6));
        m_nameChange->setVisible(m_isOwn);
        m_nameChange->setPositionX(m_nameTxt->getPositionX() + m_nameTxt->getContentSize().width * m_nameTxt->getScaleX() + 26);
        if (player.chNameCount > 0) fireBorder(m_nameChange, false);
        m_changPicSpr->setVisible(m_isOwn);
        if (m_isOwn) showWornMedal(m_medalNode);
        m_serverName->setString(serverName());

        m_sprVip->setVisible(isVip());
        m_sprVipOff->setVisible(!isVip());
        m_vipText->setString(std::to_string(VipUtil::getVipLevel(player.vipScore)));
        if (const int left = player.vipEndTime - data().getWorldTime(); left > 0) m_vipEnd.once(float(left + 2), [this] { refreshView(); });

        const bool hasCard =
            m_isOwn ? CCCommonUtils::isBuyMonthCard(kBrandCard) : player.monthCardBrand == 1 || player.monthCardBubble == 1;
        m_monthCardBrandIcon->setVisible(data().monthlyCardSwitch && (m_isOwn || hasCard));
        CCCommonUtils::setSpriteGray(m_monthCardBrandIcon, !hasCard);
        m_powerValueTxt->setString(written::count((long long)(m_isOwn ? player.getTotalPower() : player.power)));
        m_killZombieValueTxt->setString(written::count(player.zombieBattleWin));
        m_killEnemyValueTxt->setString(written::count(player.armyKill));
        showLevel();
        showOffice();
        showTroubles();
        showGoods();
        m_equipAllNode->setVisible(m_isOwn);
        if (m_isOwn) showOutfit(m_equipAllNode);
    }

    bool isVip() const { return m_player->vipEndTime > data().getWorldTime(); }

    std::string serverName() const {
        if (!m_player->serverName.empty()) return m_player->serverName;
        const ServerListInfo* server = world().findServer(m_player->serverId);
        return server ? server->name : lang("108755") + std::to_string(m_player->serverId);
    }

    void showLevel() {
        const std::string level = written::level(m_player->level);
        m_expLabel->setString(m_isOwn ? level + "    " + written::count(m_player->exp) + "/" + written::count(m_player->maxExp) : level);
        fillBar(m_expProgress, m_player->exp, m_player->maxExp);
        m_expNode->setVisible(m_isOwn);
        m_stamineProNode->setVisible(m_isOwn);
        const int stamina = world().stamina.points, most = data().worldConfig.maxStamina;
        m_stamineText->setString(lang("7801001") + " " + std::to_string(stamina) + "/" + std::to_string(most));
        fillBar(m_progress, stamina, most);
    }

    void showOffice() {
        const std::string id = m_player->unOfficer.empty() ? m_player->officer : m_player->unOfficer;
        OfficeInfo& office = *OfficeInfo::create();
        if (!id.empty()) office.parse(*LocalController::shared()->getObjectByKey(id));
        m_officalNode->setVisible(!id.empty());
        // What has no room of its own leaves it to the doors.
        constexpr float kRow = 100;
        const float free = id.empty() ? kRow : 0;
        m_equipAllNode->setPositionY(m_equipmentAt + free);
        m_doorNode->setContentSize({m_doorNode->getContentSize().width, m_doorHeight + free + (m_isOwn ? 0 : kRow)});
        m_officalName->setString(office.name);
        if (!office.icon.empty()) icon(m_officalIcon, office.icon + ".png", 70);
        CCLabelVQ* const lines[] = {m_txt1, m_txt2, m_txt3};
        for (size_t i = 0; i < std::size(lines); ++i) {
            const bool isThere = i < std::min(office.tips.size(), office.params.size());
            lines[i]->setString(isThere ? lang(office.tips[i], office.params[i]) : "");
            lines[i]->setColor(office.slave ? palette::red : palette::green);
        }
    }

    // The login told of the player's own; others may have begun since.
    void askTroubles() {
        if (!m_isOwn) return;
        Request::make("get.user.info")
            ->with("uid", m_player->uid)
            ->silently()
            ->then(this,
                   [this](const Dictionary& reply) {
                       readTroubles(*m_player, reply);
                       showTroubles();
                   })
            ->sendAndRelease();
    }
    void showTroubles() {
        m_troubles = troublesOf(*m_player);
        m_buffIconNode->removeAllChildren();
        const float width = m_buffIconNode->getContentSize().width, height = m_buffIconNode->getContentSize().height;
        for (size_t i = 0; i < std::min<size_t>(m_troubles.size(), 6); ++i) {
            Node* holder = Node::create();
            holder->setPosition({width - 24 - 46 * float(i), height / 2});
            m_buffIconNode->addChild(holder);
            icon(holder, m_troubles[i].picture, 42);
        }
        TapArea::over(m_buffIconNode, [this] {
            if (!m_troubles.empty()) openDialog(BuffListView::create(m_troubles));
        });
    }

    // --- what restores stamina (0) or teaches (1)

    static std::vector<int> goodsOf(int kind) {
        constexpr int kResource = 3, kTypes[] = {13, 16};
        std::vector<int> ids;
        for (auto& [id, entry] : *LocalController::shared()->getGroupByKey("goods")) {
            const Dictionary& item = *CCCommonUtils::castDict(entry);
            if (item.getInt("type") == kResource && item.getInt("ui_use") > 0 && item.getInt("type2") == kTypes[kind])
                ids.push_back(item.getInt("id"));
        }
        std::ranges::sort(ids, {}, [](int id) { return toInt(CCCommonUtils::getPropById(std::to_string(id), "para")); });
        return ids;
    }

    void showGoods() {
        m_attriNode->setVisible(m_goods < 0);
        m_allGoodsNode->setVisible(m_goods >= 0);
        m_allGoodsNode->removeAllChildren();
        if (m_goods < 0) return;
        const std::vector<int> ids = goodsOf(m_goods);
        const Size size = m_allGoodsNode->getContentSize();
        for (size_t i = 0; i < ids.size(); ++i) {
            const int held = tools().getToolInfoById(ids[i]).getCNT();
            Node* holder = Node::create();
            holder->setPosition({size.width / float(ids.size()) * (float(i) + 0.5f), size.height / 2 + 18});
            holder->setName("goods" + std::to_string(ids[i]));
            m_allGoodsNode->addChild(holder);
            ItemCell::in(
                holder, Reward::item(ids[i], held), 80, {.named = true, .gray = held < 1, .tapped = [this, id = ids[i]] { useGoods(id); }});
        }
    }

    void useGoods(int id) {
        if (tools().getToolInfoById(id).getCNT() < 1) return void(openItemSources(id, 1));
        if (CommandBase* request = tools().useTool(id)) request->busy(m_allGoodsNode);
    }

    // --- where it leads to

    void showNumbers(int mode) {
        if (m_isOwn) openDialog(makeNumbersView(mode == kPowerParts));
    }

    void showDoors() { placeDoors(m_doorNode, m_isOwn ? ownDoors() : othersDoors()); }

    // The phone's own service for games.
    static void addPlatformDoors(std::vector<Door>& doors) {
        constexpr int kPlatform = 0;
        if (!data().googleNodeVisible || data().isChina()) return;
        const bool isSignedIn = CCDevice::isConnected_Platform(kPlatform);
        doors.push_back({isSignedIn ? "7801003" : "7801002", "icon_google-play.png", [isSignedIn] {
                             isSignedIn ? CCDevice::logout_Platform(kPlatform) : CCDevice::login_Platform(kPlatform);
                         }});
        if (!isSignedIn) return;
        doors.push_back({"137401", "Contribution_icon.png", [] { achievements().doOpenGooglePlayAchievement(); }});
        doors.push_back({"108100", "icon_google-play.png", [] { achievements().doOpenGooglePlay(); }});
    }

    std::vector<Door> ownDoors() const {
        std::vector<Door> doors = {
            {"192077", "icon_hero_skill.png", [] { openSkillTree(); }},
            {"lord_talents", "talent_5701.png", [] { openTalents(); }},
            {"77100070",
             "icon_factilitiesEffect_0.png",
             [] { data().newProfileSwitch ? void(openPanel(makePropertyView())) : toast("102192"); }},
        };
        if (achievements().openFlag == 1)
            doors.push_back({"137400",
                             "Contribution_icon.png",
                             [] {
                                 achievements().firstOpenPopup();
                                 openAchievements();
                             },
                             achievements().claimable()});
        if (!player().officer.empty())
            doors.push_back({"alliance_offices", "icon_216000.png", [] { openKingdomOffices(kOwnKingdomView); }});
        if (!player().unOfficer.empty()) doors.push_back({"171880", "icon_216000.png", [] { openKingdomOffices(kLaunchCentreView); }});
        doors.push_back({"108100", "u_rank_icon03.png", [] { openRankings(); }});
        doors.push_back(statisticsDoor());
        doors.push_back({"lord_settings", "hud_settings.png", [] { openSettings(); }});
        addPlatformDoors(doors);
        return doors;
    }

    std::vector<Door> othersDoors() const {
        std::vector<Door> doors;
        if (const std::string text = allianceButtonText(*m_player); !text.empty())
            doors.push_back({text == "102161" ? "102161" : "115178", "event_add.png", [player = m_player] { useAllianceButton(*player); }});
        if (const std::string text = friendButtonText(m_player->uid); !text.empty())
            doors.push_back({text == "132102"   ? "132102"
                             : text == "132101" ? "132101"
                                                : "132100",
                             "friend_pop_star.png",
                             [uid = m_player->uid] { useFriendButton(uid); }});
        doors.push_back(
            {"105308", "allianceFunMail.png", [player = m_player] { mails().openMailDialogViewFirst(player->name, player->uid); }});
        if (m_medals && m_medals->count())
            doors.push_back({"200539", "Contribution_icon.png", [medals = m_medals] {
                                 game().callJWApi("action=clickFriendMedal");
                                 openMedalWall(medals);
                             }});
        doors.push_back(statisticsDoor());
        return doors;
    }
    Door statisticsDoor() const {
        return {"105010", "attack_icon.png", [player = m_player] { openStatistics(player); }};
    }

    CCSafeObject<PlayerInfo> m_player;
    CCSafeObject<Array> m_medals;
    bool m_isOwn = false;
    int m_goods = -1;
    float m_equipmentAt = 0, m_doorHeight = 0;  // as the layout has them
    std::vector<Trouble> m_troubles;
    CCSafeObject<Node> m_head, m_vipNode, m_expProgress, m_expNode, m_stamineProNode, m_progress, m_attriNode, m_allGoodsNode,
        m_showPowerNode, m_showKillZombieNode, m_showKillEnemyNode, m_officalNode, m_officalIcon, m_buffIconNode, m_equipAllNode,
        m_doorNode, m_medalNode, m_sprVip, m_sprVipOff, m_changPicSpr;
    CCSafeObject<ControlButton> m_nameChange;
    CCSafeObject<CCLabelVQ> m_nameTxt, m_allicaneTxt, m_serverName, m_vipText, m_expLabel, m_stamineText, m_powerValueTxt,
        m_killEnemyValueTxt, m_killZombieValueTxt, m_officalName, m_txt1, m_txt2, m_txt3;
    CCSafeObject<Sprite> m_monthCardBrandIcon;
    Timer m_vipEnd{this};
    Observers m_observers{this};
};

// --- opening

// What "get.user.info" tells of a lord, as a record of his own.
static PlayerInfo* lordFrom(const Dictionary& reply) {
    auto* player = autoreleased(new PlayerInfo());
    player->updateInfo(reply);
    if (reply.has("crossFightSrcServerId")) player->crossFightSrcServerId = reply.getInt("crossFightSrcServerId");
    player->vipEndTime = data().changeTime(reply.getDouble("vipEndTime") / 1000);
    if (const Dictionary* group = reply.getDictionary("alliance"))
        if (const Dictionary* alliance = group->getDictionary("alliance")) {
            player->allianceId = alliance->getString("uid");
            player->allianceInfo->updateAllianceInfo(*alliance);
            player->allianceInfo->serverId = player->serverId;
        }
    readTroubles(*player, reply);
    return player;
}

PopupBaseView* openProfile() { return asPanel(GeneralsPopupViewNew::create()); }

void openProfile(const std::string& uid) {
    if (uid.empty()) return;
    if (uid == player().uid) return void(openProfile());
    if (!CCCommonUtils::getPropById(uid, "nick").empty()) return openVirtualProfile(uid);  // no lord, but a record of the tables
    (new GetUserInfoCommand(uid))
        ->then([](const Dictionary& reply) { openPanel(GeneralsPopupViewNew::create(lordFrom(reply), reply.getArray("medalList"))); })
        ->sendAndRelease();
}

std::function<void()> profileOf(const std::string& uid) {
    if (uid.empty() || uid == "0") return nullptr;
    return [uid] { openProfile(uid); };
}
