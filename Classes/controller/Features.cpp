/*
 * Collects the rows that features register and answers lookups by scene id, push name, init step,
 * window or feature. The tables keep pointers to the rows, not copies, so the arrays given to add
 * must live as long as the process. registerFeatures fills them once at start, before lookups can
 * find anything. Windows and pushes also get an owner, derived from the path of the source file
 * that added them.
 */
#include "Features.h"
#include "Ext/CCSafeNotificationCenter.h"
#include <algorithm>
#include <map>

namespace {
struct Tables {
    std::map<int, const SceneRow*> scenes;
    std::map<std::string, const PushRow*> pushes;
    // Keeps the order of registration, which the map by name loses. The views point into file
    // names from source_location or at a literal, so they stay valid.
    std::vector<std::pair<const PushRow*, std::string_view>> pushOwners;
    std::map<int, std::vector<const InitRow*>> initRows;
    std::vector<std::pair<const WindowRow*, const char*>> windows;  // each with the source that lists it
    std::vector<const LogoutRow*> logouts;
};
// Built on the first call, so it is ready for whichever file registers first.
Tables& tables() {
    static Tables all;
    return all;
}
}

// A later row with the same id replaces the earlier one.
void features::add(std::span<const SceneRow> rows) {
    for (auto& row : rows) tables().scenes[row.id] = &row;
}
// "Classes/view/troops/troopsFeature.cpp" is of "troops"; what the scenes open is the city's.
static std::string_view featureOf(std::string_view source) {
    // "view/" is tried first, and the last occurrence in the path counts.
    // "Classes/controller/world/x.cpp" gives "world"; for a file directly in the layer, the rest
    // is its own name: "Classes/controller/x.cpp" gives "x.cpp".
    for (const std::string_view layer : {"view/", "controller/"}) {
        const size_t found = source.rfind(layer);
        if (found == source.npos) continue;
        source.remove_prefix(found + layer.size());
        return source.substr(0, source.find('/'));
    }
    return "city";
}
// The default argument is evaluated where add is called, so the file with that call is the owner.
// A helper that wraps add would have to pass its caller on, or its own folder would own the rows.
void features::add(std::span<const PushRow> rows, std::source_location caller) {
    for (auto& row : rows) {
        tables().pushOwners.emplace_back(&row, featureOf(caller.file_name()));
        // A name may be registered once: emplace keeps the first row, and the assert stops a build
        // that has asserts on.
        bool fresh = tables().pushes.emplace(row.name, &row).second;
        assert(fresh);
        (void)fresh;
    }
}
void features::add(std::span<const NoticeRow> rows) {
    // Each row hears for itself, until the process ends.
    for (auto& row : rows) CCSafeNotificationCenter::getInstance()->add(new Ref, row.handle, row.name);
}
void features::add(std::span<const InitRow> rows) {
    for (auto& row : rows) tables().initRows[row.step].push_back(&row);
}
void features::add(std::span<const WindowRow> rows, std::source_location caller) {
    for (auto& row : rows) tables().windows.emplace_back(&row, caller.file_name());
}
void features::add(std::span<const LogoutRow> rows) {
    auto& all = tables().logouts;
    for (auto& row : rows) all.push_back(&row);
    // Sorted again after each add. The sort is stable, so rows of equal order stay in the order of
    // registration.
    std::stable_sort(all.begin(), all.end(), [](auto* a, auto* b) { return a->order < b->order; });
}

const SceneRow* features::scene(int id) {
    auto found = tables().scenes.find(id);
    return found == tables().scenes.end() ? nullptr : found->second;
}
const PushRow* features::push(const std::string& name) {
    auto found = tables().pushes.find(name);
    return found == tables().pushes.end() ? nullptr : found->second;
}
// An unknown step gets an empty list inserted, so the reference returned is valid for any number.
const std::vector<const InitRow*>& features::initRows(int step) { return tables().initRows[step]; }
std::vector<const WindowRow*> features::windows(std::string_view feature) {
    std::vector<const WindowRow*> rows;
    for (auto& [row, source] : tables().windows)
        if (feature.empty() || featureOf(source) == feature) rows.push_back(row);
    // Compares the text; comparing the bare name pointers would sort by address.
    std::sort(rows.begin(), rows.end(), [](auto* a, auto* b) { return std::string_view(a->name) < b->name; });
    return rows;
}
// Looks for the same row object, not an equal one: a copy of a registered row gives "".
const char* features::sourceOf(const WindowRow* wanted) {
    for (auto& [row, source] : tables().windows)
        if (row == wanted) return source;
    return "";
}
// A push whose owner has no windows is listed under "" only. If "troops" has a window, its pushes
// come with "troops"; if "mail" has none, pushes("mail") is empty and its rows come with "".
std::vector<const PushRow*> features::pushes(std::string_view feature) {
    std::vector<const PushRow*> rows;
    for (auto& [row, owner] : tables().pushOwners)
        if (windows(owner).empty() ? feature.empty() : owner == feature) rows.push_back(row);
    return rows;
}
void features::purgeForLogout() {
    for (auto* row : tables().logouts) row->purge();
}

// Declared here by hand, so no feature header is needed; a function that is listed but not defined
// shows up when linking.
void registerAccount();
void registerAlliance();
void registerAllianceEvents();
void registerAllianceServices();
void registerAllianceWar();
void registerBattle();
void registerBuildings();
void registerChat();
void registerCityScenes();
void registerCityViews();
void registerCityWindows();
void registerContests();
void registerDailyRewards();
void registerDownloads();
void registerEquipment();
void registerEvents();
void registerExploration();
void registerGameState();
void registerHeroes();
void registerHolidays();
void registerHud();
void registerItems();
void registerLoading();
void registerLord();
void registerLottery();
void registerMail();
void registerMarches();
void registerNetwork();
void registerPayment();
void registerPlatform();
void registerQuests();
void registerQueueWindows();
void registerReports();
void registerResearch();
void registerScripts();
void registerSocial();
void registerSpecialBuildings();
void registerStages();
void registerStore();
void registerKitSample();
void registerToolkitSamples();
void registerToolkitWindows();
void registerTroops();
void registerTutorial();
void registerUpgrade();
void registerUtilities();
void registerWorld();

// One line a feature, sorted: first what all stand on, then those that build on it.
void registerFeatures() {
    static bool done = false;
    // The flag is set before the first call. A second pass would trip the assert on push names and
    // make each notice handler run twice.
    if (std::exchange(done, true)) return;
    registerBuildings();
    registerCityScenes();
    registerCityWindows();
    registerDownloads();
    registerGameState();
    registerHud();
    registerLoading();
    registerNetwork();
    registerPlatform();
    registerQueueWindows();
    registerScripts();
    registerSpecialBuildings();
    registerKitSample();
    registerToolkitSamples();
    registerToolkitWindows();
    registerUpgrade();
    registerUtilities();

    // The order of the calls matters to init rows of the same step and to logout rows of equal
    // order, which run as registered.
    registerAccount();
    registerAlliance();
    registerAllianceEvents();
    registerAllianceServices();
    registerAllianceWar();
    registerBattle();
    registerChat();
    registerCityViews();
    registerContests();
    registerDailyRewards();
    registerEquipment();
    registerEvents();
    registerExploration();
    registerHeroes();
    registerHolidays();
    registerItems();
    registerLord();
    registerLottery();
    registerMail();
    registerMarches();
    registerPayment();
    registerQuests();
    registerReports();
    registerResearch();
    registerSocial();
    registerStages();
    registerStore();
    registerTroops();
    registerTutorial();
    registerWorld();
}
