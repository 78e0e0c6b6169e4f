/*
 * Fills item records from dictionaries through tables that pair each key with a member. The
 * merchant's row needs more: its goods may come as one text, and its type is settled last, from
 * the id.
 */
#include "ItemRecords.h"
#include "engine/base/convert.h"
#include "records/fillRecord.h"

void ToolCustomSkin::fill(const Dictionary& state) {
    using S = ToolCustomSkin;
    static constexpr Field<S> fields[] = {
        {"md5_inner", &S::md5Inner},
        {"effectart_inner", &S::effectartInner},
        {"md5_outer", &S::md5Outer},
        {"effectart_outer", &S::effectartOuter},
        {"md5_soldier", &S::md5Soldier},
        {"effectart_soldier", &S::effectartSoldier},
    };
    fillRecord(*this, fields, state);
}

void PropGuideInfo::fill(const Dictionary& record) {
    using P = PropGuideInfo;
    static constexpr Field<P> fields[] = {SAME_NAMES(P, id, item, unit, title, icon, advertise, describe)};
    fillRecord(*this, fields, record);
}

MerchantToolInfo::MerchantToolInfo(const Dictionary& goods) {
    using M = MerchantToolInfo;
    static constexpr Field<M> fields[] = {
        SAME_NAMES(M, itemId, num, itemNum, price, priceType),
        {"price_hot", &M::priceHot},
        SAME_NAMES(M, color, percent, type),
    };
    fillRecord(*this, fields, goods);
    // So the best offer names its goods.
    if (const std::string both = goods.getString("goodsId"); both.find(';') != both.npos) {
        // "200201;5" gives item 200201, five of it; this replaces what the table put into itemId
        // and itemNum.
        const auto parts = splitText(both, ";");
        itemId = toInt(parts[0]);
        itemNum = float(toInt(parts[1]));
    }
    // Only a row that was sent with an itemId can turn into a resource here; one with goodsId
    // alone keeps its type.
    if (itemId <= 10 && goods.has("itemId")) type = kResource;
}
