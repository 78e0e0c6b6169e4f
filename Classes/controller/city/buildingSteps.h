#pragma once
// How a building goes from state to state: when its time is up, with each tick of the city, and when the player cancels.
#include "records/city/FunBuildInfo.h"

struct BuildingStep {
    int state = 0;        // new one
    bool timeUp = false;  // its timer has just ended
    bool create = false;  // the city makes its actor
    bool showButtons = false;
    enum Bar { asItIs, counts, stops, vanishes } bar = asItIs;  // of time, over the building
    enum Then { nothing, completes, removes } then = nothing;
};

namespace buildingSteps {
using namespace buildingState;

struct Row {
    int state;
    int timeUp, cancelled;  // the next state; -1: that doesn't happen
    BuildingStep tick;      // while time is left, or without a timer
};
constexpr Row rows[] = {
    {constructing, constructed, constructionCancelled, {constructing, false, false, false, BuildingStep::counts}},
    {upgrading, upgraded, upgradeCancelled, {upgrading, false, false, false, BuildingStep::counts}},
    {placed, constructed, constructionCancelled, {constructing, false, true, true, BuildingStep::counts}},
    {demolishing, demolished, upgradeCancelled, {demolishing, false, false, false, BuildingStep::counts}},
    {constructed, -1, -1, {constructed, false, false, false, BuildingStep::asItIs, BuildingStep::completes}},
    {upgraded, -1, -1, {upgraded, false, false, false, BuildingStep::asItIs, BuildingStep::completes}},
    {demolished, -1, -1, {demolished, false, false, false, BuildingStep::asItIs, BuildingStep::completes}},
    {refused, -1, -1, {refused, false, false, false, BuildingStep::asItIs, BuildingStep::removes}},
    {constructionCancelled, -1, -1, {constructionCancelled, false, false, false, BuildingStep::asItIs, BuildingStep::removes}},
    {upgradeUnknown, -1, -1, {idle, false, false, false, BuildingStep::stops}},
    {workUnknown, -1, -1, {idle, false, false, false, BuildingStep::vanishes}},
    {upgradeCancelled, -1, -1, {idle, false, false, false, BuildingStep::vanishes}},
};
constexpr const Row* of(int state) {
    for (auto& row : rows)
        if (row.state == state) return &row;
    return nullptr;
}

constexpr bool atRest(int state) {  // idle, or will be with the next tick
    const Row* row = of(state);
    return !row || row->tick.state == idle;
}
constexpr int afterTimer(int state) {  // the same one when it has no timer
    const Row* row = of(state);
    return row && row->timeUp != -1 ? row->timeUp : state;
}
constexpr int afterCancel(int state) {
    const Row* row = of(state);
    return row && row->cancelled != -1 ? row->cancelled : int(upgradeCancelled);
}

inline int working(const FunBuildInfo& building) {  // what a building is doing whose queue runs
    return building.level == 0 ? constructing : building.opType == 2 ? demolishing : upgrading;
}

inline BuildingStep advance(const FunBuildInfo& building, double now) {
    const Row* row = of(building.state);
    if (!row) return {building.state};
    if (row->timeUp == -1 || now < building.updateTime) return row->tick;
    return {row->timeUp, true, building.state == placed, false, BuildingStep::asItIs, BuildingStep::completes};
}
}
