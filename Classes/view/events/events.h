#pragma once
// The list of timed events. What it shows of a type, and what a tap opens, is a row of eventKinds.cpp. A holiday's story page has a button
// when the record's `opens` names a window.
#include "records/events/ActivityEventObj.h"

class Node;
class PopupBaseView;
class Sprite;

PopupBaseView* openEventList();
PopupBaseView* openEventTip(ActivityEventObj& event);       // what it will be, what it brings, and when
PopupBaseView* openScriptedEvent(ActivityEventObj& event);  // null: it isn't one
// Of a listed event; null: it isn't, or its package of scripts isn't on this device.
PopupBaseView* openScriptedRewards(const std::string& id);
PopupBaseView* openScriptedPage(const std::string& id);
PopupBaseView* openEventStory(const std::string& id);

// The mad scientist, who visits each week.
PopupBaseView* openScientist();
PopupBaseView* openScientistTalk();  // he introduces himself
Node* makeScientistIcon();

// Spend and get: what gold buys counts towards tiers of rewards.
PopupBaseView* openRepay();  // null without tiers
Node* makeRepayIcon();

void leaveCrossServer(Dictionary* farewell = nullptr);  // null: the one that waits

// The way from a contest's window to customer support.
PopupBaseView* openContestSupport();

// What the list knows of a type of event. Who builds an event's window fills its row in eventKinds.cpp.
struct EventKind {
    using Open = void (*)(ActivityEventObj& event);  // null: a tap does nothing

    int type;
    const char *name, *info;  // text keys; null: the event's own
    const char* flag;         // a small picture on its row
    Open running;             // what a tap opens while it runs
    Open row, banner;         // and before or after, by the row and by the banner
};
const EventKind& kindOf(const ActivityEventObj& event);
std::string nameOf(const ActivityEventObj& event);

void useEventPictures(int, Node* node);                         // as sheets of a window: load("X", {{useEventPictures}})
Sprite* eventBanner(const ActivityEventObj& event, Size room);  // around its position, so that it fills the room
Sprite* eventIcon(const ActivityEventObj& event);               // smaller, and another picture

// "Starts in 01:00:00" or "Ends in..."; behind its end the text of `over`, a key.
std::string timeTextOf(const ActivityEventObj& event, const char* over = nullptr);
