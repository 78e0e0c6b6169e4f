#include "Ext/GUI/WaitInterface.h"
#include "Ext/GUI/HFHeadImgNode.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/GUI/uiHooks.h"
#include "hudKit.h"

using namespace hud;

constexpr int kCountry = 0, kAlliance = 2;

struct HudChatLine::Feed {
    std::function<std::optional<HudMessage>(int)> HudHooks::* latest;
    bool tagsMembers;  // the alliance's tag also in its own channel
    bool knowsPins;
};

void HudChatLine::bind(const Layout& layout) {
    using P = HudChatLine;
    // clang-format off
    static constexpr Binding<W> table[] = {
        {"m_chatBG", &P::m_chatBG},           {"m_PicNode", &P::m_PicNode},           {"m_chaticon", &P::m_chaticon},
        {"m_messageText", &P::m_messageText}, {"m_playername", &P::m_playername},     {"m_chatName", &P::m_chatName},
        {"m_countryIcon", &P::m_countryIcon}, {"m_allianceIcon", &P::m_allianceIcon}, {"m_connectingNode", &P::m_connectingNode},
        {"m_chatworld", &P::m_chatworld},     {"m_chatunion", &P::m_chatunion},       {"m_chatGuide", &P::m_chatGuide},
    };
    // clang-format on
    layout.bind(m_hud, table);
}

void HudChatLine::start() {
    showChannel(player().isInAlliance() ? kAlliance : kCountry);
    showMessage(nullptr);
    showLatest();
}

// --- channels

void HudChatLine::showChannel(int channel) {
    m_channel = channel;
    for (Node* node : {m_countryIcon, m_chatworld}) node->setVisible(channel == kCountry);
    for (Node* node : {m_allianceIcon, m_chatunion}) node->setVisible(channel == kAlliance);
    if (channel == kAlliance) stopChatGuide();
}

void HudChatLine::showLatest() { hudHooks().usesChatModule() ? refreshChatInfo(m_channel) : updateChatInfo(m_channel); }

void HudChatLine::changeChatChannel(int channel) {
    if (channel != kCountry && channel != kAlliance) return;
    showChannel(channel);
    showLatest();
}

void HudChatLine::showCountryIcon(bool country) {
    if (!isChatShowing()) showChannel(country ? kCountry : kAlliance);
}

void HudChatLine::onChatBtnClick() {
    confirmSound();
    hudHooks().selectChannel(m_channel);
    call(uiHooks().openChat);
}

void HudChatLine::onChatTouch(Touch* touch) {
    if (!isTouchInside(m_chatBG, touch)) return;
    const float swipe = touch->getLocation().x - touch->getStartLocation().x;
    if (std::abs(swipe) <= 20) return onChatBtnClick();
    changeChatChannel(swipe > 0 ? kCountry : kAlliance);
    hudHooks().selectChannel(m_channel);
    if (m_channel == kAlliance && !player().isInAlliance()) call(uiHooks().openChat);  // it offers one
}

// --- the line

void HudChatLine::refreshChatInfo(int channel) {
    if (hudHooks().usesChatModule()) redraw({&H::lastModuleMessage, false, true}, channel);
}

void HudChatLine::updateChatInfo(int channel) {
    if (!isChatShowing()) redraw({&H::lastChatMessage, true, false}, channel);
}

void HudChatLine::redraw(const Feed& feed, int channel) {
    if (channel != m_channel) return;
    std::optional<HudMessage> message = (hudHooks().*feed.latest)(channel);
    if (!message || (channel == kAlliance && !player().isInAlliance()) || (message->name.empty() && message->text.empty()))
        return showMessage(nullptr);
    if (!message->tag.empty() && (channel == kCountry || feed.tagsMembers)) message->name = "(" + message->tag + ") " + message->name;
    if (message->pinned && feed.knowsPins) message->text = "[" + lang("105109") + "]";
    showMessage(&*message);
}

void HudChatLine::showMessage(const HudMessage* message) {
    for (Node* node : std::initializer_list<Node*>{m_playername, m_chatName, m_PicNode}) node->setVisible(message);
    m_chaticon->setVisible(!message);
    if (!message) return m_messageText->setString(lang("105310"));

    const bool vip = message->vip > 0;
    m_chatName->setString(vip ? lang("103001", message->vip) : "");
    m_playername->setPositionX(m_chatName->getPositionX() + (vip ? m_chatName->boundingBox().size.width + 10 : 0));
    m_playername->setColor({120, 149, 167});
    m_playername->setString(message->name);
    clippingMsg(message->text.substr(0, message->text.find('\n')));

    m_PicNode->removeAllChildren();
    m_PicNode->addChild(CCCommonUtils::setSpriteMaxSize(CCLoadSprite::createSpriteWithDefault(message->pic + ".png", "g044.png"), 50));
    if (CCCommonUtils::isUseCustomPic(message->picVer))
        HFHeadImgNode::create()->initHeadImgUrl2(m_PicNode, CCCommonUtils::getCustomPicUrl(message->uid, message->picVer), 1, 50);
}

void HudChatLine::clippingMsg(const std::string& text) {
    constexpr int kWidth = 550, kMostLetters = 200;  // more never fit, however thin
    auto fits = [this](const std::string& line) {
        m_messageText->setString(line);
        return m_messageText->boundingBox().size.width <= kWidth;
    };
    auto start = [&](int letters) { return CCCommonUtils::subStrByUtf8(text, 0, letters); };
    if (const std::string all = start(kMostLetters); all.size() >= text.size() && fits(all)) return;
    int fitting = 0, tooMany = kMostLetters;
    while (tooMany - fitting > 1) {
        const int letters = (fitting + tooMany) / 2;
        (fits(start(letters) + "...") ? fitting : tooMany) = letters;
    }
    m_messageText->setString(start(fitting) + "...");
}

// --- the guide to the alliance's channel

void HudChatLine::setChatGuide() { m_channel == kCountry ? hudHooks().showChatGuide(m_PicNode) : stopChatGuide(); }

void HudChatLine::stopChatGuide() {
    m_chatGuide->stopAllActions();
    m_chatGuide->setVisible(false);
    hudHooks().stopChatGuide();
}

void HudChatLine::checkChat() {
    const Size room = m_connectingNode->getContentSize();
    if (!hudHooks().isChatConnecting()) m_connectingNode->removeAllChildren();
    else if (!m_connectingNode->getChildrenCount()) WaitInterface::show(m_connectingNode, Vec2(room) / 2, room, 64, 0);

    if (!hudHooks().wantsChatGuide()) return;
    m_chatunion->setVisible(true);
    m_chatGuide->stopAllActions();
    m_chatGuide->setOpacity(0);
    m_chatGuide->runAction(Sequence::create(Show::create(), FadeIn::create(0.5f), FadeOut::create(0.5f)));
    hudHooks().countChatGuide();
}
