#pragma once
// The "method" of "user.equip", as both sides know it.
enum class EquipmentMethod {
    forge = 1,
    scrap = 2,
    mergeGems = 3,
    mergeMaterials = 4,
    wear = 7,
    takeOff = 8,
    collectPiece = 12,
    forgeNow = 13,
    buyPlace = 15,
    makeMaterial = 16,
    cancelMaterial = 18,
    collectMaterial = 19,
    wearSet = 20,
    takeOffSet = 21,
    makeMaterials = 22,
};
