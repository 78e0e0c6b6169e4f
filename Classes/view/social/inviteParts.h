#pragma once
// What the windows of invitations share.
#include "records/social/OutsideFriends.h"
#include "view/kit/kit.h"

std::string inCapitals(std::string text);  // ASCII letters alone; others count as they are written

std::string inLines(const std::string& link);  // a link has no blanks to break at

class RequestFriendCell : public LayoutCell<RequestFriendCell> {
public:
    static constexpr float kHeight = 140;
    bool init() override;
    void setData(const FriendRequest& request);
    void onAcceptClick();

private:
    BIND_ALL(m_head, m_nameTxt, m_timeTxt, onAcceptClick);
    std::string m_fromId;
    CCSafeObject<Node> m_head;
    CCSafeObject<CCLabelVQTTF> m_nameTxt, m_timeTxt;
};
