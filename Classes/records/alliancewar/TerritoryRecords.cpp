#include "TerritoryRecords.h"
#include "Ext/utils/textUtils.h"
#include "records/alliance/AllianceRecords.h"
#include "records/fillRecord.h"
#include "records/world/worldGrid.h"

void AllianceTerritoryInfo::parseInfo(const Dictionary& dict) {
    using T = AllianceTerritoryInfo;
    static constexpr Field<T> fields[] = {
        {"allianceAbbr", &T::allianceAbbr},
        {"allianceName", &T::allianceName},
        {"cdTime", &T::cdTime},
        {"curDef", &T::curDef},
        {"level", &T::level},
        {"pic", &T::pic},
        {"pointId", &T::pointId},
        {"resType", &T::resType},
        {"stat", &T::stat},
        {"tItemId", &T::tItemId},
        {"tq", &T::tq},
        {"type", &T::type},
        {"uid", &T::uid},
    };
    uid = allianceAbbr = allianceName = pic = "";
    stat = resType = level = curDef = tq = pointId = 0;
    cdTime = 0;
    fillRecord(*this, fields, dict);
    if (dict.has("name")) name = dict.getString("name");
    else if (type == kTerritoryTile) name = territoryName(tItemId);
    else if (type == kAllianceResourceTile) name = lang("115477");
    hasOwner = dict.has("owner");
    fromServer = true;
    m_offEff = dict.getInt("effectStatus");
}

AllianceTerritoryEffectInfo::AllianceTerritoryEffectInfo(const Dictionary& record) {
    using E = AllianceTerritoryEffectInfo;
    static constexpr Field<E> fields[] = {
        {"description", &E::description},
        {"k1", &E::k1},
        {"k2", &E::k2},
        {"pic", &E::pic},
        {"sv1", &E::sv1},
        {"title", &E::title},
        {"tpye", &E::tpye},
        {"v1", &E::v1},
        {"v2", &E::v2},
    };
    fillRecord(*this, fields, record);
}
