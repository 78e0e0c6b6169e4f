#pragma once
// The player's friends in the game, and who asks to be one. Each change is told by name, with the uid.
#include "records/GlobalData.h"
#include "records/social/FriendInfo.h"
#include "records/social/notices.h"

class FriendsController : public Ref {
public:
    using Text = const std::string&;
    static FriendsController* getInstance() { return &GlobalData::state<FriendsController>(); }

    using Contacts = std::map<std::string, CCSafeObject<FriendInfo>>;
    Contacts m_contactDict;        // friends, and who asks the player; by uid
    Contacts m_myApplyDict;        // whom the player asked
    bool m_inFriendsView = false;  // new requests are seen at once
    bool m_dataReady = false;
    bool m_friendEnabled = false;  // the server has friends

    // --- asking the server
    void startGetFriendsData();
    void startApplyFriend(Text uid);
    void startAcceptApply(Text uid);
    void startRejectApply(Text uid);
    void startDeleteFriend(Text uid);
    void startUpToStarFriend(Text uid);
    void startDownToNormalFriend(Text uid);
    void startChangeDescription(Text uid, Text description);

    // --- its answers
    void endGetFriendsData(const Dictionary& params);
    void endApplyFriend(const Dictionary& params);
    void endAcceptApply(Text uid);
    void endRejectApply(Text uid) { forget(uid, notice::friendRejected); }
    void endDeleteFriend(Text uid) { forget(uid, notice::friendDeleted); }
    void endUpToStarFriend(Text uid, const Dictionary& params) { change(uid, params, notice::friendStarred); }
    void endDownToNormalFriend(Text uid, const Dictionary& params) { change(uid, params, notice::friendUnstarred); }
    void endChangeDescription(Text uid, const Dictionary& params) { change(uid, params, notice::friendNoted); }
    void tellFailed();
    void onAccepted(const Dictionary& params);  // pushes
    void onApplied(const Dictionary& params);
    void onDeleted(const Dictionary& params);

    // --- who is who
    FriendInfo* find(Text uid) const;  // a friend or one who asks; null: neither
    Contact getContactState(Text uid) const;
    bool isStranger(Text uid) const { return getContactState(uid) == Contact::stranger; }
    bool isMyPutongFriend(Text uid) const { return getContactState(uid) == Contact::friendly; }
    bool isMyStarFriend(Text uid) const { return getContactState(uid) == Contact::starred; }
    bool isMyFriend(Text uid) const { return isMyPutongFriend(uid) || isMyStarFriend(uid); }
    bool isBeingAppliedByMe(Text uid) const { return getContactState(uid) == Contact::askedByMe; }
    struct Count {
        int online = 0, total = 0;
    };
    std::map<Contact, Count> getNumByGroup() const;

    // --- requests that the player has seen: kept on the device, for all who play there
    void checkHasNewApplyForMe();
    int unseenApplies() const;
    void resetLocalSeenApply();
    void addInfoToApplySeenLocal(Text uid);
    void delInfoFromApplySeenLocal(Text uid);
    bool bHasInfoInApplySeenLocal(Text uid) const;

private:
    void forget(Text uid, const char* notice);
    void change(Text uid, const Dictionary& params, const char* notice);
};

inline FriendsController& friends() { return *FriendsController::getInstance(); }
