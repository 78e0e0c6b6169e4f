// What a step needs, what it wants built or trained, and which lessons begin by themselves.
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/LocalController.h"
#include "Ext/shorthands.h"
#include "GuideController.h"
#include "commands/core/smallCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/SceneController.h"
#include "controller/items/ToolController.h"
#include "controller/lord/GeneralManager.h"
#include "controller/platform/loadingRecords.h"
#include "controller/quests/QuestController.h"
#include "controller/queue/QueueController.h"
#include "controller/research/ScienceController.h"
#include "controller/troops/ArmyController.h"
#include "controller/world/WorldController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/scene/actions.h"
#include "records/city/CityState.h"
#include "records/city/buildingTypes.h"
#include "records/data.h"
#include "records/items/itemIds.h"
#include "records/lord/GeneralState.h"
#include "records/queue/queueTypes.h"
#include "records/stages/StageState.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/cropscene/special/RescueHelicopter.h"
#include "scene/world/WorldMapView.h"
#include "tutorialParts.h"
#include "view/heroes/heroes.h"
#include "view/kit/kit.h"
#include "view/queue/AcceleratePropsView.h"

// --- what a step needs: "build" and "science" are a type or an id times 1,000, and the least level

bool GuideController::checkRequirement(const std::string& id) {
    const auto of = [&id](const char* what) { return CCCommonUtils::getPropById(id, what); };
    // An empty amount asks for nothing. The first resource that falls short ends the check.
    for (auto [name, type] : {std::pair("wood", 0), {"food", 3}, {"iron", 2}, {"stone", 1}})
        if (const std::string amount = of(name); !amount.empty() && !CCCommonUtils::isEnoughResourceByType(type, toInt(amount)))
            return false;
    // Wider than int because of the factor: an id such as 400000005 becomes 400000005000. Dividing
    // by 1,000 gives back the id, and the remainder is the level, so 400000003 means level 3 of
    // 400000. 0 asks for nothing.
    const long long build = toLong(of("build")), science = toLong(of("science"));
    if (build && buildings().getBuildLevelById(int(build / 1000)) < build % 1000) return false;
    return !science || sciences().getScienceLevel(int(science / 1000)) >= science % 1000;
}

// What a step chooses in the list of buildings; "": it is no such step.
static std::string choiceOf(const std::string& step) {
    const std::string key = CCCommonUtils::getPropById(step, "area");
    // "LI_400000" gives "400000". What follows the prefix has to make a number other than 0.
    return key.starts_with("LI_") && toInt(key.substr(3)) ? key.substr(3) : "";
}

static int siteFor(const std::string& type) {  // below 0: none is free
    constexpr int kUsual = 16;
    const DozizedoScene* city = DozizedoScene::shown();
    // Without a city on screen there is nothing to search, and the usual site is taken as free.
    return city ? city->findCanBuildTile(kUsual, type) : kUsual;
}

// --- what a lesson's first step says of it: it waits for all that it "awaits", and without what is "only" for, it is dropped

namespace {
struct Wish {
    std::string_view name;
    bool (*isMet)();
};
// The names that "awaits" and "only" may use. Each test runs when it is asked, so the answer
// follows the present state of the game.
constexpr Wish wishes[] = {
    {"builder", [] { return queues().canMakeItemByType(queueTypes::kBuilding, 1) != QUEUE_NONE; }},
    {"chapter", [] { return quests().canClaimChapter(); }},
    {"crate", [] { return tools().isHaveToolByID(itemIds::kWelcomeCrate); }},
    {"firstchapter", [] { return quests().chapterId == "1"; }},
    {"firstlevel", [] { return buildings().getMainCityLv() == 1; }},
    {"largeplot", [] { return siteFor(std::to_string(buildingTypes::kEmbassy)) >= 0; }},
    {"march", hasMarchLeft},
    {"nameless", [] { return player().chNameCount == 0; }},
    {"newtomap", [] { return !WorldMapView::isExplained(); }},
    {"nostage", [] { return !stageState().stageSelectMap.contains(1); }},
    {"promotion", [] { return !heroToPromote().empty(); }},
    {"soldiers", [] { return armies().getTotalFree() > 0; }},
    {"speedups", [] { return tools().getSPDItem(AcceleratePropsView::kBuilding) > 0; }},
    {"turretpoints", [] { return lordGeneral() && generals().canLearnNewItem(*lordGeneral(), abilityGroups::kTurrets); }},
    {"unbeaten", [] { return world().pveLevel == 0; }},
    {"upgrade", [] { return buildings().getFunbuildById(buildingIds::kHeadquarters)->state == buildingState::upgrading; }},
};

// A number is a building's type and least level: it stands, and could take a job.
bool isMet(const std::string& wish) {
    // A name makes no number and falls through to the table. 400002 splits into type 400000 and
    // level 2; the building must have that level, be in its normal state and have its queue free.
    if (const int least = toInt(wish)) {
        const int type = least / 100 * 100;
        return buildings().getBuildLevelById(type) >= least % 100 && buildings().isNormalStateBuildByType(type) &&
               queues().checkIsExistAndCanMake(type);
    }
    const auto known = std::ranges::find(wishes, wish, &Wish::name);
    // An unknown name counts as met, so a misspelt wish holds no lesson back. The same goes for an
    // empty one, so a lesson without the attribute passes.
    return known == std::end(wishes) || known->isMet();
}
bool isAllMet(const std::string& lesson, const char* attribute) {
    return std::ranges::all_of(CCCommonUtils::splitString(CCCommonUtils::getPropById(lesson, attribute), ";"), isMet);
}
}

bool hasWhatItAwaits(const std::string& lesson) { return isAllMet(lesson, "awaits"); }

bool isPointless(const std::string& lesson) {
    // "only" is read from the first step alone; the loop below looks at what the later steps are
    // about.
    if (!isAllMet(lesson, "only")) return true;
    constexpr int kLongest = 12;
    std::string step = lesson;
    // The limit of twelve steps also ends the walk if "next" leads round in a circle.
    for (int i = 0; i < kLongest && !step.empty(); ++i, step = CCCommonUtils::getPropById(step, "next")) {
        const std::string type = choiceOf(step);
        // As many of the type stand as its "num" allows, so the step could not be done.
        if (!type.empty() && buildings().getBuildNumByType(toInt(type)) >= toInt(CCCommonUtils::getPropById(type, "num"))) return true;
        const std::string area = CCCommonUtils::getPropById(step, "area");
        // Two more steps that have nothing left to teach: "UI_mail" for a player already in an
        // alliance, and a science that has been researched at least once.
        if (area == "UI_mail" && player().isInAlliance()) return true;
        if (area.starts_with("SC2_") && sciences().getScienceLevel(toInt(area.substr(4))) > 0) return true;
    }
    return false;
}

std::string GuideController::area() const {
    const std::string key = of("area");
    // "MC_XXX" stands for a site still to be found: the one that suits the building which the next
    // step chooses. It is searched anew at each call, so the answer can change once something is
    // built.
    return key == "MC_XXX" ? "MC_" + std::to_string(siteFor(choiceOf(of("next")))) : key;
}

// Whoever was cut off after he had built goes on behind that.
std::string GuideController::stepBehindBuilding() const {
    const std::string site = area(), type = choiceOf(of("next"));
    // A building's id is its type times 1,000 plus its site: type 400000 on "MC_5" is 400000005.
    // If none stands there, the player wasn't cut off behind it, and "" says so.
    if (type.empty() || !site.starts_with("MC_") || !buildings().getFunbuildById(toInt(type) * 1000 + toInt(site.substr(3)))) return "";
    std::string step = of("next");
    while (!step.empty() && !CCCommonUtils::getPropById(step, "area").starts_with("BC_")) step = CCCommonUtils::getPropById(step, "next");
    // The "BC_" step is skipped as well; the lesson goes on with the one after it.
    return CCCommonUtils::getPropById(step, "next");
}

int GuideController::getWillBuildItemId() {
    // Without a running step the remembered building is handed out once: a second call gets 0.
    if (m_step.empty()) return std::exchange(m_willBuild, 0);
    // The raw "area" will do, as its prefix is the same with "MC_XXX", and this spares the search
    // for a site.
    return of("area").starts_with("MC_") ? toInt(choiceOf(of("next"))) : 0;
}

bool GuideController::isFakePosition(int site) { return site == 10 && needGuide(); }

static int trainingSetting(const char* key, int otherwise) {
    const Dictionary* settings =
        LocalController::shared()->getGroupByKey("new_player_guide_settings", 6)->getDictionary("guide_training_time");
    // A missing dictionary or a negative number gives the fallback, while 0 is taken as set. The
    // group itself must exist.
    const int value = settings ? settings->getInt(key) : -1;
    return value < 0 ? otherwise : value;
}
int GuideController::getTrainNum() { return trainingSetting("k2", 10); }
int GuideController::getTrainTime() { return trainingSetting("k1", 3); }

void GuideController::checkSpeStepForRecord(int touch) {
    // The touch is added to the step's number, so touch 2 is recorded as 6074402.
    if (m_step == "6074400") CCCommonUtils::recordStep(std::to_string(6074400 + touch));
}

// The one on the trap works lures a horde to the city. It comes once on each device.
constexpr const char* kHasLured = "key_fort_zombie";
// Takes a type with or without its level, as the division drops the last two digits: 400005
// becomes 400000.
static bool isOfTraps(int building) { return building / 100 * 100 == buildingTypes::kTrapWorks; }
static bool mayCome(int building) { return !isOfTraps(building) || !settings().getBoolForKey(kHasLured); }

static void lureHorde(const std::string& lesson) {
    // Set before the request goes out, so the horde isn't asked for again even if the request
    // fails.
    settings().setBoolForKey(kHasLured, true);
    auto* request = new QuietCommand("get.zombie");
    if (const std::string zombie = CCCommonUtils::getPropById(lesson, "zombie"); !zombie.empty()) request->putParam("zombieId", zombie);
    // Gives up the request, which must not be used after this.
    request->sendAndRelease();
}

void prepareLesson(const std::string& lesson) {
    const int building = toInt(CCCommonUtils::getPropById(lesson, "para1"));
    // mayCome() has to be asked first, since lureHorde() sets the very flag that it reads.
    if (isOfTraps(building) && mayCome(building)) lureHorde(lesson);
}

// --- lessons that a building starts: items of the group "guide" with "open" 1, and in "para1" its type plus its level

static std::map<int, std::string> lessonsOfBuildings() {  // by "para1"; the first counts
    std::map<int, std::string> lessons;
    for (auto& [key, entry] : *LocalController::shared()->getGroupByKey("guide")) {
        const Dictionary& lesson = *CCCommonUtils::castDict(entry);
        // The key holds type and level in one number, so 400003 is the lesson for level 3 of type
        // 400000.
        if (lesson.getInt("open") == 1) lessons.emplace(lesson.getInt("para1"), lesson.getString("id"));
    }
    return lessons;
}

void GuideController::buildingUpdate(int id) {
    const FunBuildInfo* building = buildings().getFunbuildById(id);
    if (!building || !mayGuide()) return;
    const int type = buildingIds::typeOf(id), level = building->level;
    for (auto& [other, record] : cityState().buildingMap)
        if (other != id && buildingIds::typeOf(other) == type && record.level >= level) return;
    // Looked up for exactly this level; lessons of lower levels are not made up for here.
    if (mayCome(type)) willGuide(valueIn(lessonsOfBuildings(), type + level));
}

// The first district's freedom brings it.
static bool hasWayToLastLine() {
    return std::ranges::any_of(buildings().zoneExternals, [](auto& entry) {
        // Strictly below: the zone has to lie behind the one that is current now.
        return entry.second.build == "m_VAZNode" && entry.second.zone < buildings().currentZoneOrder;
    });
}

// Gathers the lessons whose occasion has already come: first by building, then chapter, tasks and
// two fixed ones. Whether a lesson still makes sense isn't asked here, and one named twice stays
// in twice.
std::vector<std::string> lessonsSoFar() {
    std::vector<std::string> lessons;
    for (auto& [building, lesson] : lessonsOfBuildings()) {
        const FunBuildInfo* highest = buildings().getFunbuildById(buildings().getMaxLvBuildByType(building / 100 * 100));
        // Unlike buildingUpdate(), this takes every level up to the highest: a building at 5
        // brings its lessons for 1 to 5. The lesson of the trap works drops out once the horde has
        // been lured.
        if (highest && highest->level >= building % 100 && mayCome(building)) lessons.push_back(lesson);
    }
    if (const Dictionary* chapter = quests().hasNextChapter ? quests().chapterRecord(quests().chapterId) : nullptr)
        lessons.push_back(chapter->getString("guide"));
    for (auto& task : quests().chapterTasks)
        if (task->state != QuestInfo::kOpen) lessons.push_back(task->guide);
    if (hasWayToLastLine()) lessons.push_back("71000750");
    if (RescueHelicopter::isInService()) lessons.push_back("71001200");
    // Chapters and tasks without a lesson have put in empty names; they go in one sweep.
    std::erase(lessons, "");
    return lessons;
}

// It is about the trap works: whoever has none is led there first.
bool GuideController::startFortGuide(const std::string& step) {
    const int works = buildings().getBuildLevelById(buildingTypes::kTrapWorks);
    // A level of 0 means that no trap works stand. False leaves everything untouched, so the
    // caller can go another way.
    if (step.empty() || !mayGuide() || !works || !mayCome(buildingTypes::kTrapWorks)) return false;
    // This uses up the one visit per device, so a later call returns false. It comes after all the
    // checks, or a refused start would waste it.
    lureHorde(step);
    wantGuide(step);
    return true;
}
