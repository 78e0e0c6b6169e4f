/*
 * Shows the latest message of one chat channel as a single line on the HUD and turns taps and
 * swipes on it into opening the chat or changing the channel. A new message or a change of channel
 * leads to showLatest, which picks the message, and on to showLine, which lays it out and has the
 * text cut to width. m_channel is the shared state that decides which messages count and whether
 * the guide to the alliance's channel may start. checkChat drives the waiting sign and the guide's
 * blinking, one blink per call.
 */
#include "ChatGuide.h"
#include "Ext/GUI/WaitInterface.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/GUI/touchTests.h"
#include "controller/chat/ChatController.h"
#include "controller/chat/ChatServiceNative.h"
#include "hudKit.h"
#include "records/chat/notices.h"
#include "view/chat/chat.h"
#include "view/kit/PlayerHead.h"

using namespace hud;

constexpr int kCountry = chatChannel::country, kAlliance = chatChannel::alliance;

void HudChatLine::bind(const Layout& layout) {
    BIND_PART(m_chatBG, m_PicNode, m_chaticon, m_messageText, m_playername, m_chatName, m_countryIcon, m_allianceIcon, m_connectingNode,
              m_chatworld, m_chatunion, m_chatGuide);
}

void HudChatLine::start() {
    m_observers.on(notice::chatLatest, [this](Integer* channel) {
        // Messages of the other channel are ignored here; changing to it fetches its latest one
        // anyway.
        if (channel->getValue() == m_channel && !isChatShowing()) showLatest();
    });
    m_observers.on(notice::chatChannel, [this](Integer* channel) { changeChatChannel(channel->getValue()); });  // as the module says
    m_observers.on(notice::openChannel, [](Integer* channel) { openChat(channel->getValue()); });  // there stands what was just sent
    m_observers.on(notice::allianceSpoke, [this] { m_channel == kCountry ? chatGuide().start(m_PicNode) : stopChatGuide(); });
    changeChatChannel(player().isInAlliance() ? kAlliance : kCountry);
}

// --- channels

void HudChatLine::showChannel(int channel) {
    m_channel = channel;
    for (Node* node : {m_countryIcon, m_chatworld}) node->setVisible(channel == kCountry);
    for (Node* node : {m_allianceIcon, m_chatunion}) node->setVisible(channel == kAlliance);
    if (channel == kAlliance) stopChatGuide();
}

void HudChatLine::changeChatChannel(int channel) {
    // While the chat is showing, or for an unknown channel, the line keeps its channel.
    if (isChatShowing() || (channel != kCountry && channel != kAlliance)) return;
    showChannel(channel);
    showLatest();
}

void HudChatLine::onChatBtnClick() {
    confirmSound();
    openChat(m_channel);
}

void HudChatLine::onChatTouch(Touch* touch) {
    if (!isTouchInside(m_chatBG, touch)) return;
    const float swipe = touch->getLocation().x - touch->getStartLocation().x;
    // Up to 20 either way still counts as a tap. A touch from x 300 to 270 gives -30 and selects
    // the alliance, while one to the right selects the country.
    if (std::abs(swipe) <= 20) return onChatBtnClick();
    changeChatChannel(swipe > 0 ? kCountry : kAlliance);
    if (m_channel == kAlliance && !player().isInAlliance()) openChat(m_channel);  // it offers one
}

// --- the line

void HudChatLine::showLatest() {
    // Without an alliance its channel has no line to show, even if an old message is still stored.
    const bool isReader = m_channel == kCountry || player().isInAlliance();
    const ChatInfo* line = isReader ? chats().channel(m_channel).latest.get() : nullptr;
    showLine(line && (!line->senderName.empty() || !line->msg.empty()) ? line : nullptr);
}

void HudChatLine::showLine(const ChatInfo* line) {
    for (Node* node : std::initializer_list<Node*>{m_playername, m_chatName, m_PicNode}) node->setVisible(line);
    m_chaticon->setVisible(!line);
    if (!line) return m_messageText->setString(lang("105310"));

    const bool vip = line->vip > 0;
    m_chatName->setString(vip ? lang("103001", line->vip) : "");
    // The name follows the VIP text, so that text must be set before its width is measured.
    // Without VIP the name starts where that text would.
    m_playername->setPositionX(m_chatName->getPositionX() + (vip ? m_chatName->boundingBox().size.width + 10 : 0));
    m_playername->setColor({120, 149, 167});
    m_playername->setString(line->nameWithTag());
    // Only the first line of a message is used; without a line break find gives npos and substr
    // takes it all.
    clippingMsg(ChatServiceNative::isStickMsg(line->msg) ? "[" + lang("105109") + "]" : line->msg.substr(0, line->msg.find('\n')));
    PlayerHead::in(m_PicNode, {line->senderUid, line->senderName, line->asn, line->senderPic, line->senderPicVer}, 50, {.framed = false});
}

void HudChatLine::clippingMsg(const std::string& text) {
    constexpr int kWidth = 550, kMostLetters = 200;  // more never fit, however thin
    auto fits = [this](const std::string& line) {
        m_messageText->setString(line);
        return m_messageText->boundingBox().size.width <= kWidth;
    };
    auto start = [&](int letters) { return CCCommonUtils::subStrByUtf8(text, 0, letters); };
    // The sizes are equal only if nothing was cut off. fits has already put the text on the label,
    // so there is nothing left to set.
    if (const std::string all = start(kMostLetters); all.size() >= text.size() && fits(all)) return;
    // Halves the range between a length that fits and one that is too long: 100 letters first,
    // then 150 or 50, until the two are neighbours.
    int fitting = 0, tooMany = kMostLetters;
    while (tooMany - fitting > 1) {
        const int letters = (fitting + tooMany) / 2;
        (fits(start(letters) + "...") ? fitting : tooMany) = letters;
    }
    // Set once more, because the last length tried may have been one that did not fit.
    m_messageText->setString(start(fitting) + "...");
}

// --- the guide to the alliance's channel

void HudChatLine::stopChatGuide() {
    m_chatGuide->stopAllActions();
    m_chatGuide->setVisible(false);
    chatGuide().stop();
}

void HudChatLine::checkChat() {
    const Size room = m_connectingNode->getContentSize();
    using Module = ChatServiceNative;
    const bool waits = Module::useWebSocketServer && Module::isRecieveFromWebSocket && !Module::isWbSocketConnecting;  // "connected"
    // A waiting sign that is already there is left alone, so repeated calls do not stack them.
    if (!waits) m_connectingNode->removeAllChildren();
    else if (!m_connectingNode->getChildrenCount()) WaitInterface::show(m_connectingNode, Vec2(room) / 2, room, 64, 0);

    if (!chatGuide().isRunning()) return;
    // showChannel hides this label while the country's channel is chosen, so the guide shows it
    // for as long as it runs.
    m_chatunion->setVisible(true);
    m_chatGuide->stopAllActions();
    // Starts the fade from nothing, even if the previous blink was stopped halfway.
    m_chatGuide->setOpacity(0);
    m_chatGuide->runAction(Sequence::create(Show::create(), FadeIn::create(0.5f), FadeOut::create(0.5f)));
    chatGuide().countBlink();
    // countBlink may have ended the guide, so it is asked again; the last blink still plays out.
    if (!chatGuide().isRunning()) m_chatunion->setVisible(false);
}
