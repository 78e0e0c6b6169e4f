#pragma once
// The latest line of one channel, country or alliance (see chatChannel). News of the other one change nothing.
#include "HudPart.h"

class ChatInfo;

class HudChatLine : private HudPart {
public:
    using HudPart::HudPart;

    void changeChatChannel(int channel);
    void onChatBtnClick();
    void onChatTouch(Touch* touch);  // a swipe changes the channel
    void checkChat();                // each second: the guide, and the spinner while the module has lost its server

protected:
    void bind(const Layout& layout);
    void start();

private:
    void showChannel(int channel);
    void showLatest();
    void showLine(const ChatInfo* line);
    void clippingMsg(const std::string& text);
    void stopChatGuide();

    CCSafeObject<Node> m_chatBG, m_PicNode, m_chaticon, m_countryIcon, m_allianceIcon, m_chatworld, m_chatunion, m_chatGuide,
        m_connectingNode;
    CCSafeObject<Label> m_messageText, m_playername, m_chatName;
    int m_channel = 0;
};
