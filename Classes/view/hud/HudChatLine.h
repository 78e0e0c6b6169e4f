#pragma once
// The latest message of one channel: 0 country, 2 alliance. News of the other one change nothing.
#include "HudPart.h"

struct HudMessage;

class HudChatLine : private HudPart {
public:
    using HudPart::HudPart;

    void refreshChatInfo(int channel);  // from the chat of the Java part
    void updateChatInfo(int channel);   // from the game's own lists
    void changeChatChannel(int channel);
    void showCountryIcon(bool country);
    void onChatBtnClick();
    void onChatTouch(Touch* touch);  // a swipe changes the channel

    void setChatGuide();
    void checkChat();  // each second: the guide, and the spinner while it connects
    void stopChatGuide();

protected:
    void bind(const Layout& layout);
    void start();

private:
    struct Feed;
    void redraw(const Feed& feed, int channel);
    void showMessage(const HudMessage* message);
    void showChannel(int channel);
    void showLatest();
    void clippingMsg(const std::string& text);

    CCSafeObject<Node> m_chatBG, m_PicNode, m_chaticon, m_countryIcon, m_allianceIcon, m_chatworld, m_chatunion, m_chatGuide,
        m_connectingNode;
    CCSafeObject<Label> m_messageText, m_playername, m_chatName;
    int m_channel = 0;
};
