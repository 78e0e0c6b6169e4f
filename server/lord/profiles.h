#pragma once
// What a lord shows to others, and his record of deeds.
#include "server/handlers.h"

namespace server {

// Never his "user" section, which holds his secret. A feature adds its fields where it adds its rules: addProfileField({"key", value}).
Dictionary* publicRecord(const Player& lord, const Player& reader);
Dictionary* deedRecord(const Player& lord);  // how often he won, killed, healed ...
struct ProfileField {
    const char* key;
    Ref* (*of)(const Player& lord);  // null: left out
};
void addProfileField(const ProfileField& field);
double lastSeen(const Player& lord);                         // UTC seconds
std::string kingdomName(int kingdom, const Player* reader);  // in his language; null: in English
Dictionary* troubleOf(int state);           // {"buffID", "attr"}, as profiles and reports name what weighs on a lord; null: this doesn't
Array* troublesOf(const Player& lord);      // all that weighs on him, each with its "endTime"
bool isOfTheGame(const std::string& name);  // so the game itself signs, or a moderator
const char* whyNotName(const std::string& name, const Player& asker);  // null: it is his to take
// One that `whyNotName` lets pass; allies and neighbours see it.
void giveName(Player& lord, const std::string& name);

}  // namespace server
