// Until there is a city: who plays, and what they own.
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/CCLabelVQ.h"
#include "controller/SceneController.h"
#include "records/GlobalData.h"

// The values are read once, when the scene is made, so the labels don't follow later changes. The
// player's record has to be there by then. The request itself isn't used.
static Node* create(const SceneRequest&) {
    const GlobalData& data = *GlobalData::shared();
    Layer* city = LayerGradient::create({60, 70, 76}, {20, 24, 28});
    const struct { std::string name, value; } rows[] = {
        {"name", data.playerInfo->name},
        {"level", CC_ITOA(data.playerInfo->level)},
        {"wood", CC_CMDITOAL(data.resourceInfo.wood)},
        {"food", CC_CMDITOAL(data.resourceInfo.food)},
        {"iron", CC_CMDITOAL(data.resourceInfo.iron)},
        {"stone", CC_CMDITOAL(data.resourceInfo.stone)},
        {"gold", CC_CMDITOAL(data.playerInfo->gold)},
    };
    // Seven rows, 60 apart, from 120 below the top: the last sits 480 below it.
    float y = city->getContentSize().height - 120;
    for (auto& row : rows) {
        auto* label = CCLabelVQ::create(row.value, 30);
        // A label shows only the value, so the name is what tells the rows apart.
        label->setName(row.name);
        label->setAnchorPoint(kAnchorMiddle);
        label->setPosition(320, y);
        city->addChild(label);
        y -= 60;
    }
    return city;
}

constexpr SceneRow scenes[] = {
    {1, create, true, true, SceneController::askToQuit},
};

void registerCityStandIn() { features::add(scenes); }
