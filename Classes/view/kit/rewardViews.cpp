#include "rewardViews.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/ToastView.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/game/FlyReward.h"
#include "Ext/GUI/levels.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/utils/written.h"
#include "TapArea.h"
#include "controller/core/RewardController.h"
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "engine/scene/director.h"

static std::string propertyOf(const Reward& reward, const char* key) {
    return reward.isThing() ? CCCommonUtils::getPropById(std::to_string(reward.id), key) : "";
}

std::string rewardName(const Reward& reward) {
    return reward.isThing() ? CCCommonUtils::getNameById(std::to_string(reward.id)) : rewarder().getNameByType(reward.type);
}

std::string rewardPicture(const Reward& reward) {
    constexpr const char* large[] = {"ui_wood_max.png", "ui_stone_max.png", "ui_iron_max.png", "ui_food_max.png"};
    if (reward.type >= Reward::kWood && reward.type <= Reward::kFood) return large[reward.type];
    return reward.isThing() ? CCCommonUtils::getIcon(std::to_string(reward.id)) : rewarder().getPicByType(reward.type, 0);
}

std::string rewardDescription(const Reward& reward) {
    const std::string key = propertyOf(reward, "description");
    return key.empty() ? "" : lang(key, written::count(toLong(propertyOf(reward, "para"))));
}

int rewardQuality(const Reward& reward) {
    if (!reward.isThing()) return reward.type == Reward::kGold ? 4 : 1;
    const int itemType = toInt(propertyOf(reward, "type"));
    constexpr int kMaterial = 7, kGem = 9;
    const int grade = toInt(propertyOf(reward, "color"));
    if (itemType == kGem) return std::max(0, (grade + 1) / 2 - 1);  // of twelve grades, two look the same
    return std::max(0, grade - (reward.type == Reward::kEquip || itemType == kMaterial));
}

// "" for all but speed-ups.
static std::string speedUpSpan(const Reward& item) {
    if (item.type != Reward::kGoods || propertyOf(item, "type") != "2") return "";
    const std::string para = propertyOf(item, "para");  // "0;0;300"
    return written::span(toLong(para.substr(para.rfind(';') + 1)));
}

std::string rewardInWords(const Reward& reward) {
    const std::string span = speedUpSpan(reward), name = rewardName(reward);
    return (span.empty() ? name : written::joined(name, span)) + " " + written::times(reward.count);
}

// --- a slot

ItemCell* ItemCell::create(const Reward& reward, float size, const ItemLook& look) {
    auto* cell = createNode<ItemCell>();
    cell->m_reward = reward;
    cell->m_size = size;
    cell->addPicture();
    if (look.gray) CCCommonUtils::setAllSpriteGray(cell, true);
    if (look.counted && reward.count != 0) cell->addCount(look.brief);
    if (look.named) {
        CCLabelVQ* name = addText(cell, "m_itemName", {0, -size / 2 - 2}, {.font = 18});
        name->setAnchorPoint({0.5f, 1});
        name->Label::setDimensions(size + 10, 40);
        name->Label::setAlignment(TextHAlignment::center, TextVAlignment::top);
        name->setString(rewardName(reward));
    }
    const Rect box(Vec2(size, size) / -2, {size, size});
    if (look.tapped) TapArea::over(cell, box, look.tapped);
    else if (look.tip) TapArea::over(cell, box, [cell, description = look.description] { cell->showTip(description); });
    return cell;
}

ItemCell* ItemCell::in(Node* holder, const Reward& reward, float size, const ItemLook& look) {
    ItemCell* cell = create(reward, size, look);
    putInMiddle(holder, cell, "m_item");
    return cell;
}

void ItemCell::addPicture() {
    for (auto [frame, share] : {std::pair(CCCommonUtils::getToolBgByColor(rewardQuality(m_reward)), 1.f), {rewardPicture(m_reward), 0.84f}})
        addChild(CCCommonUtils::setSpriteMaxSize(CCLoadSprite::createSprite(frame, true), int(m_size * share), true));

    // Packs of one kind share a picture: what one holds tells them apart.
    const int itemType = m_reward.type == Reward::kGoods ? toInt(propertyOf(m_reward, "type")) : 0;
    const long long amount = itemType == 3 || itemType == 6 ? toLong(propertyOf(m_reward, "para")) : 0;
    const std::string size = amount > 0 ? written::brief(amount) : speedUpSpan(m_reward);
    if (size.empty() || m_size < 56) return;
    const float height = std::clamp(m_size * 0.24f, 17.f, 26.f);
    addPlate(this, "BG_quatnity.png", {{4 - m_size / 2, m_size / 2 - 4 - height}, {m_size - 8, height}})->setOpacity(170);
    const TextLook look{height - 3, palette::amber, 0.5f, m_size - 14};
    addText(this, "m_itemSize", {0, m_size / 2 - 4 - height / 2}, look)->setString(size);
}

void ItemCell::addCount(bool brief) {
    const float font = std::clamp(m_size * 0.24f, 16.f, 24.f);
    addText(this, "m_itemCount", {m_size / 2 - 7, font / 2 + 5 - m_size / 2}, {.font = font, .anchor = 1, .max = m_size - 12})
        ->setString(m_reward.count < (brief ? 1000 : 100000) ? written::count(m_reward.count) : written::brief(m_reward.count));
}

namespace {
// A child of what the tip is about: leaves the screen with it.
struct TipEnd : Node {
    WeakObject<Node> tip;
    void onExit() override {
        if (Node* shown = tip.get()) shown->removeFromParent();
        Node::onExit();
    }
};
}

ToastView* showTipAt(Node* thing, float height, const std::string& id, const std::string& name, const std::string& description) {
    Node* level = levelNode(kTipLevel);
    if (!level) return nullptr;
    auto* tip = ToastView::create(id, thing);
    tip->setNameAndDes(name, description);
    const Size box = tip->getContentSize(), screen = Director::getInstance()->getWinSize();
    const Vec2 top = thing->convertToWorldSpace({0, height / 2}), bottom = thing->convertToWorldSpace({0, -height / 2});
    const float x = std::clamp(top.x - box.width / 2, 8.f, screen.width - box.width - 8);
    tip->setPosition(level->convertToNodeSpace({x, top.y + box.height + 8 < screen.height ? top.y + 4 : bottom.y - box.height - 4}));
    level->addChild(tip);
    // What lies below it hears no tap on it, nor the second half of a double one.
    TapArea::over(tip, [tip] {
        popups().waitForPause(true);
        tip->removeFromParent();
    })->setSwallowsTouches(true);
    if (Node* before = thing->getChildByName("tipEnd")) before->removeFromParent();
    auto* end = createNode<TipEnd>();
    end->setName("tipEnd");
    end->tip = WeakObject<Node>(tip);
    thing->addChild(end);
    return tip;
}

void ItemCell::showTip(std::string description) {
    if (description.empty()) description = rewardDescription(m_reward);
    showTipAt(this,
              m_size,
              std::to_string(m_reward.id),
              rewardName(m_reward),
              description.empty() ? written::count(m_reward.count) : description);
}

// --- a line

RewardRow* RewardRow::create(const Reward& reward, Size size) {
    RewardRow* row = create();
    row->setCellSize(size);
    row->setData(reward);
    return row;
}

void RewardRow::setCellSize(Size size) {
    setContentSize(size);
    const float middle = size.height / 2, font = size.height < 60 ? 20 : 22;
    addPlate(this, "list_cell_bg1.png", {{0, 2}, {size.width, size.height - 4}});
    addChild(m_picNode = Node::create());
    m_picNode->setPosition(middle + 4, middle);
    m_nameLabel = addText(this, "m_nameLabel", {size.height + 12, middle}, {.font = font, .max = size.width * 0.72f - size.height - 20});
    m_numLabel = addText(this, "m_numLabel", {size.width - 16, middle}, {font, palette::amber, 1, size.width * 0.28f - 16});
}

void RewardRow::setData(const Reward& reward) {
    ItemCell::in(m_picNode, reward, getContentSize().height - 12, {.counted = false});
    m_nameLabel->setString(rewardName(reward));
    m_numLabel->setString(written::times(reward.count));
}

// --- many

static int columnsOf(size_t count, float width, const GridLook& look) {
    return std::max(1, look.oneLine ? int(count) : int((width + look.gap) / (look.size + look.gap)));
}

static float lineHeightOf(const GridLook& look) { return look.size + (look.item.named ? 40 : 0); }

float RewardGrid::heightOf(size_t count, float width, const GridLook& look) {
    const int columns = columnsOf(count, width, look), lines = (int(count) + columns - 1) / columns;
    return std::max(0.f, float(lines) * (lineHeightOf(look) + look.gap) - look.gap);
}

RewardGrid* RewardGrid::in(Node* area, const Rewards& rewards, const GridLook& look) {
    const Size room = area->getContentSize();
    const int count = int(rewards.size()), columns = columnsOf(count, room.width, look);
    const float step = look.size + look.gap;
    const Size whole(std::max(room.width, float(columns) * step - look.gap), heightOf(count, room.width, look));

    auto* grid = createNode<RewardGrid>();
    grid->m_rewards = rewards;
    putInMiddle(area, grid, "m_rewards");
    grid->setPosition(0, 0);
    Node* parent = grid;
    float top = room.height;
    if (room.height > 0 && (whole.width > room.width + 1 || (!look.oneLine && whole.height > room.height + 1))) {
        auto* view = ScrollView::create(room);
        top = look.oneLine ? room.height : whole.height;
        view->setDirection(look.oneLine ? ScrollView::horizontal : ScrollView::vertical);
        view->setContentSize({whole.width, top});
        view->setContentOffset({0, room.height - top});
        grid->addChild(parent = view);
    }
    for (int i = 0; i < count; ++i) {
        const int line = i / columns, inLine = std::min(columns, count - line * columns);
        const float left = look.centred ? (whole.width + look.gap - float(inLine) * step) / 2 : 0;
        ItemCell* cell = ItemCell::create(rewards[i], look.size, look.item);
        cell->setName("m_item" + std::to_string(i));
        cell->setPosition(left + float(i % columns) * step + look.size / 2,
                          top - float(line) * (lineHeightOf(look) + look.gap) - look.size / 2);
        parent->addChild(cell);
    }
    return grid;
}

void RewardGrid::fly() {
    std::vector<float> delays;
    for (size_t i = 1; i <= m_rewards.size(); ++i) delays.push_back(0.1f * float(i));
    std::ranges::shuffle(delays, randomSource());
    for (size_t i = 0; i < m_rewards.size(); ++i)
        FlyRewardPic::addFlyRewardAnim("goods", middleOf(findByName("m_item" + std::to_string(i))), rewardPicture(m_rewards[i]), delays[i]);
}
