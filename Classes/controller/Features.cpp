#include "Features.h"
#include <algorithm>
#include <map>

namespace {
struct Tables {
    std::map<int, const SceneRow*> scenes;
    std::map<std::string, const PushRow*> pushes;
    std::map<int, std::vector<const InitRow*>> initRows;
    std::vector<const WindowRow*> windows;
    std::vector<const LogoutRow*> logouts;
};
Tables& tables() {
    static Tables all;
    return all;
}
}

void features::add(std::span<const SceneRow> rows) {
    for (auto& row : rows) tables().scenes[row.id] = &row;
}
void features::add(std::span<const PushRow> rows) {
    for (auto& row : rows) {
        bool fresh = tables().pushes.emplace(row.name, &row).second;
        assert(fresh);
        (void)fresh;
    }
}
void features::add(std::span<const InitRow> rows) {
    for (auto& row : rows) tables().initRows[row.step].push_back(&row);
}
void features::add(std::span<const WindowRow> rows) {
    auto& all = tables().windows;
    for (auto& row : rows) all.push_back(&row);
    std::sort(all.begin(), all.end(), [](auto* a, auto* b) { return std::string_view(a->name) < b->name; });
}
void features::add(std::span<const LogoutRow> rows) {
    auto& all = tables().logouts;
    for (auto& row : rows) all.push_back(&row);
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
const std::vector<const InitRow*>& features::initRows(int step) { return tables().initRows[step]; }
const std::vector<const WindowRow*>& features::windows() { return tables().windows; }
void features::purgeForLogout() {
    for (auto* row : tables().logouts) row->purge();
}

void registerAccount();
void registerAlliance();
void registerAllianceServices();
void registerAllianceWar();
void registerBattle();
void registerBuildingJobs();
void registerBuildings();
void registerChat();
void registerCityScenes();
void registerCityViews();
void registerCityWindows();
void registerDownloads();
void registerEquipment();
void registerEventViews();
void registerEvents();
void registerExploration();
void registerGameState();
void registerHeroes();
void registerHud();
void registerItems();
void registerLoading();
void registerLord();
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
    if (std::exchange(done, true)) return;
    registerBuildingJobs();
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

    registerAccount();
    registerAlliance();
    registerAllianceServices();
    registerAllianceWar();
    registerBattle();
    registerChat();
    registerCityViews();
    registerEquipment();
    registerEventViews();
    registerEvents();
    registerExploration();
    registerHeroes();
    registerItems();
    registerLord();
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
