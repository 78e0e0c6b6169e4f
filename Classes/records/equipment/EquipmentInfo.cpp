#include "EquipmentInfo.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/LocalController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "forging.h"
#include "records/fillRecord.h"

// Attributes of a record are numbered from 1, up to the first that is missing.
template <class F> static void eachNumbered(const Dictionary& record, const std::string& key, int most, F&& visit) {
    for (int number = 1; number <= most && record.has(key + std::to_string(number)); ++number)
        visit(number, record.getString(key + std::to_string(number)));
}
template <class T> static std::vector<T> numbersOf(const std::string& text) {
    std::vector<T> numbers;
    for (auto& piece : CCCommonUtils::splitString(text, "|")) numbers.push_back(T(toDouble(piece)));
    return numbers;
}

using P = QJEquipmentPartsInfo;
constexpr Field<P> partFields[] = {SAME_NAMES(P, id, seriesId, name, description, icon, color, power, condition)};

QJEquipmentPartsInfo::QJEquipmentPartsInfo(const Dictionary* record) {
    if (!record) return;
    fillRecord(*this, partFields, *record);
    eachNumbered(*record, "show", kSlots, [this](int slot, const std::string& text) { shows[slot] = text; });
    eachNumbered(*record, "value", kSlots, [this](int slot, const std::string& text) { values[slot] = numbersOf<float>(text); });
    eachNumbered(*record, "effect", kSlots, [this](int slot, const std::string& text) { effects[slot] = numbersOf<int>(text); });
}

int QJEquipmentPartsInfo::getEffectId(int slot) const {
    const auto found = effects.find(slot);
    return found == effects.end() || found->second.empty() ? 0 : found->second.front();
}

std::string QJEquipmentPartsInfo::getPartValues(int slot) const {
    const auto found = values.find(slot);
    const bool isPlain = forging::isPlainNumber(getEffectId(slot));
    std::string text;
    if (found != values.end() && !found->second.empty()) {
        text = CCCommonUtils::getFormatValue(found->second[0]);
        if (found->second.size() > 1) {
            std::string most = CCCommonUtils::getFormatValue(found->second[1]);
            text += "~" + (most.starts_with(" +") ? most.substr(2) : most);
        }
    }
    return isPlain || text.empty() ? text : text + "%";
}

bool QJEquipmentPartsInfo::getPartDiasValues(std::string& show, float& value) const {
    show.clear();
    for (int slot = 1; slot <= kSlots; ++slot) {
        const auto label = shows.find(slot);
        const auto amounts = values.find(slot);
        if (label == shows.end() || label->second.empty() || amounts == values.end() || amounts->second.empty()) continue;
        show = label->second;
        value = amounts->second.front();
        return true;
    }
    return false;
}

using E = QJEquipmentInfo;
constexpr Field<E> equipmentFields[] = {
    SAME_NAMES(E, suitId, position, heroLevelLimit),
    {"timeSecLimit", &E::timeLimit},
    {"equipMakeId", &E::makeId},
};
constexpr Field<E> recipeFields[] = {
    {"resourceId", &E::resourceId},
    {"resourceNum", &E::resourceNum},
    {"comsumeTimeSec", &E::makeSeconds},
};

QJEquipmentInfo::QJEquipmentInfo(const Dictionary* record) : QJEquipmentPartsInfo(record) {
    if (!record) return;
    fillRecord(*this, equipmentFields, *record);
    parseCost();
}

void QJEquipmentInfo::parseCost() {
    const Dictionary* recipe = LocalController::shared()->getObjectByKey(std::to_string(makeId));
    if (!recipe) return;
    fillRecord(*this, recipeFields, *recipe);
    constexpr int kPlaces = 6;
    eachNumbered(*recipe, "materialSeriesId", kPlaces, [this](int, const std::string& series) {
        materialSeries.push_back(toInt(series));
        ++materialNeeds[materialSeries.back()];
    });
}

using S = QJEquipSuitInfo;
constexpr Field<S> suitFields[] = {
    {"id", &S::id},
    {"new", &S::isNew, isOne},
    SAME_NAMES(S, name, description, image, isCore),
};

QJEquipSuitInfo::QJEquipSuitInfo(const Dictionary* record) {
    if (!record) return;
    constexpr int kGroups = 8, kBonuses = 4;
    fillRecord(*this, suitFields, *record);
    eachNumbered(*record, "equipId", kGroups, [this](int group, const std::string& text) {
        groups[group] = numbersOf<int>(text);
        members.insert(members.end(), groups[group].begin(), groups[group].end());
    });
    eachNumbered(*record, "show", kBonuses, [this](int slot, const std::string& text) { shows[slot] = text; });
    eachNumbered(*record, "value", kBonuses, [this](int slot, const std::string& text) { values[slot] = float(toDouble(text)); });
    eachNumbered(*record, "effect", kBonuses, [this](int slot, const std::string& text) { effects[slot] = numbersOf<float>(text); });
    if (!isNew) return;
    for (int slot = 1; slot <= kBonuses; ++slot) {
        const std::string number = std::to_string(slot);
        const auto qualities = numbersOf<int>(record->getString("condition" + number));
        const auto gains = numbersOf<float>(record->getString("value" + number));
        const int effect = record->getInt("effect" + number);
        if (!effect || gains.empty() || qualities.size() > gains.size() || bonuses.contains(effect)) continue;
        Bonus& bonus = bonuses[effect];
        bonus.pieces = record->getInt("num" + number);
        for (size_t i = 0; i < qualities.size(); ++i) bonus.byQuality[qualities[i]] = gains[i];
    }
}

bool QJEquipSuitInfo::findItemId(int itemId) const { return itemId > 0 && std::ranges::count(members, itemId) > 0; }

const std::vector<int>* QJEquipSuitInfo::findEquipItemId(int group) const { return findIn(groups, group); }

std::map<int, float> QJEquipSuitInfo::getEffectValue(const std::string& effectId, int& num) const {
    const auto found = bonuses.find(toInt(effectId));
    if (effectId.empty() || found == bonuses.end()) return {};
    num = found->second.pieces;
    return found->second.byQuality;
}

EQUIP_ON_INFO::EQUIP_ON_INFO(const Dictionary& piece)
    : uuid(piece.getString("id")), itemId(piece.getInt("equipId")), isEquipped(piece.getBool("isEquipped")) {
    if (const int hero = piece.getInt("heroId"); hero > 0) heroId = std::to_string(hero);
    if (const Array* list = piece.getArray("partList"))
        for (size_t i = 0; i < list->count(); ++i) parts.push_back(list->getInt(i));
    eachDictionary(piece.getArray("attrList"), [this](const Dictionary& attribute) {
        if (const int effect = attribute.getInt("effectId"); effect > 0) attributes[effect] = float(attribute.getDouble("value"));
    });
}

void EQUIP_ON_INFO::fillSlots(const QJEquipmentInfo& record) {
    slotValues.clear();
    for (auto& [slot, effects] : record.effects)
        if (const auto found = effects.empty() ? attributes.end() : attributes.find(effects.front()); found != attributes.end())
            slotValues[slot] = found->second;
}
