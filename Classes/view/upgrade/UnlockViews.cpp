/*
 * Finds the picture for an id and fills two small windows, one about a locked thing and one about
 * a thing that a level opens. Ranges of the numeric id decide nearly everything: which record or
 * frame gives the picture, and whether a soldier can be shown as an animated figure. For locked
 * things a table gives the layout and tells whether the texts come from the building's own records
 * or from the "unlock_picture" group. Ids that the table doesn't know still get a window, an empty
 * one that a touch closes.
 */
#include "UnlockViews.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/LocalController.h"
#include "UpgradeNeeds.h"
#include "controller/city/buildingFacts.h"
#include "engine/base/convert.h"
#include "engine/scene/director.h"
#include "records/city/buildingTypes.h"
#include "records/troops/soldierIds.h"

using namespace buildingTypes;
using CCCommonUtils::getPropById;

// The end is excluded: first 107900 with count 100 takes 107900 to 107999.
static bool among(const std::string& id, int first, int count) { return toInt(id) >= first && toInt(id) < first + count; }

std::string unlockPicture(const std::string& id) {
    if (among(id, 8600000, 1000)) return getPropById(id, "pic") + ".png";
    // What lies in neither range is taken for a building.
    if (!among(id, soldierIds::kInfantry, 3000)) return buildingPicture(toInt(id));
    // Traps have one picture for all their tiers.
    const std::string own = "ico" + id + ".png";
    // The id's own frame comes first; the icon named in its record serves when there is none.
    return CCLoadSprite::getSF(own) ? own : getPropById(id, "icon") + ".png";
}

// --- what is locked

constexpr struct Sealed {
    // Both ends belong to the range, so a row for a single id repeats it.
    int first, last;
    const char* layout;
    bool isBuilding;
} sealedThings[] = {
    {9992, 9996, "show9992TipDialog", false},
    {kWatchtower, kWatchtower, "show418000TipDialog", true},
    {kVehicleFactory, kVehicleFactory, "show424000TipDialog", true},
    {kArmory, kArmory, "show429000TipDialog", true},
    {kPrison, kPrison, "show461000TipDialog", true},
    {specialIds::kMerchant, specialIds::kMerchant, "show9990008TipDialog", false},
    {specialIds::kLottery, specialIds::kLottery, "show9990010TipDialog", false},
    {specialIds::kHelicopter, specialIds::kHelicopter, "show9990012TipDialog", false},
};

void Show424000TipView::bindLayout(const Layout& layout) { BIND_MEMBERS(m_sprBG, m_lockLabel, m_desLabel); }

bool Show424000TipView::init(int id) {
    auto thing = std::ranges::find_if(sealedThings, [id](const Sealed& row) { return id >= row.first && id <= row.last; });
    // An unlisted id loads no layout and binds no nodes, so this branch must return before
    // anything uses them.
    if (thing == std::end(sealedThings)) {
        PopupBaseView::init();
        setContentSize(Director::getInstance()->getWinSize());
        setModelLayerTouchCallback(live([this](Touch*) { closeSelf(); }));
        return true;
    }
    if (!load(thing->layout, {common(11), dozizedo(22), dozizedo(28)})) return false;
    closeOutside(m_sprBG);
    if (thing->isBuilding) initInforBuilding(id);
    else initInforNotBuilding(id);
    return true;
}

void Show424000TipView::initInforBuilding(int type) {
    m_desLabel->setString(lang(CCCommonUtils::getPropById(std::to_string(type), "destip")));
    // With no lock text the label keeps what the layout gave it.
    if (const std::string lock = lockOf(type); !lock.empty()) m_lockLabel->setString(lock);
}

void Show424000TipView::initInforNotBuilding(int id) {
    // An empty dictionary stands in when no entry matches, so the reads after the loop need no
    // null check.
    const Dictionary* thing = Dictionary::create();
    for (auto& [key, entry] : *LocalController::shared()->getGroupByKey("unlock_picture")) {
        if (CCCommonUtils::castDict(entry)->getInt("building_id") != id) continue;
        thing = CCCommonUtils::castDict(entry);
        break;
    }
    m_desLabel->setString(lang(thing->getString("destip")));
    m_lockLabel->setString(missingBuildingsText(thing->getString("building")));
}

// --- what a level opens

void UpgradeUnlockDetailView::bindLayout(const Layout& layout) { BIND_MEMBERS(m_iconNode, m_touchNode, m_bgNode, m_nameLable, m_desLable); }

bool UpgradeUnlockDetailView::init(const std::string& id, int mode) {
    // An empty id fails before any layout is loaded.
    if (id.empty() || !load("UpgradeUnlockDetail", {common(14), dozizedo(14), dozizedo(22), dozizedo(28)})) return false;
    if (mode == 1) CCLoadSprite::autoDoResourceByCommonIndex(106, this);
    const Size window = Director::getInstance()->getWinSize();
    m_bgNode->setPosition(window.width * 0.5f, window.height * 0.6f);
    closeOutside(m_touchNode);
    showPicture(id);
    m_nameLable->setString(lang(getPropById(id, "name")));
    m_desLable->setString(lang(getPropById(id, "description")));
    return true;
}

void UpgradeUnlockDetailView::showPicture(const std::string& id) {
    // Other things than troops get a still picture, drawn larger than a soldier's.
    if (!among(id, soldierIds::kInfantry, 3000)) return void(icon(m_iconNode, unlockPicture(id), 250));
    const std::string figure = getPropById(id, "icon");
    // Ids 107900 to 107999, and figures without a skeleton file, fall back to a still picture. Its
    // resources are loaded first, because unlockPicture() already looks for the frame.
    if (among(id, 107900, 100) || !VQSkeletonDataManager::shared()->isSkeletonExist("Spine/Soldier/" + figure + ".json", "")) {
        CCLoadSprite::autoDoResourceItemIcon(this);
        CCLoadSprite::autoDoResourceByCommonIndex(110, this);
        return void(icon(m_iconNode, unlockPicture(id), 170));
    }
    Node* soldier = CCCommonUtils::getIcoSoldierSpine(figure);
    soldier->setPosition(0, -125);
    soldier->setScale(0.5f);
    m_iconNode->addChild(soldier);
}
