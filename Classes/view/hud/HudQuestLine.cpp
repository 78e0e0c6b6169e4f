#include "Ext/GUI/RollingText.h"
#include "Ext/GUI/fireBorder.h"
#include "Ext/GUI/screenOwner.h"
#include "controller/quests/QuestController.h"
#include "hudKit.h"
#include "records/hud/notices.h"
#include "records/quests/notices.h"
#include "scene/cropscene/cityCalls.h"
#include "view/quests/quests.h"
#include "view/tutorial/tutorial.h"

using namespace hud;

void HudQuestLine::bind(const Layout& layout) {
    BIND_PART(m_questIcon, m_telepIcon, m_bigKuang, m_questTipBG, m_questTipNum, m_canGet, m_questNameNode, m_questAnimNode, m_claimGlow,
              m_questGotoBg, m_questReceiveBg);
}

void HudQuestLine::start() {
    m_observers.onAny(notice::questsChanged, [this](Ref* claimed) { onQuestStateUpdate(claimed); });
    m_observers.on(notice::questCountChanged, [this] { onQuestStateUpdate(); });
    m_observers.on(notice::questRewardShown, [this] { m_canGet->setVisible(false); });
    onQuestStateUpdate();
    hideQuest();
}

// --- what it shows

void HudQuestLine::onQuestStateUpdate(Ref* claimed) {
    const CCSafeObject<QuestInfo> before = m_recommendQuest;
    const QuestInfo* quest = m_recommendQuest = quests().recommended();
    const bool chapters = quests().inChapter, complete = isComplete() || (chapters && quests().canClaimChapter());
    if (!quest || complete) quests().inQuestGuide = false;

    m_questNameNode->removeAllChildren();
    addLine(lineText(), {212, 230, 225}, complete ? 13 : 0);
    if (complete) addLine(lang("105036"), {0, 206, 0}, -13);
    showButtons(complete);
    m_questGotoBg->setVisible(!complete && (quest || chapters));
    if (quest) pointToQuest();

    const int count =
        CCCommonUtils::checkIsOpenByKey("new_mission_switch") ? quests().getNewCompleteQuestNum() : quests().getCompleteQuestNum();
    m_questTipBG->setVisible(count != 0);
    m_questTipNum->setString(count ? CC_ITOA(count) : "");
    if ((complete || count) && data().gameUiVisible) m_hud.showGameUIButton();

    if (before && quest != before && !chapters) {
        m_questAnimNode->removeAllChildren();
        ParticleController::burst(m_questAnimNode, "Capacity_", 4);
    } else if (const auto* taken = dynamic_cast<QuestInfo*>(claimed)) m_hud.flyReward(taken->id);
}

bool HudQuestLine::isComplete() const { return m_recommendQuest && m_recommendQuest->state == QuestInfo::kComplete; }

std::string HudQuestLine::lineText() const {
    if (quests().inChapter) {
        const Dictionary* record = quests().chapterRecord(quests().chapterId);
        if (record && !quests().hasNextChapter) return lang("83000003", record->getString("base_lv"));
        if (record) return lang(record->getString("name")) + " (" + quests().chapterProgress + ")";
    }
    if (!m_recommendQuest) return quests().inChapter ? "" : lang("171520");
    const QuestInfo& quest = *m_recommendQuest;
    if (quest.showtype != 4) return quest.getName();
    return lang(quest.nameKey, quest.para2) + (m_hud.isGathering() && !isComplete() ? " " + lang("77775138") : "");
}

void HudQuestLine::addLine(const std::string& text, Color3B color, float y) {
    Array* texts = Array::create();
    texts->addObject(String::create(text));
    Node* line = RollingText::create(texts, 250, color, -1, true);
    line->setPositionY(y);
    m_questNameNode->addChild(line);
}

void HudQuestLine::showButtons(bool complete) {
    m_canGet->setVisible(complete);
    m_questReceiveBg->setVisible(complete);
    if (!complete) m_claimGlow->removeAllChildren();
    else if (!m_claimGlow->getChildrenCount()) ParticleController::burst(m_claimGlow, "quest_receive", 2, {}, 0, false);
}

// The city's hand shows once for each quest and state; for some quests always, and over windows too.
void HudQuestLine::pointToQuest() {
    const QuestInfo& quest = *m_recommendQuest;
    if (const std::string key = quest.id + (isComplete() ? "1" : "0"); !settings().getBoolForKey(key)) {
        if (sceneId() == kCityScene) setCityQuestArrowCountdown(-1000);
        settings().setBoolForKey(key, true);
        postNotification(notice::questFingerWanted);
    }
    const std::string always = CCCommonUtils::getDictionaryData("new_player_guide_settings", "mission_gesture_guide", 6)->getString("k1");
    if (std::ranges::count(CCCommonUtils::splitString(always, ";"), quest.id))
        postNotification(notice::questFingerWanted, Integer::create(10000));
    m_hud.resetTalkPrompt();
}

bool HudQuestLine::isQuestNeedGuide() const {
    constexpr std::string_view guided[] = {
        "2200102", "2200301", "2200602", "2201102", "2203101", "2300102", "2300103", "2300104", "2403001"};
    return m_recommendQuest && std::ranges::count(guided, m_recommendQuest->id);
}

void HudQuestLine::onQuestGuide(bool show) { fireBorder(m_questGotoBg, show && mainLevel() <= 3); }

void HudQuestLine::hideQuestRect() {
    m_hud.resetTalkPrompt();
    onQuestGuide(false);
}

// --- taps

void HudQuestLine::showQuest() {
    confirmSound();
    openQuests();
}

void HudQuestLine::pressQuestButtons(bool down) {
    for (Node* button : {m_questGotoBg, m_questReceiveBg}) {
        button->stopAllActions();
        button->setScale(down ? 1.1f : 1);
    }
}

void HudQuestLine::onQuestBtnClick() {
    for (Node* button : {m_questGotoBg, m_questReceiveBg})
        button->runAction(Sequence::create(ScaleTo::create(0.1f, 0.8f), ScaleTo::create(0.05f, 1)));
    if (!isComplete()) {
        onClickTarget();
        return reportScreen("Quest");
    }
    const std::string id = m_recommendQuest->id;
    if (quests().gettingReward) return;
    // The reward flies when the reply has come.
    quests().getReward(id, false);
    for (const char* done : {"AC_reward", "UI_claim"}) tellGuide(done);
    quests().inQuestGuide = false;
    if (id == "2100101" && isInTutorial()) closeAllWindows();
    reportScreen("QuestGetrwrds");
}

void HudQuestLine::onClickTarget() {
    const bool chapters = quests().inChapter;
    popups().cityBuildIndex = -1;
    updateCityQuestArrow();
    if (m_recommendQuest) {
        const std::string id = m_recommendQuest->id;
        tellGuide("UI_target");
        if (id == "2200901" && startFortGuide("8160310")) return;
        quests().inQuestGuide = isQuestNeedGuide();
        hideQuestRect();
        if (id == "2100801") setGuideStep("50000800");
        if (!chapters) goToQuestTarget(m_recommendQuest);
    } else if (chapters) {
        tellGuide("UI_target");
        lockCamera(false);
    }
    if (chapters) openChapter();
}

// --- the telephone brings the icon

void HudQuestLine::hideQuest() {
    if (settings().getStringForKey("hideQuestGuide") == "hideQuest") m_questIcon->setVisible(false);
}

void HudQuestLine::telephoneShowAni() {
    auto fly = [] {
        UIComponent* hud = UIComponent::getInstance();
        if (hud)
            HudEffects::flyToHud("icon_moblephone.png", hud->m_telepIcon, [](UIComponent* landed) {
                settings().setStringForKey("hideQuestGuide", "");
                if (landed) landed->showQuestAni();
                else tellGuide("quest_ani");  // the tutorial waits for it
            });
    };
    if (!quests().inChapter && data().taskPhone) playPhoneCall(fly);
    else fly();
}

void HudQuestLine::showQuestAni() {
    m_questIcon->setVisible(true);
    if (data().shortenEnforceGuide) return showQuestAniEnd();
    for (Node* part : {m_canGet.get(), m_questTipBG.get(), static_cast<Node*>(m_questTipNum), m_bigKuang.get()}) {
        part->setOpacity(0);
        part->setScaleX(0);
        part->runAction(Spawn::create(ScaleTo::create(0.5f, 1), FadeIn::create(0.5f)));
    }
    m_node->runAction(callAfter(0.5f, [this] { showQuestAniEnd(); }));
}

void HudQuestLine::showQuestAniEnd() {
    settings().setBoolForKey(player().uid + "finishedGuide", true);
    tellGuide("quest_ani");
}
