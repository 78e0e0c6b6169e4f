/*
 * Fills a territory building and an effect from a Dictionary, through tables that pair members
 * with keys of the same name.
 */
#include "TerritoryRecords.h"
#include "Ext/utils/textUtils.h"
#include "records/alliance/AllianceRecords.h"
#include "records/fillRecord.h"
#include "records/world/worldGrid.h"

void AllianceTerritoryInfo::parseInfo(const Dictionary& dict) {
    using T = AllianceTerritoryInfo;
    static constexpr Field<T> fields[] = {
        SAME_NAMES(T, allianceAbbr, allianceName, cdTime, curDef, level, pic, pointId, resType, stat, tItemId, tq, type, uid),
    };
    // These start afresh at each parse. tItemId and name aren't among them: without a "name" key,
    // a type other than the two below keeps the name it had.
    uid = allianceAbbr = allianceName = pic = "";
    stat = resType = level = curDef = tq = pointId = 0;
    cdTime = 0;
    fillRecord(*this, fields, dict);
    if (dict.has("name")) name = dict.getString("name");
    else if (type == kTerritoryTile) name = territoryName(tItemId);
    else if (type == kAllianceResourceTile) name = lang("115477");
    hasOwner = dict.has("owner");
    fromServer = true;
    // Read apart from the table because the key, "effectStatus", differs from the member's name.
    m_offEff = dict.getInt("effectStatus");
}

AllianceTerritoryEffectInfo::AllianceTerritoryEffectInfo(const Dictionary& record) {
    using E = AllianceTerritoryEffectInfo;
    static constexpr Field<E> fields[] = {SAME_NAMES(E, description, k1, k2, pic, sv1, title, tpye, v1, v2)};
    fillRecord(*this, fields, record);
}
