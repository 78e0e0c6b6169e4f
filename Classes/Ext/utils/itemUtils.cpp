#include "itemUtils.h"
#include "Ext/LocalController.h"
#include "configUtils.h"
#include "engine/base/convert.h"
#include "records/city/CityState.h"
#include "records/city/buildingTypes.h"

using namespace CCCommonUtils;

namespace {
struct Quality {
    Color3B color, title;
    const char* background;
};
constexpr Quality qualities[] = {
    {{227, 227, 227}, {255, 255, 255}, "tool_1.png"},
    {{36, 255, 0}, {145, 204, 86}, "tool_2.png"},
    {{0, 132, 255}, {72, 236, 255}, "tool_3.png"},
    {{246, 0, 255}, {239, 82, 239}, "tool_4.png"},
    {{255, 138, 0}, {225, 149, 51}, "tool_5.png"},
    {{255, 210, 0}, {255, 255, 0}, "tool_6.png"},
    {{255, 0, 0}, {255, 0, 0}, "tool_7.png"},
};
const Quality& qualityOf(int number) {
    static constexpr Quality unknown{{255, 255, 255}, {255, 255, 255}, "tool_4.png"};
    return number >= 0 && number < int(std::size(qualities)) ? qualities[number] : unknown;
}
}

Color3B CCCommonUtils::getItemColor(int quality) { return qualityOf(quality).color; }
Color3B CCCommonUtils::getToolTitleByColor(int quality) { return qualityOf(quality).title; }
std::string CCCommonUtils::getToolBgByColor(int quality) { return qualityOf(quality).background; }
int CCCommonUtils::getGoldBuyItem(const std::string& id) { return toInt(getPropById(id, "price")); }
bool CCCommonUtils::isEquip(int id) { return id >= 1000000 && id < 2000000; }

Array* CCCommonUtils::getTypeArray(int type2) {
    auto city = cityState().buildingMap.find(buildingIds::kHeadquarters);
    int cityLevel = city == cityState().buildingMap.end() ? 1 : city->second.level;
    std::vector<Dictionary*> items;
    for (auto& [id, record] : *LocalController::shared()->getGroupByKey("goods"))
        if (Dictionary* item = castDict(record);
            item->getInt("type2") == type2 && item->getInt("type") == 4 && item->getInt("lv") <= cityLevel)
            items.push_back(item);
    std::stable_sort(items.begin(), items.end(), [](auto* a, auto* b) { return a->getInt("order_num") > b->getInt("order_num"); });
    Array* list = Array::create();
    for (Dictionary* item : items) list->addObject(item);
    return list;
}
