#include "DozizedoSceneEx.h"
#include "Ext/CCLoadSprite.h"
#include "controller/city/cityVisit.h"
#include "controller/core/SceneController.h"
#include "controller/platform/SoundController.h"
#include "special/SpeBuild.h"

constexpr Vec2 kMiddle{2100, 1650};

constexpr struct {
    int first, last, type;
} islandSites[] = {
    {100, 105, buildingTypes::kChipWorks},
    {106, 106, buildingTypes::kMissileSilo},
    {107, 107, buildingTypes::kHireCamp},
    {108, 108, buildingTypes::kAirDefence},
    {110, 110, buildingTypes::kRescueStation},
};

int DozizedoSceneEx::typeOfSite(int site) {
    for (auto& row : islandSites)
        if (site >= row.first && site <= row.last) return row.type;
    return 0;
}

std::string DozizedoSceneEx::sitePicture(int site) const {
    return typeOfSite(site) ? fmt::format("pic{}_2.png", typeOfSite(site)) : "fudao_lock.png";
}

bool DozizedoSceneEx::init() {
    for (int sheet : {36, 200}) CCLoadSprite::autoDoResourceByCommonIndex(sheet, this);
    CCLoadSprite::autoDoResourceByDozizedoIndex(28, this);
    if (!DozizedoBaseScene::init({"DozizedoIsland_2", {3780, 3124}, buildingIds::kIsland, 20, 0.68f, 90})) return false;
    sceneSwitch().setPreSceneId(kIslandScene);
    onMoveToPos(kMiddle.x, kMiddle.y, kMoveCentre, 0, isTablet() ? 0.45f : 0.68f, true);
    if (Node* harbour = anchor("m_frame")) {
        Sprite* picture = CCLoadSprite::createSprite("fudao_008.png");
        picture->setAnchorPoint({});
        picture->setPosition(harbour->getPosition());
        getTopLayer()->addChild(picture, -1);
    }
    m_signBoard = SpeBuild::standOn(*this, specialIds::kSignToCity, anchor("m_billboardNode"));
    onTap(TapRank::signs, [this](Touch* touch) { return m_signBoard && m_signBoard->takeTap(touch); });
    sounds().playBGMusic("m_city");
    sounds().stopAllEffects();
    return true;
}

void DozizedoSceneEx::onEnter() {
    DozizedoBaseScene::onEnter();
    onUpdateInfo();
    cityVisit().cameraPlaced = true;
    onMoveToBuildAndOpen(std::exchange(cityVisit().islandBuilding, 0), kMoveAndOpen, 0.25f, true);
}

void DozizedoSceneEx::signboardCallBack() {
    if (!std::exchange(m_leaving, true)) goToCity();
}
