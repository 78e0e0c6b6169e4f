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
    static constexpr Field<P> fields[] = {
        {"id", &P::id},
        {"item", &P::item},
        {"unit", &P::unit},
        {"title", &P::title},
        {"icon", &P::icon},
        {"advertise", &P::advertise},
        {"describe", &P::describe},
    };
    fillRecord(*this, fields, record);
}

MerchantToolInfo::MerchantToolInfo(const Dictionary& goods) {
    using M = MerchantToolInfo;
    static constexpr Field<M> fields[] = {
        {"itemId", &M::itemId},
        {"num", &M::num},
        {"itemNum", &M::itemNum},
        {"price", &M::price},
        {"priceType", &M::priceType},
        {"price_hot", &M::priceHot},
        {"color", &M::color},
        {"percent", &M::percent},
        {"type", &M::type},
    };
    fillRecord(*this, fields, goods);
    // So the best offer names its goods.
    if (const std::string both = goods.getString("goodsId"); both.find(';') != both.npos) {
        const auto parts = splitText(both, ";");
        itemId = toInt(parts[0]);
        itemNum = float(toInt(parts[1]));
    }
    if (itemId <= 10 && goods.has("itemId")) type = kResource;
}
