/*
 * Keeps the row of friends who play and sends help to those who have called. The network's notice
 * leads to read, which fills m_friends and asks the server about them; readHelp adds the answer,
 * and show draws a sorted copy with empty places behind. A tap on a cell comes back through
 * onTapped, which invites, helps or explains why nothing happens. make must come before ask, as it
 * sets up the list and the observers that take the answer. The picture and name helpers serve
 * other windows too.
 */
#include "mineFriends.h"
#include "Ext/GUI/WebImages.h"
#include "commands/social/MineCommands.h"
#include "controller/social/FBUtilies.h"
#include "engine/base/find.h"
#include "records/social/notices.h"

// Both are needed: an account linked to the game, and a login at the network right now.
bool isSignedInToMine() { return !linkedOutsideId().empty() && FBUtilies::fbIsLogin(); }

void showOutsidePicture(Node* holder, const std::string& address, float side) {
    // Clears first, so an empty address leaves an empty holder instead of the last person's
    // picture.
    holder->removeAllChildren();
    if (address.empty()) return;
    LoadWebImg* picture = LoadWebImg::create();
    picture->setWidth(side);
    picture->setLoadURL(address);
    holder->addChild(picture);
}

std::string cutName(const std::string& name, int letters) {
    const std::string cut = CCCommonUtils::subStrByUtf8(name, 0, letters);
    // One letter over the limit still stays whole. With 8, "Margareta" (9 letters) equals its
    // first nine and is kept, while "Marguerite" (10) becomes "Margueri...".
    return CCCommonUtils::subStrByUtf8(name, 0, letters + 1) == name ? name : cut + "...";
}

// --- a place in the row

bool FBFriendCell::init() {
    if (!load("FBFriendCell")) return false;
    m_helpTxt->setString("!");
    return true;
}

void FBFriendCell::setData(const FBFriendInfo& info, const std::function<void()>& tapped) {
    constexpr float kPicture = 84;
    m_defIcon->setVisible(!info.isPlaceholder);
    m_helpNode->setVisible(info.help == 1);
    m_nameTxt->setString(cutName(info.name, 8));
    m_txt1->setString(info.isPlaceholder ? lang("107034") : "");
    m_txt2->setString(info.isPlaceholder ? lang("107035") : "");
    if (info.isPlaceholder) icon(m_icon, "icon_facebook_invite.png", 64);
    else showOutsidePicture(m_icon, info.picture, kPicture);
    setName(info.isPlaceholder ? "inviteFriend" : info.name);
    TapArea::over(m_clickNode, tapped)->held = [this](bool down) {
        m_clickNode->setColor(down ? Color3B(128, 128, 128) : Color3B(255, 255, 255));
    };
}

// --- the row

void MineFriends::make(Node* area, std::function<void()> invite) {
    m_invite = std::move(invite);
    m_list.make(area, {110, area->getContentSize().height}, nullptr, {.horizontal = true});
    m_observers.onAny(notice::networkFriendsCame, [this](Ref* posted) { read(posted); });
    m_observers.on(notice::networkHelpChanged, [this](Dictionary* call) {
        // Somebody who isn't in the row is passed over.
        if (FBFriendInfo* caller = find(call->getString("fId"))) {
            caller->help = 1;
            show();
        }
    });
    show();
}

void MineFriends::ask() { FBUtilies::getFBFriendList(); }

// Points into m_friends, so it holds only until read fills the list again; null for an unknown id.
FBFriendInfo* MineFriends::find(const std::string& id) { return firstWith(m_friends, id, &FBFriendInfo::id); }

void MineFriends::read(Ref* posted) {
    m_friends.clear();
    std::vector<std::string> ids;
    for (const OutsideFriend& each : playingFriends(posted)) {
        m_friends.push_back({each.id, each.name, each.picture});
        ids.push_back(each.id);
    }
    // Also without an answer: a call then waits at the server for who looks.
    const auto goOn = [this] {
        show();
        // Set before onAnswered is called, so that a listener who looks at isAnswered finds it
        // true.
        m_answered = true;
        if (onAnswered) onAnswered();
    };
    // Nobody to ask about: the server is left out, and the row shows its empty places.
    if (ids.empty()) return goOn();
    (new FBMineFriendsCommand(joined(ids, ",")))
        ->then(m_window, [this](const Dictionary& params) { readHelp(params); })
        ->atEnd(m_window, goOn)
        ->sendAndRelease();
}

// Of two entries for one friend, the later counts unless the earlier says that he needs help.
void MineFriends::readHelp(const Dictionary& params) {
    eachDictionary(params.getArray("friendList"), [&](const Dictionary& entry) {
        FBFriendInfo* info = find(entry.getString("fId"));
        // If one entry says 1 and a later one 0, the later is dropped whole, so uid and server
        // stay those of the call for help.
        if (!info || info->help > entry.getInt("help")) return;
        info->gUid = entry.getString("gUid");
        info->server = entry.getInt("server");
        info->help = entry.getInt("help");
    });
}

// Who can be helped stands in front; behind the last friend is always an empty place.
void MineFriends::show() {
    constexpr size_t kPlaces = 5;
    // A copy is sorted, so m_friends keeps the network's order. The partition is stable and keeps
    // that order within both groups.
    std::vector<FBFriendInfo> shown = m_friends;
    std::ranges::stable_partition(shown, [](const FBFriendInfo& info) { return info.help == 1; });
    // The loop adds one place before it first looks: 0 friends give 5 places, 3 give 5, 5 give 6
    // and 7 give 8.
    do shown.push_back({.isPlaceholder = true});
    while (shown.size() < kPlaces);
    // The cells may be filled after this method has returned, so the list is captured by value.
    m_list.show(int(shown.size()), [this, shown](FBFriendCell* cell, int index) {
        cell->setData(shown[index], [this, info = shown[index]] { onTapped(info); });
    });
}

void MineFriends::onTapped(const FBFriendInfo& info) {
    constexpr int kTrouble = 2;
    // Asked first, because inviting and helping both need the account.
    if (!isSignedInToMine()) CCCommonUtils::flyHint("", "", lang("107072"), kTrouble);
    else if (info.isPlaceholder) m_invite();
    else if (info.help == 1) help(info);
    else CCCommonUtils::flyHint("", "", lang("107079", info.name), kTrouble);
}

void MineFriends::help(const FBFriendInfo& info) {
    // Taken back before the server answers, so a second tap finds no call. If the server refuses,
    // ask fetches the true state.
    if (FBFriendInfo* now = find(info.id)) now->help = 0;
    show();
    (new FBMineHelpCommand(info.server, info.gUid, linkedOutsideName()))
        ->then(m_window, [name = info.name] { CCCommonUtils::flyHint("", "", lang("107074", name), 1); })
        ->orElse(m_window, [this] { ask(); })  // others may have been quicker
        ->sendAndRelease();
}
