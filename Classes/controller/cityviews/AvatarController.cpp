#include "AvatarController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalController.h"
#include "controller/download/DynamicResourceController.h"
#include "controller/items/ToolController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "records/city/notices.h"
#include "records/core/EffectState.h"
#include "records/core/effectIds.h"
#include "records/data.h"
#include "records/fillRecord.h"

static CCSafeObject<AvatarController> s_instance;
AvatarController* AvatarController::getInstance() {
    if (!s_instance) s_instance = CCSafeObject<AvatarController>::adopt(new AvatarController());
    return s_instance;
}
void AvatarController::purgeData() { s_instance = nullptr; }

bool AvatarInfo::isResOk() const {
    const bool hasCity = artPacks().checkMainCityResource(innerName, md5Inner, true);
    return artPacks().checkMainCityResourceNimb(outerName, md5Out) && hasCity;
}

AvatarController::AvatarController() {
    for (auto& [id, entry] : *LocalController::shared()->getGroupByKey("skin")) {
        const Dictionary& row = *CCCommonUtils::castDict(entry);
        const ToolInfo& item = tools().getToolInfoById(row.getInt("itemid"));
        const Dictionary& state = *LocalController::shared()->getObjectByKey(item.para1);
        const auto texts = CCCommonUtils::splitString(item.para, ";");
        const bool isSkin = item.type == ToolInfo::kCitySkin || (item.type2 == ToolInfo::kSkin && state.getInt("type2") == ToolInfo::kSkin);
        if (!item.itemId || !isSkin) continue;
        AvatarInfo& look = m_looks.emplace_back();
        look.itemId = item.itemId;
        look.statusId = toInt(item.para1);
        look.icon = item.icon;
        look.name = texts.size() < 2 ? item.name : texts[0];
        look.description = item.description;
        look.ownDescription = texts.size() < 2 ? item.description : texts[1];
        look.duration = item.para2;
        look.innerName = state.getString("effectart_inner");
        look.md5Inner = state.getString("md5_inner");
        look.outerName = state.getString("effectart_outer");
        look.md5Out = state.getString("md5_outer");
        look.price = int(item.price);
        look.isShow = row.getInt("display") == 1;
        look.isForever = state.getInt("everlasting") == 1;
        look.giftId = row.getString("giftid");
    }
}

bool AvatarController::initWardrobeData(const Dictionary& reply) {
    const Array* skins = reply.getArray("skin_array");
    if (!skins) return false;
    m_wardrobe.clear();
    constexpr double kYear = 365 * 86400;  // what lasts longer counts as for good
    eachDictionary(skins, [this](const Dictionary& skin) {
        const int state = skin.getInt("skinId");
        const AvatarInfo* look = getAvatarInfoByStatusId(state);
        const double sent = skin.getDouble("endTime"), end = data().changeTime(std::trunc(sent / 1000)), now = data().getWorldTime();
        const bool isForGood = sent < 0 || end > now + kYear || (look && look->isForever && end > now);
        if (!isForGood && end <= now) return;
        m_wardrobe.push_back({state, isForGood ? -1 : end, skin.getInt("isSelected") == 1});
    });
    return true;
}

const AvatarInfo* AvatarController::getAvatarInfoByGoodsId(int itemId) const { return firstWith(m_looks, itemId, &AvatarInfo::itemId); }
const AvatarInfo* AvatarController::getAvatarInfoByStatusId(int statusId) const {
    return firstWith(m_looks, statusId, &AvatarInfo::statusId);
}

int AvatarController::getActiveStatus() const {
    for (auto [state, end] : effectState().stateEndTimeMap)
        if ((end < 0 || end > data().getWorldTime()) && getAvatarInfoByStatusId(state)) return state;
    return stateIds::kPlainCity;
}

std::vector<const AvatarInfo*> AvatarController::store() const {
    std::vector<const AvatarInfo*> shown;
    for (const AvatarInfo& look : m_looks)
        if (look.isShow && look.isResOk()) shown.push_back(&look);
    return shown;
}

bool AvatarController::awaitsArt(bool ofWardrobe) const {
    return std::ranges::any_of(m_looks, [&](const AvatarInfo& look) {
        const bool isOwned =
            firstWith(m_wardrobe, look.statusId, &WardrobeInfo::statusId) || tools().getToolInfoById(look.itemId).getCNT() > 0;
        return (ofWardrobe ? isOwned : look.isShow) && !look.isResOk();
    });
}

std::vector<AvatarController::Piece> AvatarController::wardrobe() const {
    std::vector<Piece> pieces;
    for (const WardrobeInfo& owned : m_wardrobe)
        if (const AvatarInfo* look = getAvatarInfoByStatusId(owned.statusId);
            look && look->isResOk() && (owned.endTime < 0 || owned.endTime > data().getWorldTime()))
            pieces.push_back({look, owned.endTime});
    std::ranges::stable_sort(pieces, {}, [](const Piece& piece) { return std::pair(piece.endTime >= 0, -piece.look->itemId); });
    for (const AvatarInfo& look : m_looks)
        if (tools().getToolInfoById(look.itemId).getCNT() > 0 && look.isResOk()) pieces.push_back({&look, 0, true});
    if (!pieces.empty()) pieces.insert(pieces.begin(), Piece{});  // the plain city is a choice only beside others
    return pieces;
}

void SkinSeletCommand::onReply(const Dictionary& params) {
    looks().initWardrobeData(params);
    if (const Dictionary* effects = params.getDictionary("itemEffectObj")) tools().applyStates(*effects);
    tools().checkMaincityCustom();
    postNotification(notice::avatarPieceUsed);
}
