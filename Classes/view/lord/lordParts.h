#pragma once
// What the commander's windows share.
#include "engine/scene/node.h"
#include "view/kit/kit.h"
#include <functional>

class PlayerInfo;

// What a lord has done, and where his power comes from: one table for all windows that list it.
struct RecordRow {
    const char* key;
    std::function<std::string(const PlayerInfo& player)> value;
};
const std::vector<RecordRow>& battleRecord();
std::vector<RecordRow> powerRecord();  // of the player's own; the island counts once it is open

// A line of such a table; 40 high.
class RoleCell : public LayoutCell<RoleCell> {
public:
    bool init() override { return load("RoleCell"); }
    void setData(const std::string& name, const std::string& value) {
        m_nameTxt->setString(name);
        m_valueTxt->setString(value);
    }

private:
    BIND_ALL(m_nameTxt, m_valueTxt);
    CCSafeObject<CCLabelVQ> m_nameTxt, m_valueTxt;
};

void showWornMedal(Node* holder);  // the player's own; nothing while he wears none

// A button of a row of pictures: a profile's doors.
struct Door {
    const char *text, *picture;
    std::function<void()> open;
    int count = 0;  // in red, of what waits behind it
};
void placeDoors(Node* area, const std::vector<Door>& doors);

// Invites, or shows the alliance of a lord in one: the button that all profiles have.
std::string allianceButtonText(const PlayerInfo& player);  // empty: there is nothing to do
void useAllianceButton(const PlayerInfo& player);

// Asks him for his friendship, or opens what can be done with a friend.
std::string friendButtonText(const std::string& uid);  // empty: the server has no friends
void useFriendButton(const std::string& uid);
void onFriendChange(Observers& observers, const std::function<void()>& refresh);
