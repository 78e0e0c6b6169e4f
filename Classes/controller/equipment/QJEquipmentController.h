#pragma once
// All that the client knows of equipment: the kinds, sets and parts of the configuration, the player's pieces, and what the worn ones give.
// Only the lord wears equipment; heroes' windows show the same outfit. Counts of materials are the item controller's.
//
// Requests answer what was sent, for a window's `busy`, `then` and `orElse`; null: not now, and the player was told why. The records follow
// the reply whatever has become of the window.
#include "records/equipment/EquipmentInfo.h"
#include <array>
#include <set>

class CommandBase;

class QJEquipmentController : public Ref {
public:
    using Uuids = std::vector<std::string>;
    using Worn = std::map<int, std::string>;  // by position: 1 weapon, 2 helmet, 3 armour, 4 boots, 5 to 7 accessories

    static QJEquipmentController* getInstance();
    static void purgeData();

    // --- from the server
    void initMateEquipmentKey(const Dictionary& switches);
    void retInitConf(const Dictionary& settings);
    bool retInitData(const Dictionary& reply, bool clearFirst);  // false: it tells of no equipment
    void parseEquip(const Dictionary& piece);
    void addEquip(const Array& pieces);  // goods of a chest, a pack...
    void parsePartsInfo(const Dictionary& record);

    // --- the configuration; null: there is none
    QJEquipmentInfo* getEquipmentInfoByItemId(int itemId);
    const QJEquipmentPartsInfo* getPartInfo(int itemId) const;
    const QJEquipSuitInfo* getSuitInfo(int suitId) const;
    bool isNewSuitEquip(int suitId) const;
    Dictionary* getSuitEquipData(const std::string& suitId) const;          // its windows' texts,
    Dictionary* getSuitEquipEffectData(const std::string& suitId) const;    // and those of its bonuses
    std::vector<Dictionary*> getSuitEquipDataList() const;                  // by the text of the id
    std::vector<int> findEquipmentsByType(int position, bool isNew) const;  // kinds to forge, the hardest to wear first

    // --- the player's pieces
    const EQUIP_ON_INFO* getEquipmentByUuid(const std::string& uuid) const;
    QJEquipmentInfo* getEquipmentInfoByUuid(const std::string& uuid);
    bool isEquippedByUuid(const std::string& uuid) const;
    Uuids findEquipmentsByType(int position) const;  // the best first
    Uuids getAllBagEquipments() const;
    Uuids getSuitBagEquipments(int suitId) const;                 // of a set without a record: all that belong to no new set
    Uuids getBagEquipments(const QJEquipmentInfo& record) const;  // of its kind, one of each quality
    Worn getSelfEquipPosList() const;
    std::string findOnEquipByIndex(int position) const;  // "": nothing worn there
    bool isSuitEquipped(int itemId) const;
    std::vector<int> getSuitEquipped(int suitId) const;  // item ids of the worn members
    bool isEighthOpen = false;
    std::string chosenPiece, chosenMaterial;  // in the wardrobe's lists

    // --- materials
    std::vector<int> getMetasList(int series) const;  // all grades, held or not
    std::vector<int> getPartsList(int series) const;
    std::set<int> getSeriesIdList(int suitId) const;     // what its pieces are made of
    std::vector<int> getSuitBagMetas(int suitId) const;  // held ones
    int getSeriesMateCount(int series) const;
    static int getMateBySeriesAndRank(int series, int rank) { return series + std::max(rank, 1) - 1; }

    // --- what the worn pieces give
    void makeEffectValue();
    float getEquipEffect(int effect) const;
    std::vector<int> getEquipAllEffectID() const;
    std::string getEquipEffectName(int effect);  // a text key

    // --- forging
    void checkEquipCanCrt(QJEquipmentInfo* record) const;
    std::array<int, 6> makeEquipmentPro(const std::vector<int>& materials) const;  // tenths of a per cent for each quality
    int forgeSeconds(const QJEquipmentInfo& record) const;                         // in the best Armory that stands
    CommandBase* startCreateEquipment(int makeId, const std::vector<int>& materials, bool instant);
    CommandBase* startFinishCrtEquip(const std::string& queueUuid);
    void retCancelMakeEquip(const Dictionary& reply);
    CommandBase* startDesEquipment(const std::string& uuid);
    CommandBase* startMaterialCreate(int materialId, bool isBatch);
    CommandBase* compoundParts(int partId, bool isBatch);

    // --- making materials
    CommandBase* makeMaterials(int itemId, int count, const std::string& suitId);
    CommandBase* cancelMaterial(int index);
    CommandBase* collectMaterial(const std::string& queueUuid);
    CommandBase* buyMaterialPlace();

    // --- wearing. What is worn at that position makes room.
    CommandBase* startPutOnEquipment(const std::string& uuid, int position);
    CommandBase* startTakeOffEquipment(const std::string& uuid);
    CommandBase* putOnAllEquipBySuitId(int suitId);
    CommandBase* putOffAllEquipBySuitId(int suitId);

    // Where a piece goes. `opened`: the position that the player has tapped, where an accessory goes if none is free; 0 or less for none.
    static int placeFor(const std::map<int, int>& seriesWorn, int position, int series, int opened, bool isEighthOpen);
    int placeFor(const std::string& uuid, int opened);

    // --- replies that two requests share
    void retMerged(const Dictionary& reply);
    void retSetChanged(const Dictionary& reply);

    int dpc = 2000;

    // --- for features to come; nobody uses these yet
    const QJEquipSuitInfo* getSuitEquipInfoByItemId(int itemId) const;
    bool isOpenEquipPart() const { return false; }  // nothing fits gems into equipment yet
    std::vector<int> getAllBagParts() const;
    std::vector<int> getAllBagPartsByColor(const std::vector<int>& colours, int condition) const;
    void updateEquipmentIsEquipped();  // another hero is in play

private:
    QJEquipmentController();
    void takeReply(const Dictionary& reply);  // counts, gold, power, the queue
    void setWorn(const std::string& uuid, bool isWorn);
    void wornChanged(const char* notice, const std::string& uuid);
    void showNewPiece(const Dictionary& reply);

    std::vector<int> m_forgeList;  // of the best quality
    std::map<int, QJEquipmentInfo> m_equipment;
    std::map<int, QJEquipmentPartsInfo> m_parts;
    std::map<int, QJEquipSuitInfo> m_suits;
    std::map<std::string, EQUIP_ON_INFO> m_owned;
    std::vector<int> m_completeSuits;
    std::map<int, float> m_effects;
    std::map<int, std::string> m_effectNames;
    std::map<std::string, CCSafeObject<Dictionary>> m_suitTexts, m_suitEffectTexts;
    std::vector<float> m_decline;
};
inline QJEquipmentController& equipment() { return *QJEquipmentController::getInstance(); }
