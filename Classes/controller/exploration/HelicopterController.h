#pragma once
// When the rescue helicopter left, and when it comes back: its flight is an ordinary queue.
#include "records/GlobalData.h"

class HelicopterController {
public:
    static HelicopterController* getInstance() { return &GlobalData::state<HelicopterController>(); }
    static int queueId();

    double getCDTime() const;  // seconds of the whole flight
    int secondsLeft() const;
    bool isHelicopterBack() const { return secondsLeft() == 0; }
    static int priceOf(int seconds);  // gold, to skip as much of a flight
    int priceToReturn() const { return priceOf(secondsLeft()); }
    void bringBack();          // pays that, or says that there isn't enough gold
    static void pushNotice();  // the device's notice of its return

    struct Item {
        int id = 0, count = 0;
        std::string type;
    };
    std::vector<Item> items;  // that come with the next hero
    void setItems(const Array* list);

    // --- for features to come; nobody uses these yet
    double getStartTime() const;  // world seconds; 0: it isn't out
};

inline HelicopterController& helicopter() { return *HelicopterController::getInstance(); }
