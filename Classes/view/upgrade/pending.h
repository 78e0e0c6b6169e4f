#pragma once
// A stand-in until the diner is there.

namespace {
struct FoodShopController {
    static FoodShopController* getInstance() { static FoodShopController one; return &one; }
    bool isInState() { return false; }
    void setEndTime(double) {}
};
}
