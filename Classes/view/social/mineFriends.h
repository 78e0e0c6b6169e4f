#pragma once
// The row of friends who play, in both windows of the mine. Its empty places invite others.
#include "records/fillRecord.h"
#include "records/social/OutsideFriends.h"
#include "view/kit/kit.h"

struct FBFriendInfo {
    std::string id, name, picture;
    std::string gUid;  // his uid in the game, once the server has told it
    int server = 0;
    int help = 0;  // 1: he has called, and can be helped now
    bool isPlaceholder = false;
};

class FBFriendCell : public LayoutCell<FBFriendCell> {
public:
    bool init() override;
    void setData(const FBFriendInfo& info, const std::function<void()>& tapped);

private:
    BIND_ALL(m_icon, m_clickNode, m_nameTxt, m_txt1, m_txt2, m_defIcon, m_helpNode, m_helpTxt);
    CCSafeObject<Node> m_icon, m_defIcon, m_helpNode;
    CCSafeObject<Scale9Sprite> m_clickNode;
    CCSafeObject<CCLabelVQTTF> m_nameTxt;
    CCSafeObject<CCLabelVQ> m_txt1, m_txt2, m_helpTxt;
};

class MineFriends {
public:
    explicit MineFriends(Node* window) : m_window(window) {}
    void make(Node* area, std::function<void()> invite);
    void ask();                                                           // the network who plays, then the server who of them needs help
    const std::vector<FBFriendInfo>& known() const { return m_friends; }  // without the empty places
    bool isAnswered() const { return m_answered; }                        // by the server
    std::function<void()> onAnswered;

private:
    void read(Ref* posted);
    void readHelp(const Dictionary& params);
    void show();
    void onTapped(const FBFriendInfo& info);
    void help(const FBFriendInfo& info);
    FBFriendInfo* find(const std::string& id);

    Node* m_window;
    std::function<void()> m_invite;
    std::vector<FBFriendInfo> m_friends;
    bool m_answered = false;
    ListOf<FBFriendCell> m_list;
    Observers m_observers{m_window};
};

bool isSignedInToMine();  // with the account that is linked
// The web picture of somebody in the network, as large as the holder's place.
void showOutsidePicture(Node* holder, const std::string& address, float side);
std::string cutName(const std::string& name, int letters);  // "Margueri..."
