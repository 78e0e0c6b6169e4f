#include "QJEquipmentController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalController.h"
#include "Ext/utils/written.h"
#include "controller/items/ToolController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "records/data.h"
#include "records/equipment/forging.h"
#include "records/fillRecord.h"

static CCSafeObject<QJEquipmentController> s_instance;
QJEquipmentController* QJEquipmentController::getInstance() {
    if (!s_instance) s_instance = CCSafeObject<QJEquipmentController>::adopt(new QJEquipmentController());
    return s_instance;
}
void QJEquipmentController::purgeData() { s_instance = nullptr; }

template <class F> static void eachRecord(const char* group, F&& visit) {
    for (auto& [id, record] : *LocalController::shared()->getGroupByKey(group)) visit(toInt(id.view()), *CCCommonUtils::castDict(record));
}

// --- the configuration

QJEquipmentController::QJEquipmentController() {
    const auto readTexts = [](const char* group, auto& texts) {
        eachRecord(group, [&](int, Dictionary& record) {
            if (const std::string suit = record.getString("suitid"); !suit.empty()) texts.try_emplace(suit, &record);
        });
    };
    readTexts("suit_equip", m_suitTexts);
    readTexts("suit_equip_effect", m_suitEffectTexts);
    eachRecord("goods", [this](int, Dictionary& record) {
        if (record.getInt("type") == ToolInfo::kPart) parsePartsInfo(record);
    });
}

void QJEquipmentController::initMateEquipmentKey(const Dictionary& switches) {
    if (!switches.has("equip_attenuate")) return;
    const auto pieces = CCCommonUtils::splitString(switches.getString("equip_attenuate"), "|");
    m_decline.clear();
    for (size_t i = 1; i < pieces.size(); ++i) m_decline.push_back(float(toDouble(pieces[i])));
}

void QJEquipmentController::retInitConf(const Dictionary& settings) {
    constexpr int kBest = 6;
    dpc = settings.getInt("dpc", dpc);
    m_suits.clear();
    eachRecord("suit", [this](int id, Dictionary& record) { m_suits[id] = QJEquipSuitInfo(&record); });
    m_forgeList.clear();
    eachRecord("equip", [this](int id, Dictionary& record) {  // each stays where it is: an open forge holds its own
        const QJEquipmentInfo& info = m_equipment[id] = QJEquipmentInfo(&record);
        if (info.color == kBest) m_forgeList.push_back(id);
    });
}

void QJEquipmentController::parsePartsInfo(const Dictionary& record) {
    m_parts.try_emplace(record.getInt("id"), QJEquipmentPartsInfo(&record));
}

QJEquipmentInfo* QJEquipmentController::getEquipmentInfoByItemId(int itemId) { return itemId < 1 ? nullptr : findIn(m_equipment, itemId); }
const QJEquipmentPartsInfo* QJEquipmentController::getPartInfo(int itemId) const { return findIn(m_parts, itemId); }
const QJEquipSuitInfo* QJEquipmentController::getSuitInfo(int suitId) const { return findIn(m_suits, suitId); }

const QJEquipSuitInfo* QJEquipmentController::getSuitEquipInfoByItemId(int itemId) const {
    for (auto& [id, suit] : m_suits)
        if (suit.findItemId(itemId)) return &suit;
    return nullptr;
}

bool QJEquipmentController::isNewSuitEquip(int suitId) const {
    const QJEquipSuitInfo* suit = getSuitInfo(suitId);
    return suit && suit->isNew;
}

Dictionary* QJEquipmentController::getSuitEquipData(const std::string& suitId) const {
    const auto* found = findIn(m_suitTexts, suitId);
    return found ? found->get() : nullptr;
}
Dictionary* QJEquipmentController::getSuitEquipEffectData(const std::string& suitId) const {
    const auto* found = findIn(m_suitEffectTexts, suitId);
    return found ? found->get() : nullptr;
}
std::vector<Dictionary*> QJEquipmentController::getSuitEquipDataList() const {
    std::vector<Dictionary*> all;
    for (auto& [id, texts] : m_suitTexts) all.push_back(texts);
    return all;
}

std::vector<int> QJEquipmentController::findEquipmentsByType(int position, bool isNew) const {
    std::vector<int> kinds;
    for (int id : m_forgeList) {
        const QJEquipmentInfo& info = m_equipment.at(id);
        const QJEquipSuitInfo* suit = getSuitInfo(info.suitId);
        if (info.position == position && (!suit || suit->isNew == isNew)) kinds.push_back(id);
    }
    std::ranges::stable_sort(kinds, std::greater(), [this](int id) { return m_equipment.at(id).heroLevelLimit; });
    return kinds;
}

// --- the player's pieces

bool QJEquipmentController::retInitData(const Dictionary& reply, bool clearFirst) {
    const Array* pieces = reply.getArray("equipArray");
    if (!pieces) return false;
    if (clearFirst) m_owned.clear();
    addEquip(*pieces);
    makeEffectValue();
    return true;
}

void QJEquipmentController::parseEquip(const Dictionary& piece) {
    EQUIP_ON_INFO info(piece);
    if (info.uuid.empty()) return;
    if (const QJEquipmentInfo* record = getEquipmentInfoByItemId(info.itemId)) info.fillSlots(*record);
    m_owned[info.uuid] = std::move(info);
}

void QJEquipmentController::addEquip(const Array& pieces) {
    eachDictionary(&pieces, [this](const Dictionary& piece) { parseEquip(piece); });
}

const EQUIP_ON_INFO* QJEquipmentController::getEquipmentByUuid(const std::string& uuid) const { return findIn(m_owned, uuid); }
QJEquipmentInfo* QJEquipmentController::getEquipmentInfoByUuid(const std::string& uuid) {
    const EQUIP_ON_INFO* piece = getEquipmentByUuid(uuid);
    return piece ? getEquipmentInfoByItemId(piece->itemId) : nullptr;
}
bool QJEquipmentController::isEquippedByUuid(const std::string& uuid) const {
    const EQUIP_ON_INFO* piece = getEquipmentByUuid(uuid);
    return piece && piece->isEquipped;
}

template <class Owned, class Records, class Fits, class Order>
static std::vector<std::string> sortedPieces(const Owned& owned, const Records& records, Fits fits, Order order) {
    struct Entry {
        const QJEquipmentInfo* record;
        std::string uuid;
    };
    std::vector<Entry> found;
    for (auto& [uuid, piece] : owned)
        if (const auto* record = findIn(records, piece.itemId); record && fits(*record)) found.push_back({record, uuid});
    std::ranges::stable_sort(found, std::greater(), [&](const Entry& entry) { return order(*entry.record); });
    std::vector<std::string> uuids;
    for (Entry& entry : found) uuids.push_back(std::move(entry.uuid));
    return uuids;
}

QJEquipmentController::Uuids QJEquipmentController::findEquipmentsByType(int position) const {
    return sortedPieces(
        m_owned,
        m_equipment,
        [=](const QJEquipmentInfo& record) { return record.position == position; },
        [](const QJEquipmentInfo& record) { return std::pair(record.color, record.id); });
}

constexpr auto byItem = [](const QJEquipmentInfo& record) { return record.id; };

QJEquipmentController::Uuids QJEquipmentController::getAllBagEquipments() const {
    return sortedPieces(m_owned, m_equipment, [](const QJEquipmentInfo&) { return true; }, byItem);
}
QJEquipmentController::Uuids QJEquipmentController::getSuitBagEquipments(int suitId) const {
    const bool isKnown = getSuitInfo(suitId);
    return sortedPieces(
        m_owned,
        m_equipment,
        [&](const QJEquipmentInfo& record) { return isKnown ? record.suitId == suitId : !isNewSuitEquip(record.suitId); },
        byItem);
}

QJEquipmentController::Uuids QJEquipmentController::getBagEquipments(const QJEquipmentInfo& kind) const {
    std::map<int, std::string> byQuality;
    for (auto& [uuid, piece] : m_owned) {
        const QJEquipmentInfo* record = findIn(m_equipment, piece.itemId);
        if (record && record->name == kind.name && record->position == kind.position) byQuality[record->color] = uuid;
    }
    Uuids uuids;
    for (auto& [quality, uuid] : byQuality) uuids.push_back(uuid);
    return uuids;
}

QJEquipmentController::Worn QJEquipmentController::getSelfEquipPosList() const {
    Worn worn;
    for (auto& [uuid, piece] : m_owned) {
        const QJEquipmentInfo* record = piece.isEquipped ? findIn(m_equipment, piece.itemId) : nullptr;
        if (!record) continue;
        int position = record->position;
        for (int free = forging::kFirstAccessory; record->position > 4 && free <= forging::kLastAccessory; ++free)
            if (!worn.contains(free)) {
                position = free;
                break;
            }
        worn[position] = uuid;
    }
    return worn;
}

std::string QJEquipmentController::findOnEquipByIndex(int position) const {
    const Worn worn = getSelfEquipPosList();
    const std::string* uuid = findIn(worn, position);
    return uuid ? *uuid : "";
}

bool QJEquipmentController::isSuitEquipped(int itemId) const {
    return itemId > 0 && std::ranges::any_of(getSelfEquipPosList(), [&](auto& entry) { return m_owned.at(entry.second).itemId == itemId; });
}

std::vector<int> QJEquipmentController::getSuitEquipped(int suitId) const {
    const QJEquipSuitInfo* suit = getSuitInfo(suitId);
    std::vector<int> items;
    if (!suit) return items;
    for (auto& [position, uuid] : getSelfEquipPosList())
        if (const int item = m_owned.at(uuid).itemId; suit->findItemId(item)) items.push_back(item);
    return items;
}

// --- materials

constexpr int kMaterial = 7;

static std::vector<int> goodsOf(int type) {
    const auto found = tools().typeMap.find(type);
    return found == tools().typeMap.end() ? std::vector<int>() : found->second;
}
template <class Fits> static std::vector<int> heldGoods(int type, Fits fits) {
    std::vector<int> held;
    for (int id : goodsOf(type))
        if (const ToolInfo& item = tools().getToolInfoById(id); item.getCNT() > 0 && fits(item)) held.push_back(id);
    std::ranges::stable_sort(held, std::greater(), [](int id) {
        const ToolInfo& item = tools().getToolInfoById(id);
        return std::pair(item.orderNum, item.color);
    });
    return held;
}
static std::vector<int> gradesOf(int type, int series) {
    std::vector<int> grades;
    for (int id : goodsOf(type))
        if (tools().getToolInfoById(id).seriesId == series) grades.push_back(id);
    std::ranges::sort(grades);
    return grades;
}

std::vector<int> QJEquipmentController::getAllBagParts() const {
    return heldGoods(ToolInfo::kPart, [](const ToolInfo&) { return true; });
}
std::vector<int> QJEquipmentController::getAllBagPartsByColor(const std::vector<int>& colours, int condition) const {
    return heldGoods(ToolInfo::kPart, [&](const ToolInfo& part) {  // two grades share a colour
        return part.condition == condition && std::ranges::count(colours, (part.color + 1) / 2) > 0;
    });
}
std::vector<int> QJEquipmentController::getMetasList(int series) const { return gradesOf(kMaterial, series); }
std::vector<int> QJEquipmentController::getPartsList(int series) const { return gradesOf(ToolInfo::kPart, series); }

std::set<int> QJEquipmentController::getSeriesIdList(int suitId) const {
    const bool isNew = isNewSuitEquip(suitId);
    std::set<int> series;
    eachRecord("equipMake", [&](int, const Dictionary& recipe) {
        const int madeFor = recipe.getInt("equipSuitId");
        if (isNew ? madeFor != suitId : isNewSuitEquip(madeFor)) return;
        for (int place = 1; recipe.has("materialSeriesId" + std::to_string(place)); ++place)
            series.insert(recipe.getInt("materialSeriesId" + std::to_string(place)));
    });
    return series;
}
std::vector<int> QJEquipmentController::getSuitBagMetas(int suitId) const {
    const std::set<int> series = getSeriesIdList(suitId);
    return heldGoods(kMaterial, [&](const ToolInfo& material) { return series.contains(material.seriesId); });
}
int QJEquipmentController::getSeriesMateCount(int series) const { return tools().getMateCntByType(series); }

// --- what the worn pieces give

void QJEquipmentController::makeEffectValue() {
    m_effects.clear();
    m_completeSuits.clear();
    std::map<int, std::set<int>> groupsWorn;          // of old sets
    std::map<int, std::map<int, int>> wornByQuality;  // of new ones
    for (auto& [uuid, piece] : m_owned) {
        if (!piece.isEquipped) continue;
        for (auto& [effect, value] : piece.attributes) m_effects[effect] += value;
        for (int part : piece.parts) {
            const QJEquipmentPartsInfo* record = getPartInfo(part);
            if (!record) continue;
            for (auto& [slot, values] : record->values)
                if (const auto* effects = findIn(record->effects, slot); effects && !values.empty() && values.front() > 0)
                    for (int effect : *effects) m_effects[effect] += values.front();
        }
        const QJEquipmentInfo* record = findIn(m_equipment, piece.itemId);
        const QJEquipSuitInfo* suit = record ? getSuitInfo(record->suitId) : nullptr;
        if (!suit || !suit->findItemId(piece.itemId)) continue;
        if (suit->isNew) ++wornByQuality[suit->id][record->color];
        for (auto& [group, items] : suit->groups)
            if (std::ranges::count(items, piece.itemId)) groupsWorn[suit->id].insert(group);
    }
    for (auto& [id, groups] : groupsWorn) {
        const QJEquipSuitInfo& suit = m_suits.at(id);
        if (groups.size() == suit.groups.size()) m_completeSuits.push_back(id);
        if (suit.isNew) {
            for (auto& [effect, bonus] : suit.bonuses)
                if (const float gain = forging::setBonus(bonus.byQuality, bonus.pieces, wornByQuality[id])) m_effects[effect] += gain;
        } else if (groups.size() == suit.groups.size()) {
            for (auto& [slot, value] : suit.values)
                if (const auto* effects = findIn(suit.effects, slot); effects && value > 0)
                    for (float effect : *effects) m_effects[int(effect)] += value;
        }
    }
}

float QJEquipmentController::getEquipEffect(int effect) const {
    const float* value = findIn(m_effects, effect);
    return value ? *value : 0;
}

std::vector<int> QJEquipmentController::getEquipAllEffectID() const {
    std::vector<int> effects;
    for (auto& [effect, value] : m_effects) effects.push_back(effect);
    return effects;
}

std::string QJEquipmentController::getEquipEffectName(int effect) {
    if (m_effectNames.empty())
        eachRecord("effect_stats", [this](int, const Dictionary& record) {
            for (auto& number : CCCommonUtils::splitString(record.getString("effect"), "|"))
                m_effectNames[toInt(number)] = record.getString("show");
        });
    const std::string* name = findIn(m_effectNames, effect);
    return name ? *name : written::count(effect);
}

void QJEquipmentController::updateEquipmentIsEquipped() {
    makeEffectValue();
    m_effectNames.clear();
}

// --- where a piece goes

int QJEquipmentController::placeFor(const std::map<int, int>& seriesWorn, int position, int series, int opened, bool isEighthOpen) {
    constexpr int kEighth = 8;
    if (position < forging::kFirstAccessory || position > kEighth) return position;
    std::vector<int> places{5, 6, 7};
    if (isEighthOpen) places.push_back(kEighth);
    const auto same = std::ranges::find_if(places, [&](int place) {
        const int* worn = findIn(seriesWorn, place);
        return worn && *worn == series;
    });
    if (same != places.end()) return *same;
    const auto free = std::ranges::find_if(places, [&](int place) { return !seriesWorn.contains(place); });
    return free == places.end() ? std::max(opened, forging::kFirstAccessory) : *free;
}

int QJEquipmentController::placeFor(const std::string& uuid, int opened) {
    const QJEquipmentInfo* record = getEquipmentInfoByUuid(uuid);
    if (!record) return -1;
    std::map<int, int> seriesWorn;
    for (auto& [place, worn] : getSelfEquipPosList()) seriesWorn[place] = getEquipmentInfoByUuid(worn)->seriesId;
    return placeFor(seriesWorn, record->position, record->seriesId, opened, isEighthOpen);
}
