#include "ChatGuide.h"
#include "Ext/LocalController.h"
#include "engine/base/convert.h"
#include "hudKit.h"

using namespace hud;
constexpr const char *kDayTimes = "chat_guide_day_times", *kHandTimes = "chat_guide_hand_times";

static const Dictionary* guideRules() {
    return LocalController::shared()->getGroupByKey("new_player_guide_settings")->getDictionary("chat_twinkle_guide");
}
static int guideRule(const char* key, int usual) {
    const int value = guideRules() ? guideRules()->getInt(key) : 0;
    return value > 0 ? value : usual;
}

// "2024-03-01:2": the day, and its runs.
static std::pair<std::string, int> runsOfDay() {
    const std::string kept = settings().getStringForKey(kDayTimes);
    const auto parts = splitText(kept, ":");
    return parts.size() < 2 ? std::pair{std::string(), 0} : std::pair{std::string(parts[0]), toInt(parts[1])};
}

void ChatGuide::start(Node* at) {
    const double now = data().getExactTimeStamp();
    if (m_runs || !guideRules() || (m_stoppedAt > 0 && now < m_stoppedAt + guideRule("k2", 2))) return;
    const std::string today = CCCommonUtils::timeStampToYMD(long(now));
    if (runsOfDay().first != today) settings().setStringForKey(kDayTimes, today + ":0");
    if (runsOfDay().second >= guideRule("k3", 3)) return;
    m_runs = true;
    m_blinks = 0;

    const int hands = settings().getIntegerForKey(kHandTimes);
    if (hands >= guideRule("k4", 0)) return;
    settings().setIntegerForKey(kHandTimes, hands + 1);
    m_hand = Node::create();
    m_hand->setName("chat guide hand");
    CCBLoadFile("QJMoveHand", m_hand);
    m_hand->setPosition(at->getPosition());
    // The place itself is hidden while nobody has spoken.
    at->getParent()->addChild(m_hand);
}

void ChatGuide::countBlink() {
    if (m_hand && ++m_handBlinks > guideRule("k5", 0)) {
        m_handBlinks = 0;
        std::exchange(m_hand, nullptr)->removeFromParent();
    }
    if (++m_blinks <= guideRule("k1", 3)) return;
    stop();
    m_stoppedAt = data().getExactTimeStamp();
}

void ChatGuide::stop() {
    if (std::exchange(m_runs, false)) {
        const auto [day, runs] = runsOfDay();
        settings().setStringForKey(kDayTimes, fmt::format("{}:{}", day, runs + 1));
    }
    m_blinks = m_handBlinks = 0;
    if (const CCSafeObject<Node> hand = std::exchange(m_hand, nullptr)) hand->removeFromParent();
}
