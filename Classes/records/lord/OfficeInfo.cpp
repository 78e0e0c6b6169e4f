/*
 * Fills an office from a record. Name, tips and parameters change only if the record has them, so
 * a later record about the holder can leave them out.
 */
#include "OfficeInfo.h"
#include "Ext/utils/textUtils.h"
#include "engine/base/convert.h"
#include "records/fillRecord.h"

constexpr Field<OfficeInfo> officeFields[] = {
    SAME_NAMES(OfficeInfo, id, icon, uid, playerName, pic, abbr, picVer),
    {"appointTime", &OfficeInfo::appointTime, worldSeconds},
};

void OfficeInfo::parse(const Dictionary& dict) {
    fillRecord(*this, officeFields, dict);
    if (dict.has("name")) name = lang(dict.getString("name"));
    if (dict.has("tips")) tips = CCCommonUtils::splitString(dict.getString("tips"), ";");
    if (dict.has("param")) params = CCCommonUtils::splitString(dict.getString("param"), ";");
    // Both ends belong to the ranges: 216016 counts, 216017 doesn't.
    slave = (id >= 216009 && id <= 216016) || (id >= 222009 && id <= 222016);
}
