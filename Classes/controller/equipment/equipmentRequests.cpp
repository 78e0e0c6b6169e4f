// What the Armory and the wardrobe ask of the server.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "QJEquipmentController.h"
#include "commands/equipment/QJEquipmentCommand.h"
#include "controller/city/FunBuildController.h"
#include "controller/dailyrewards/PortActController.h"
#include "controller/items/ToolController.h"
#include "controller/queue/QueueController.h"
#include "engine/base/convert.h"
#include "records/city/notices.h"
#include "records/data.h"
#include "records/equipment/MaterialMakeInfo.h"
#include "records/equipment/forging.h"
#include "records/equipment/notices.h"
#include "records/fillRecord.h"
#include "records/queue/QueueState.h"
#include "records/queue/notices.h"
#include "records/store/VipUtil.h"

using enum EquipmentMethod;

static CommandBase* request(EquipmentMethod method) { return new QJEquipmentCommand(method); }
static CommandBase* sent(CommandBase* request) { return request->sendAndRelease(); }
static Array* arrayOf(const std::vector<int>& numbers) {
    Array* list = Array::create();
    for (int number : numbers) list->addObject(Integer::create(number));
    return list;
}

// Counts are always what the player has now.
void QJEquipmentController::takeReply(const Dictionary& reply) {
    if (const Dictionary* queue = reply.getDictionary("queue")) queues().addQueueInfo(*queue);
    const auto count = [](const Dictionary& item) { tools().addTool(item.getInt("itemId"), item.getInt("count")); };
    eachDictionary(reply.getArray("material"), count);
    eachDictionary(reply.getArray("part"), count);
    if (const Dictionary* item = reply.getDictionary("costItem")) count(*item);
    FunBuildController::setGold(reply, "gold");
    if (reply.has("equipPower")) player().equipPower = reply.getDouble("equipPower");
}

// --- forging

void QJEquipmentController::checkEquipCanCrt(QJEquipmentInfo* record) const {
    if (!record) return;
    record->canForge =
        std::ranges::all_of(record->materialNeeds, [this](auto& need) { return getSeriesMateCount(need.first) >= need.second; });
}

std::array<int, 6> QJEquipmentController::makeEquipmentPro(const std::vector<int>& materials) const {
    std::vector<int> qualities;
    for (int item : materials) qualities.push_back(tools().getToolInfoById(item).color);
    return forging::chances(qualities, m_decline);
}

int QJEquipmentController::forgeSeconds(const QJEquipmentInfo& record) const {
    const FunBuildInfo* armory = buildings().getFunbuildById(buildings().getMaxLvBuildByType(buildingTypes::kArmory));
    return forging::seconds(record.makeSeconds, armory ? armory->para1 : 0);
}

void QJEquipmentController::showNewPiece(const Dictionary& reply) {
    const Dictionary* piece = reply.getDictionary("equip");
    if (!piece) return;
    parseEquip(*piece);
    if (getEquipmentInfoByItemId(piece->getInt("equipId"))) postNotification(notice::pieceForged, String::create(piece->getString("id")));
}

CommandBase* QJEquipmentController::startCreateEquipment(int makeId, const std::vector<int>& materials, bool instant) {
    return sent(request(instant ? forgeNow : forge)
                    ->with("mataerialIds", arrayOf(materials))
                    ->with("makeId", makeId)
                    ->then([instant](const Dictionary& reply) {
                        equipment().takeReply(reply);
                        equipment().showNewPiece(reply);
                        if (instant) postNotification(notice::forgedAtOnce);
                        else postNotification(notice::forgingOver, Bool::create(false));
                    })
                    ->orElse([] { postNotification(notice::forgingOver, Bool::create(true)); }));
}

// The queue was freed when the player took the piece. Refused or lost, the job is still there.
static std::function<void()> putBack(const std::string& queueUuid) {
    const QueueInfo* queue = queues().getQueueInfoById(queues().getQueueQidByUuid(queueUuid));
    if (!queue) return [] {};
    return [job = *queue] {
        // The player tries again, no window does.
        (queueState().queueMap[job.qid] = job).autoFinish = false;
        postNotification(notice::queueAdded);
    };
}

CommandBase* QJEquipmentController::startFinishCrtEquip(const std::string& queueUuid) {
    return sent(request(collectPiece)
                    ->with("quuid", queueUuid)
                    ->then([](const Dictionary& reply) {
                        equipment().takeReply(reply);
                        equipment().showNewPiece(reply);
                    })
                    ->orElse(putBack(queueUuid)));
}

void QJEquipmentController::retCancelMakeEquip(const Dictionary& reply) {
    takeReply(reply);
    postNotification(notice::forgingCancelled);
}

CommandBase* QJEquipmentController::startDesEquipment(const std::string& uuid) {
    return sent(request(scrap)->with("equipId", uuid)->then([uuid](const Dictionary& reply) {
        equipment().m_owned.erase(uuid);
        Array* gains = Array::create();
        eachDictionary(reply.getArray("material"), [&](Dictionary& material) {
            gains->addObject(Dictionary::create());
            gains->getDictionary(gains->count() - 1)->setObject(&material, "value");
        });
        portActs().flyToolReward(gains, VipUtil::isActive());
        equipment().takeReply(reply);
        equipment().makeEffectValue();
        postNotification(notice::pieceScrapped);
    }));
}

static CommandBase* merge(EquipmentMethod method, const char* key, int item, bool isBatch) {
    return sent(request(method)->with(key, item)->with("isBatch", int(isBatch))->then([](const Dictionary& reply) {
        equipment().retMerged(reply);
    }));
}
void QJEquipmentController::retMerged(const Dictionary& reply) {
    takeReply(reply);
    postNotification(notice::piecesMerged);
}
CommandBase* QJEquipmentController::startMaterialCreate(int material, bool isBatch) {
    return merge(mergeMaterials, "materialId", material, isBatch);
}
CommandBase* QJEquipmentController::compoundParts(int part, bool isBatch) { return merge(mergeGems, "partId", part, isBatch); }

// --- making materials. The item controller keeps their queue.

static std::function<void()> madeAgain() {
    // Who showed the order draws what is true.
    return [] { postNotification(notice::materialMade); };
}

CommandBase* QJEquipmentController::makeMaterials(int itemId, int count, const std::string& suitId) {
    if (count < 1) return nullptr;
    std::string items = std::to_string(itemId);
    for (int i = 1; i < count; ++i) items += "|" + std::to_string(itemId);
    CommandBase* order = request(count > 1 ? EquipmentMethod::makeMaterials : makeMaterial)->with("itemId", items);
    if (count == 1) order->with("index", 0);
    return sent(order->with("suitId", suitId)->then([](const Dictionary& reply) { tools().retMakeTool(reply); })->orElse(madeAgain()));
}

CommandBase* QJEquipmentController::cancelMaterial(int index) {
    return sent(request(EquipmentMethod::cancelMaterial)
                    ->with("index", index)
                    ->then([](const Dictionary& reply) { tools().endCancelMakeTool(reply); })
                    ->orElse(madeAgain()));
}

CommandBase* QJEquipmentController::collectMaterial(const std::string& queueUuid) {
    return sent(request(EquipmentMethod::collectMaterial)
                    ->with("quuid", queueUuid)
                    ->then([](const Dictionary& reply) { tools().retGetMakeTool(reply); })
                    ->orElse(putBack(queueUuid)));
}

CommandBase* QJEquipmentController::buyMaterialPlace() {
    return sent(request(buyPlace)->with("index", 1)->then([](const Dictionary& reply) {
        materialMakeInfo().setData(reply);
        FunBuildController::setGold(reply, "gold");
        postNotification(notice::materialSlotBought);
    }));
}

// --- wearing

void QJEquipmentController::setWorn(const std::string& uuid, bool isWorn) {
    const auto piece = m_owned.find(uuid);
    if (piece == m_owned.end()) return;
    piece->second.isEquipped = isWorn;
    if (!isWorn) piece->second.heroId.clear();
}

void QJEquipmentController::wornChanged(const char* notice, const std::string& uuid) {
    makeEffectValue();
    postNotification(notice, uuid.empty() ? nullptr : String::create(uuid));
    postNotification(notice::powerGained);
    popups().waitForPause();  // the button for the opposite comes up there
}

constexpr const char* kWearer = "1";  // the lord
static std::function<void()> wearingFailed() {
    return [] { postNotification(notice::wearingOver); };
}

CommandBase* QJEquipmentController::startPutOnEquipment(const std::string& uuid, int position) {
    constexpr int kEighth = 8;
    if (position < 1 || position > kEighth || (position == kEighth && !isEighthOpen)) return nullptr;
    if (const QJEquipmentInfo* record = getEquipmentInfoByUuid(uuid); record && player().level < record->heroLevelLimit) {
        CCCommonUtils::flyHint("", "", lang("77100063"), 2, 3);
        return nullptr;
    }
    const std::string old = findOnEquipByIndex(position);
    return sent(request(wear)
                    ->with("equipId", uuid)
                    ->with("oldEquipId", old)
                    ->with("heroId", toInt(kWearer))
                    ->then([uuid, old](const Dictionary& reply) {
                        if (equipment().m_owned.contains(uuid)) {
                            equipment().setWorn(old, false);
                            equipment().setWorn(uuid, true);
                            if (const Dictionary* piece = reply.getDictionary("equip")) equipment().parseEquip(*piece);
                            equipment().takeReply(reply);
                            equipment().wornChanged(notice::piecePutOn, uuid);
                        }
                        postNotification(notice::wearingOver);
                    })
                    ->orElse(wearingFailed()));
}

CommandBase* QJEquipmentController::startTakeOffEquipment(const std::string& uuid) {
    return sent(request(takeOff)
                    ->with("equipId", uuid)
                    ->with("heroId", toInt(kWearer))
                    ->then([uuid](const Dictionary& reply) {
                        if (equipment().m_owned.contains(uuid)) {
                            equipment().setWorn(uuid, false);
                            equipment().takeReply(reply);
                            equipment().wornChanged(notice::pieceTakenOff, uuid);
                        }
                        postNotification(notice::wearingOver);
                    })
                    ->orElse(wearingFailed()));
}

static CommandBase* changeSet(EquipmentMethod method, int suitId) {
    return sent(request(method)->with("suitId", suitId)->with("heroId", toInt(kWearer))->withSpinner()->then([](const Dictionary& reply) {
        equipment().retSetChanged(reply);
    }));
}
void QJEquipmentController::retSetChanged(const Dictionary& reply) {
    for (const char* key : {"undress", "dress"})
        if (const Array* pieces = reply.getArray(key)) addEquip(*pieces);
    takeReply(reply);
    wornChanged(notice::piecePutOn, "");
}
CommandBase* QJEquipmentController::putOnAllEquipBySuitId(int suitId) { return changeSet(wearSet, suitId); }
CommandBase* QJEquipmentController::putOffAllEquipBySuitId(int suitId) { return changeSet(takeOffSet, suitId); }
