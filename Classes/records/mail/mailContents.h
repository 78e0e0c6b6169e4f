#pragma once
// A mail's contents come apart from its row: with "mail.read", a page, a push or from the Java module. This is how each type takes them.
#include "MailInfo.h"

namespace mailContents {

void fill(MailInfo& mail, Dictionary& contents);  // by its type; sets `isReadContent`
std::string pictureOf(const MailInfo& mail);      // of its row, without ".png"; "": the sender's

void refreshMailContent(MailInfo& mail, const Dictionary& battle);
void refreshMailContent(MailInfo& mail, std::string contents);  // a text, a text key, or a key with its arguments
std::string getAddDlgByNum(const std::string& effectId);        // the key that describes an item's effect; "": none

// The Java module hands some lists over as JSON texts. What is a dictionary already stays one.
Array* parseWarEffect(const Array* effects);
void parseAbility(Dictionary& general);
void parseBattleContentAbility(const Array* generals);
Dictionary* withParsedEffects(const Dictionary& battle);

// --- pieces that several types share
std::string textOf(const std::string& key);  // "" for a key without a text
Vec2 pointOf(int tileIndex);
Array* lootOf(const Dictionary& contents, const char* key);  // a list, or "wood,0,500|..."; never null
std::string throneName(const MailInfo& mail);                // of the State that it tells of
std::string byPlace(const MailInfo& mail, const char* throne, const char* siegeGun, const char* elsewhere);  // the text; {0} is the throne
std::string occupationText(const MailInfo& camp);
void markScoutingFailed(MailInfo& mail);
std::string bossLeaderOf(const MailInfo& mail);
constexpr int kScoutingFailed = 10000;  // as a `pointType`

// --- a battle, from the side of who reads it (of a shared report: of who shared it)
bool isAttacker(const MailInfo& battle);
bool hasWon(const MailInfo& battle);  // a draw is a failed attack
struct Casualties {
    long long kills = 0, losses = 0;
};
Casualties calculateKillandLoss(const MailInfo& battle);
struct Headline {
    std::string name, text;  // "": the row's usual ones
};
Headline headlineOf(MailInfo& battle);            // also gives it the title "You vs. Anna"
Headline headlineOfHunts(const MailInfo& group);  // the newest one's monster, and how it ended

}
