#include "GCMRewardController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/game/FlyReward.h"
#include "Ext/GUI/levels.h"
#include "Ext/shorthands.h"
#include "Ext/utils/written.h"
#include "commands/Request.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/core/GameController.h"
#include "controller/core/RewardController.h"
#include "controller/items/ToolController.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"
#include "records/core/namedRewards.h"
#include "records/core/notices.h"
#include "records/fillRecord.h"
#include "records/lord/GeneralState.h"

struct NamedTotal {
    const char* kind;
    int type;
};
constexpr NamedTotal namedTotals[] = {{"money", Reward::kSilver},
                                      {"wood", Reward::kWood},
                                      {"food", Reward::kFood},
                                      {"iron", Reward::kIron},
                                      {"stone", Reward::kStone},
                                      {"gold", Reward::kGold},
                                      {"chip", Reward::kChip},
                                      {"diamond", Reward::kDiamond}};

static const char* flyKindOf(int type) {
    const auto total = std::ranges::find(namedTotals, type, &NamedTotal::type);
    return total == std::end(namedTotals) ? nullptr : total->kind;
}

static void addFlight(Array* list, const char* kind, int value) {
    list->addObject(String::create(kind));
    list->addObject(Integer::create(value));
}

static void addGenerals(const Array* generals, Array* list, bool apply) {
    eachDictionary(generals, [&](const Dictionary& general) {
        if (apply) generalState().generalMap[general.getString("uuid")] = *GeneralInfo::create(general);
        addFlight(list, "general", general.getInt("generalId"));
    });
}

GCMRewardController* GCMRewardController::getInstance() { return &GlobalData::state<GCMRewardController>(); }

Array* GCMRewardController::retReward(const Dictionary& totals, bool apply) {
    Array* list = Array::create();
    if (totals.getString("errorCode") == "E100049") confirm(lang("E100049"), [] { game().updateVersion(); });
    if (totals.has("errorCode")) return list;

    for (const auto& [kind, type] : namedTotals) {
        if (!totals.has(kind)) continue;
        addFlight(list, kind, totals.getInt(kind) - *rewarder().amount(type));
        if (apply) rewarder().setTotal(type, totals.getInt(kind));
    }
    if (apply && list->count()) postNotification(notice::resourcesChanged);
    eachDictionary(apply ? totals.getArray("goods") : nullptr, [](const Dictionary& item) {
        tools().addTool(item.getInt("itemId"), item.getInt("count"), item.getString("uuid"), item.getDouble("vanishTime"));
    });
    addGenerals(totals.getArray("general"), list, true);
    eachDictionary(totals.getArray("equip"), [&](const Dictionary& piece) { addFlight(list, "equip", piece.getInt("itemId")); });
    return list;
}

Array* GCMRewardController::retReward2(const Array* rewards, bool fly) {
    Array *list = Array::create(), *items = Array::create();
    if (!rewards || !rewards->count()) return list;
    eachDictionary(rewards, [&](const Dictionary& reward) {
        const int type = reward.getInt("type");
        if (const char* kind = type == Reward::kExp ? "exp" : flyKindOf(type)) {
            if (reward.has("total")) rewarder().setTotal(type, reward.getInt("total"));
            addFlight(list, kind, reward.getInt("value"));
        } else if (Dictionary* item = reward.getDictionary("value"); item && type == Reward::kGoods) {
            items->addObject(withGains(Array::create({item}))->objectAtIndex(0));
            tools().addTool(item->getInt("itemId"), item->getInt("count"), item->getString("uuid"));
        } else if (type == Reward::kGeneral) {
            addGenerals(reward.getArray("general"), list, true);
        }
    });
    postNotification(notice::resourcesChanged);
    if (fly) {
        flyToolReward(items);
        flyReward(list);
    }
    return list;
}

Array* GCMRewardController::getFlyArr(const Array* rewards) const {
    Array* list = Array::create();
    eachDictionary(rewards, [&](const Dictionary& reward) {
        const int type = reward.getInt("type");
        if (const char* kind = flyKindOf(type)) addFlight(list, kind, reward.getInt("value"));
        else if (type == Reward::kGoods) list->addObject(reward.getDictionary("value"));
        else if (type == Reward::kGeneral) addGenerals(reward.getArray("general"), list, false);
    });
    return list;
}

Array* GCMRewardController::withGains(const Array* items) const {
    Array* copies = Array::create();
    eachDictionary(items, [&](const Dictionary& item) {
        auto* copy = autoreleased(new Dictionary(item));
        copy->set("rewardAdd", amountGained(item));
        copies->addObject(copy);
    });
    return copies;
}

std::string GCMRewardController::getPicByType(const std::string& kind, int value) const {
    if (kind == "general") return CCCommonUtils::getGeneralPicById(std::to_string(value));
    if (kind == "equip") return CCCommonUtils::getIcon(std::to_string(value));
    if (kind == "exp") return rewarder().getPicByType(Reward::kExp, value);
    const auto total = std::ranges::find_if(namedTotals, [&](const NamedTotal& each) { return kind == each.kind; });
    return total == std::end(namedTotals) ? "" : rewarder().getPicByType(total->type, 0);
}

// --- what waits for who comes back

void GCMRewardController::initGCMRewardData(const Dictionary& init) {
    waiting.clear();
    eachDictionary(init.getArray("pushActivity"), [this](const Dictionary& reward) {
        waiting.push_back({reward.getString("actId"),
                           reward.getString("title"),
                           reward.getString("contents"),
                           namedRewardsOf(reward.getString("reward"))});
    });
}

CommandBase* GCMRewardController::sendReward(const std::string& actId) {
    CommandBase* request = Request::make("activity.accept.reward");
    request->with("actId", actId)->withHint();
    request->onReply([actId](const Dictionary& reply) {
        std::erase_if(getInstance()->waiting, [&](const GCMRewardInfo& reward) { return reward.actId == actId; });
        getInstance()->retReward2(reply.getArray("reward"), true);
    });
    return request;
}

// --- flights

void GCMRewardController::takeOff(int count, bool reopen) {
    m_flying += count;
    m_reopen = reopen;
}

void GCMRewardController::aniComplete() {
    if (--m_flying > 0) return;
    m_flying = 0;
    if (std::exchange(m_reopen, false)) ChatServiceNative::showChannelListFrom2dx(false);
}

void GCMRewardController::flyReward(const Array* list, bool reopen) {
    Node* level = levelNode(kDialogLevel);
    if (!level || !list || list->count() < 2) return;
    takeOff(int(list->count() / 2), reopen);
    for (size_t i = 1; i < list->count(); i += 2) {
        const std::string kind = list->getString(i - 1);
        Node *node = Node::create(), *picture = Node::create();
        node->setName("flying reward");
        node->addChild(picture);
        icon(picture, getPicByType(kind, list->getInt(i)), 56);
        auto* label = CCLabelVQ::create(kind == "general" ? "" : " + " + written::count(kind == "equip" ? 1 : list->getInt(i)), 26);
        label->setColor(palette::green);
        label->setAnchorPoint({0, 0.5f});
        label->setPositionX(30);
        node->addChild(label);
        node->setPosition(Vec2(window()) / 2 - Vec2(50, 130 + 30 * i));  // below the items
        level->addChild(node, 1);
        node->runAction(
            Sequence::create(MoveBy::create(1, {0, 110}), CallAction::create([] { getInstance()->aniComplete(); }), RemoveSelf::create()));
    }
}

void GCMRewardController::flyToolReward(const Array* items, bool reopen) {
    constexpr int kInRow = 4;
    constexpr Vec2 kStep{100, 120};
    Node* level = levelNode(kDialogLevel);
    const Array* gains = withGains(items);
    const int count = int(gains->count()), lastRow = (count - 1) / kInRow;
    if (!level || count == 0) return;
    takeOff(count, reopen);
    const Vec2 middle = Vec2(window()) / 2;
    for (int i = 0; i < count; ++i) {
        const int row = i / kInRow, inThisRow = row < lastRow ? kInRow : count - lastRow * kInRow;
        const Vec2 place = middle + Vec2(kStep.x * (i % kInRow - (inThisRow - 1) / 2.f), kStep.y * (lastRow - row));
        const Dictionary& item = *gains->getDictionary(i);
        flyItemToHead(level, item.getString("itemId"), item.getInt("rewardAdd"), middle, place, [] { getInstance()->aniComplete(); });
    }
}
