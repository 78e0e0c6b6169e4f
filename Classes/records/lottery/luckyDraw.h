#pragma once
// What both sides know of the lucky draw: nine prizes, nine targets, and multipliers that count for the next real prize.
#include "records/core/Reward.h"
#include <vector>

constexpr int kDrawPrizes = 9;

struct DrawPrize {
    int id = 0;  // below 100 a type of reward, from 200 a multiplier, above that an item
    long long count = 1;

    int multiplier() const {  // 0: it is a real prize
        constexpr int kFirst = 200, factors[] = {2, 3, 5, 10, 15, 20};
        return id >= kFirst && id < kFirst + int(std::size(factors)) ? factors[id - kFirst] : 0;
    }
    Reward reward(int factor = 1) const {
        constexpr int kTypes = 100;
        return id < kTypes ? Reward{id, 0, count * factor} : Reward::item(id, count * factor);
    }
    bool operator==(const DrawPrize&) const = default;
    void fields(auto& field) {
        field("id", id);
        field("count", count);
    }
};

struct DrawShot {
    DrawPrize prize;   // its count without the multipliers
    int position = 0;  // of the target
    void fields(auto& field) {
        field("prize", prize);
        field("position", position);
    }
};

// The multipliers right before a shot, added up; 1 without any, and for a multiplier itself.
inline int factorOf(const std::vector<DrawShot>& shots, size_t shot) {
    int sum = 0;
    if (shot < shots.size() && shots[shot].prize.multiplier()) return 1;
    while (shot > 0 && shots[shot - 1].prize.multiplier()) sum += shots[--shot].prize.multiplier();
    return sum ? sum : 1;
}
