#include "ToolInfo.h"
#include "Ext/utils/textUtils.h"
#include "engine/base/convert.h"
#include "fillRecord.h"

using T = ToolInfo;
constexpr Field<T> configFields[] = {
    {"id", &T::itemId},       {"icon", &T::icon},       {"description", &T::description}, {"page", &T::page},   {"order_num", &T::orderNum},
    {"type", &T::type},       {"type2", &T::type2},     {"use", &T::use},                 {"color", &T::color}, {"price", &T::price},
    {"lv", &T::lv},           {"lv_limit", &T::lvLimit}, {"is_show", &T::isShow},         {"denyBuy", &T::denyBuy},
    {"para", &T::para},       {"para1", &T::para1},     {"extra", &T::extra},             {"version", &T::version}, {"name", &T::name},
};

static std::map<int, std::string> numbered(const std::string& text) {
    std::map<int, std::string> parts;
    if (!text.empty())
        for (auto part : splitText(text, ";")) parts[int(parts.size()) + 1] = part;
    return parts;
}

ToolInfo::ToolInfo(const Dictionary& config) {
    fillRecord(*this, configFields, config);
    paraMap = numbered(para);
    para1Map = numbered(para1);
}

void ToolInfo::SetInfoFromServer(const Dictionary& dict, bool) {
    setCNT(dict.getInt("count"));
    storeValue(uuid, dict.objectForKey("uuid"));
    storeValue(use, dict.objectForKey("use"));
    storeValue(vanishTime, dict.objectForKey("vanishTime"));
    if (!dict.has("para1")) return;  // the configuration's stay
    paraMap.clear();
    for (int n = 1; dict.has("para" + std::to_string(n)); ++n) paraMap[n] = dict.getString("para" + std::to_string(n));
}

std::string ToolInfo::getName() const {
    bool numeric = !para.empty() && std::all_of(para.begin(), para.end(), [](char c) { return c >= '0' && c <= '9'; });
    return type == 3 && numeric ? lang(name, para) : lang(name);
}
std::string ToolInfo::getNameWithoutLv() const { return type == 7 || type == 9 ? lang(name) : getName(); }

int ToolInfo::getPara(int number) const {
    auto found = paraMap.find(number);
    return found == paraMap.end() ? 0 : toInt(found->second);
}
