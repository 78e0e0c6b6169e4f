#include "ResourceInfo.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/utils/resourceUtils.h"
#include "notices.h"
#include "records/fillRecord.h"

constexpr Field<ResourceInfo> resourceFields[] = {SAME_NAMES(ResourceInfo, silver, food, wood, iron, stone, chip, diamond)};

void ResourceInfo::fill(const Dictionary& dict) {
    for (auto& field : resourceFields)
        if (!dict.getString(field.key).empty()) storeField(*this, field, dict.objectForKey(field.key));
}

void ResourceInfo::setResourceData(const Dictionary* dict) {
    if (!dict) return;
    for (const char* key : {"wood", "iron", "stone", "food"})
        if (dict->has(key)) CCCommonUtils::amountChange(key, dict->getInt(key));
    fill(*dict);
    postNotification(notice::resourcesChanged);
}
