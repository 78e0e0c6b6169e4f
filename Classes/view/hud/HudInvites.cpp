#include "Ext/GUI/HFHeadImgNode.h"
#include "commands/alliance/AllianceCommands.h"
#include "commands/world/PlaceCommands.h"
#include "controller/alliance/AllianceManager.h"
#include "controller/chat/ChatController.h"
#include "controller/items/ToolController.h"
#include "controller/platform/loadingRecords.h"
#include "controller/world/WorldController.h"
#include "controller/world/WorldMap.h"
#include "hudKit.h"
#include "records/alliance/AllianceInfo.h"
#include "records/alliance/notices.h"
#include "records/mail/MailInfo.h"
#include "records/mail/MailState.h"
#include "records/mail/notices.h"
#include "view/alliance/alliance.h"
#include "view/tutorial/tutorial.h"

using namespace hud;

constexpr int kInvitation = 17, kAccepted = 1;  // type of a mail, and its "deal"
constexpr int kUnknown = -1, kAsked = -2;       // the leader's tile
constexpr const char *kLastTime = "last_alliance_invite_time", *kCount = "last_alliance_invite_count";
constexpr Vec2 kAway{-130, 5}, kOut{-250, 5};

static int& stage() { return player().sanBuQuStage; }

static int rule(const char* key, int absent) {
    return CCCommonUtils::getDictionaryData("new_player_guide_settings", "alliance_invite_setting", 6)->getInt(key, absent);
}

static MailInfo* openInvitation(const std::string& uid) {
    auto found = mailState().mailMap.find(uid);
    return found != mailState().mailMap.end() && found->second->type == kInvitation && found->second->deal != kAccepted
               ? found->second.get()
               : nullptr;
}

static std::string customUrl(const std::string& uid, int version) {
    return CCCommonUtils::isUseCustomPic(version) ? CCCommonUtils::getCustomPicUrl(uid, version) : "";
}

void HudInvites::bind(const Layout& layout) {
    BIND_PART(m_moveNode, m_kuangnode, m_invite, m_title, m_tomic, onJoinAllianceBtnClick);
    m_flags[0] = memberOf<Node>(layout, "m_alliance");
    m_flags[1] = memberOf<Node>(layout, "m_alliance1");
}

void HudInvites::start() {
    m_kuangnode->setVisible(false);
    if (player().isInAlliance() && player().allianceInfo->rank == 5) stage() = -1;
    else if (player().isInAlliance() && stage() == 1) saveSanBuQuStage(1);
    m_observers.on({notice::mailsChanged, notice::savedMailsChanged, notice::mailsDeleted, notice::invitationsChanged},
                   [this] { updateAllianceInvites(); });
    updateAllianceInvites();
    m_observers.on(notice::allianceGuideBegins, [this] { saveSanBuQuStage(1); });
    m_observers.on(notice::allianceJoined, [this] {
        resetBanner();
        m_hud.changeChatChannel(2);
    });
    m_observers.on(notice::allianceLeft, [this] {
        onLeaveAllianceForSanBuQu();
        m_hud.changeChatChannel(0);
    });
}

// --- the stages

void HudInvites::saveSanBuQuStage(int done) {
    constexpr const char* reports[] = {"15070903", "15070904", "15070905"};
    if (done >= 1 && done <= 3) {
        CCCommonUtils::recordStep(reports[done - 1]);
        stage() = done < 3 ? done + 1 : -1;
    } else if (done == -1) resetBanner();
    settings().setDoubleForKey(kLastTime, 0);
    settings().setIntegerForKey(kCount, 0);
    settings().flush();
}

void HudInvites::guideChangeNameBegin() { stage() = 2; }

void HudInvites::guideChangeNameEnd() {
    constexpr int kRenamed = 5;
    renameStage() = kRenamed;
    if (!player().isInAlliance()) return;
    closeAllWindows();
    sayHello();
}

void HudInvites::sayHello() {
    constexpr const char* greetings[] = {"77000053", "77000054", "77000055"};
    chats().sendCountryChat(std::string(greetings[data().random.nextInt(0, 3)]) + "_sanbuqujp20150921", chatChannel::alliance);
    m_hud.changeChatChannel(2);
    m_hud.onChatBtnClick();
}

void HudInvites::updateAllianceInvites() {
    constexpr size_t kNewest = 5;
    if (player().isInAlliance()) return;
    m_candidates.clear();
    for (auto& [uid, mail] : mailState().mailMap)
        if (openInvitation(uid)) m_candidates.push_back(uid);
    if (m_candidates.size() > kNewest) m_candidates.erase(m_candidates.begin(), m_candidates.end() - kNewest);
}

void HudInvites::askForLeaderPoint() {
    int& point = player().allianceInfo->leaderWorldPoint;
    if (!hasNeverMoved() || !player().isInAlliance() || point != kUnknown || data().getWorldTime() - session().leaderAskedAt < 60) return;
    point = kAsked;
    session().leaderAskedAt = data().getWorldTime();
    (new GetLeaderPointCommand)->sendAndRelease();
}

// --- the banner

bool HudInvites::checkAllInviteCondition() {
    const double elapsed = std::trunc(data().getWorldTime() - settings().getDoubleForKey(kLastTime));
    if (elapsed >= 86400) settings().setIntegerForKey(kCount, 0);
    return elapsed >= rule("k3", 360) && settings().getIntegerForKey(kCount) < rule("k1", 3);
}

void HudInvites::checkBanner() {
    if (sceneId() != kCityScene || stage() <= 0 || m_out || isWindowOpen() || !checkAllInviteCondition()) return;
    if (stage() == 1) return offerInvitation();
    const AllianceInfo& alliance = *player().allianceInfo;
    if (!player().isInAlliance() || (stage() == 3 && (alliance.leaderWorldPoint < 0 || !hasNeverMoved()))) return;
    auto fromLeader = [&](const char* title, const char* text, float delay) {
        showBanner(
            alliance.leaderPic, customUrl(alliance.leaderUid, alliance.leaderPicVer), lang(title), lang(text, alliance.leaderName), delay);
    };
    if (stage() == 3) return fromLeader("77000065", "77000066", 2);
    if (!offersRenaming() || tools().getToolInfoById(itemIds::kNameCard).getCNT() < 1) return fromLeader("77000051", "77000052", 5);
    renameStage() = 1;
    fromLeader("170334", "170335", 5);
}

void HudInvites::offerInvitation() {
    if (player().isInAlliance() || m_candidates.empty() || ++m_ticks < 25) return;
    m_ticks = 0;
    m_offered = m_candidates.back();
    m_candidates.pop_back();
    if (const MailInfo* mail = openInvitation(m_offered))
        showBanner(mail->pic,
                   customUrl(mail->fromUid, mail->picVer),
                   lang("77000027", player().name),
                   lang("77000028", mail->alliance, mail->curMember),
                   0);
}

void HudInvites::showBanner(const std::string& pic, const std::string& customUrl, const std::string& title, const std::string& text,
                            float delay) {
    m_out = true;
    settings().setDoubleForKey(kLastTime, data().getWorldTime());
    settings().setIntegerForKey(kCount, settings().getIntegerForKey(kCount) + 1);
    m_title->setString(title);
    m_tomic->setString(text);
    m_invite->removeAllChildren();
    m_invite->stopAllActions();
    m_invite->setOpacity(0);
    m_invite->addChild(CCLoadSprite::createSpriteWithDefault(pic + ".png", "g044.png"));
    if (!customUrl.empty()) HFHeadImgNode::create()->initHeadImgUrl2(m_invite, customUrl, 1, 80);

    auto slide = [this](bool in) {
        return Spawn::create(MoveTo::create(0.5f, in ? kOut : kAway), CallAction::create([this, in] { playInvitesFade(in); }));
    };
    m_moveNode->runAction(Sequence::create(DelayTime::create(delay), slide(true), DelayTime::create(float(rule("k2", 5))), slide(false)));
}

// The sender's picture takes the flag's place.
void HudInvites::playInvitesFade(bool in) {
    m_out = in;
    for (Node* node : {m_flags[0], m_flags[1], m_invite}) {
        node->stopAllActions();
        node->runAction(FadeTo::create(1, (node == m_invite) == in ? 255 : 0));
    }
    m_kuangnode->stopAllActions();
    m_kuangnode->runAction(in ? Sequence::create(Show::create(), ScaleTo::create(0.2f, 1))
                              : Sequence::create(ScaleTo::create(0.2f, 0), Hide::create()));
}

void HudInvites::resetBanner() {
    m_moveNode->stopAllActions();
    m_moveNode->setPosition(kAway);
    m_invite->removeAllChildren();
    playInvitesFade(false);
}

void HudInvites::onJoinAllianceBtnClick() {
    if (!m_out) return;  // a second tap while it shrinks
    resetBanner();
    if (stage() == 1) return acceptInvitation();
    if (!player().isInAlliance()) return;
    if (stage() == 2) {
        if (offersRenaming() && renameStage() == 1) {
            renameStage() = 2;
            m_hud.onFaceClick();
        } else sayHello();
        saveSanBuQuStage(2);
    } else if (stage() == 3) {
        if (tools().getToolInfoById(itemIds::kAllianceRelocation).getCNT() > 0) (new QJAlPointFindCommand(0))->sendAndRelease();
        else findLeader([](int tile) { showOnWorldMap(placeAt(tile), true); });
        saveSanBuQuStage(3);
    }
}

void HudInvites::acceptInvitation() {
    if (!openInvitation(m_offered)) return;
    if (player().isInAlliance()) return hint(lang("E100081"));
    (new AllianceAcceptInviteCommand(m_offered))
        ->then([](const Dictionary&) {
            if (!UIComponent::getInstance()) return;
            closeAllWindows();
            openAlliance();
        })
        ->sendAndRelease();
    reportScreen("Allianceinvitation");
}
