/*
 * Holds the lord's talent tree, lets him spend points on it locally, and saves the result in one
 * request. The constructor reads the tree from the "endowment" configuration, and initController
 * fills in the server's levels. updateTalentLevel changes levels here alone; m_saved remembers
 * what the server has confirmed, and saveTalentData compares the two. Whenever levels are replaced
 * as a whole, makeEndowment must follow, because freePoints is stored and not derived on demand.
 */
#include "TalentController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalController.h"
#include "GeneralManager.h"
#include "commands/lord/GeneralCommands.h"
#include "engine/base/convert.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/lord/notices.h"

using CCCommonUtils::splitString;

static TalentController* s_talentController = nullptr;

TalentController* TalentController::getInstance() {
    if (!s_talentController) s_talentController = new TalentController;
    return s_talentController;
}
void TalentController::purgeData() {
    if (TalentController* old = std::exchange(s_talentController, nullptr)) old->release();
}

// Entries are split at "|", their parts at the given separator: "3;5|4;2" with ";" gives (3, 5)
// and (4, 2). Entries with fewer than two parts are dropped, and further parts ignored.
static std::vector<std::pair<int, int>> pairsIn(const std::string& text, const char* between) {
    std::vector<std::pair<int, int>> all;
    for (const std::string& entry : splitString(text, "|"))
        if (const auto parts = splitString(entry, between); parts.size() >= 2) all.emplace_back(toInt(parts[0]), toInt(parts[1]));
    return all;
}

TalentController::TalentController() {
    for (auto& [key, entry] : *LocalController::shared()->getGroupByKey("endowment")) {
        const Dictionary& record = *CCCommonUtils::castDict(entry);
        TalentInfo talent;
        talent.id = record.getInt("id");
        talent.levelMax = record.getInt("levelmax");
        talent.effect = record.getInt("effect");
        for (auto [id, level] : pairsIn(record.getString("open"), ";")) talent.open.push_back({id, level});
        talent.relation = pairsIn(record.getString("relation"), ",");
        // The first pair is the place; without any, it stays at 0, 0.
        if (const auto site = pairsIn(record.getString("site"), ","); !site.empty()) std::tie(talent.siteX, talent.siteY) = site[0];
        for (const std::string& value : splitString(record.getString("value"), ";")) talent.talentValues.push_back(toInt(value));
        talents[toInt(key.view())] = std::move(talent);
    }
}

std::map<int, int> TalentController::levels() const {
    std::map<int, int> learned;
    // Talents at level 0 are left out, so two results are equal exactly when the learned levels
    // are.
    for (auto& [id, talent] : talents)
        if (talent.level > 0) learned[id] = talent.level;
    return learned;
}

void TalentController::initController(const Dictionary& init) {
    // Unsaved levels must be picked out before the reset below. If the server knows level 2 and he
    // has reached 3 here, the 3 is put back afterwards.
    std::map<int, int> unsaved = levels();
    std::erase_if(unsaved, [this](auto& learned) { return learned.second == m_saved[learned.first]; });
    for (auto& [id, talent] : talents) talent.level = 0;
    eachDictionary(init.getArray("talent"), [this](const Dictionary& entry) {
        if (const auto talent = talents.find(entry.getInt("id")); talent != talents.end()) talent->second.level = entry.getInt("level");
    });
    // Taken before the unsaved levels return, so that saveTalentData still sees them as a change.
    m_saved = levels();
    for (auto [id, level] : unsaved) talents[id].level = level;  // the line was down while he learned
    makeEndowment();
}

void TalentController::makeEndowment() {
    totalPoints = freePoints = GeneralManager::endowmentOf(player().level);
    // Each level costs one point, whichever the talent: 12 points with talents at levels 3 and 4
    // leave 5.
    for (auto& [id, talent] : talents) freePoints -= talent.level;
}

bool TalentController::isOpen(const TalentInfo& talent) const {
    // A talent without conditions is open; one that needs an unknown talent stays closed.
    return std::ranges::all_of(talent.open, [this](const TalentInfo::Need& need) {
        const auto other = talents.find(need.id);
        return other != talents.end() && other->second.level >= need.level;
    });
}

bool TalentController::updateTalentLevel(int id) {
    const auto talent = talents.find(id);
    // Refuses unknown, complete and locked talents, and any when no points are left. Nothing has
    // changed by then, so false needs no undoing.
    if (talent == talents.end() || talent->second.level >= talent->second.levelMax || freePoints <= 0 || !isOpen(talent->second))
        return false;
    ++talent->second.level;
    --freePoints;
    postNotification(notice::talentsChanged, Integer::create(id));
    return true;
}

CommandBase* TalentController::saveTalentData() {
    const std::map<int, int> wanted = levels();
    if (wanted == m_saved) return nullptr;
    std::string text;
    // Sends all learned talents, not just the changed ones, in the order of their ids, for example
    // "12;3|15;1".
    for (auto [id, level] : wanted) text += (text.empty() ? "" : "|") + std::to_string(id) + ";" + std::to_string(level);
    auto* request = new Request("talent.save");
    request->with("talentData", text)->withHint();
    // The levels are captured as they were sent. Any learned while the request is under way stay
    // unsaved and go with the next one.
    request->onReply([wanted](const Dictionary&) { getInstance()->m_saved = wanted; });
    request->undo([] {  // as the server knows them
        TalentController& self = *getInstance();
        // The check with contains keeps operator[] from adding zero levels to m_saved, which would
        // then differ from levels() with nothing learned.
        for (auto& [id, talent] : self.talents) talent.level = self.m_saved.contains(id) ? self.m_saved[id] : 0;
        self.makeEndowment();
        postNotification(notice::talentsChanged);
    });
    return request;
}

CommandBase* TalentController::reSetTalentData(const std::string& itemUuid) {
    auto* request = new Request("talent.clear");
    request->with("goodsUid", itemUuid)->withHint();
    // Levels are cleared on the reply, not when asking. Clearing m_saved along with them leaves
    // saveTalentData nothing to send.
    request->onReply([usesItem = !itemUuid.empty()](const Dictionary& reply) {
        takeResetPrice(reply, usesItem);
        TalentController& self = *getInstance();
        for (auto& [id, talent] : self.talents) talent.level = 0;
        self.m_saved.clear();
        self.makeEndowment();
        postNotification(notice::talentsChanged);
    });
    return request;
}
