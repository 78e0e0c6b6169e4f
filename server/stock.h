#pragma once
// What a player owns, what things cost, and the effects that change both.
#include "Ext/utils/days.h"
#include "handlers.h"
#include "records/items/itemIds.h"
#include <array>
#include <map>

namespace server {

constexpr const char* resourceNames[] = {"wood", "stone", "iron", "food"};  // by their numbers in messages

struct Price {
    std::array<long long, 4> resources{};
    std::map<int, int> items;
    std::map<std::string, long long> others;  // by the currency of a `ChargeRow`; gold buys none of these

    Price() = default;
    explicit Price(const Dictionary& record, int times = 1);  // its "wood", "stone", "iron", "food" and "item"
    Dictionary* toRecord() const;
    void fields(auto& field) {
        field("resources", resources);
        field("items", items);
        field("others", others);
    }
};

// Takes the price, or changes nothing and answers the text that says why not. `buying`: gold stands in for what is missing.
// `gold` is paid on top.
const char* charge(Player& player, const Price& price, bool buying = false, long long gold = 0);
const char* chargeGold(Player& player, long long gold);
const char* chargeItem(Player& player, int item, int count);
void giveBack(Player& player, const Price& price);

long long amountOf(const Player& player, int resource);
void addAmount(Player& player, int resource, double amount);  // stays between 0 and what clients can count
Dictionary* amounts(Player& player);                          // all of them, as a copy
int goldOf(Player& player);
void addGold(Player& player, long long gold);

int itemCount(Player& player, int item);
Dictionary* addItem(Player& player, int item, int count);  // answers {itemId, uuid, count}, as a copy
int itemOfUuid(Player& player, const std::string& uuid);   // 0 when there is none

int goldForTime(int seconds);
int goldForResource(int resource, long long amount);
// The sum of all `EffectRow`s: research, VIP, states... Per cent, or an amount: as the effect has it.
double effect(const Player& player, int number, double now = turnTime());
int shortened(double seconds, double percent);  // by a speed that is `percent` higher

// --- reading the player's state and the tables

std::vector<Dictionary*> rows(Array& list);
std::vector<const Dictionary*> rows(const Array& list);
std::vector<std::pair<int, int>> pairs(const std::string& text);  // "200048;2|200200;1"
std::vector<std::pair<int, int>> startEntries(const char* id);    // "200200=10 200300=5" of a new city's record
int switchOf(const char* name, const char* member = nullptr);
double inMilliseconds(double now);  // of whole seconds, as clients count
Dictionary* copyOf(const Dictionary& dictionary);

Dictionary& todays(Player& player, const char* section);  // that is emptied each day, at midnight UTC
const Dictionary& todays(const Player& player, const char* section);

}  // namespace server
