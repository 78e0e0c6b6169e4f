#include "services.h"
#include "Ext/CCDevice.h"
#include "Ext/GUI/SmallWidgets.h"
#include "Ext/GUI/SpriteEffects.h"
#include "Ext/GUI/ToastView.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/game/ConfirmDialogView.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/itemUtils.h"
#include "Ext/utils/resourceUtils.h"
#include "Ext/utils/uiUtils.h"
#include "controller/city/FunBuildController.h"
#include "controller/items/ToolController.h"
#include "controller/lua/luaHooks.h"
#include "controller/queue/QueueController.h"
#include "controller/troops/ArmyController.h"
#include "engine/base/convert.h"
#include "engine/host/json.h"
#include "engine/lua/script.h"
#include "engine/scene/director.h"
#include "records/GlobalData.h"
#include "records/data.h"
#include "records/lua/scriptTexts.h"
#include "records/troops/TroopState.h"
#include "view/hud/HudEntries.h"

using namespace CCCommonUtils;

// --- texts

std::string scriptServices::getLang(Text text, bool) {
    const auto parts = splitText(text, "|");
    if (parts.size() < 2) return lang(text);
    const auto arguments = splitText(parts[1], ",");
    return arguments.size() > 3 ? "" : langWith(parts[0], {arguments.begin(), arguments.end()});
}

std::string scriptServices::getPlayerCountryName() {
    const std::string locale = CCDevice::getLanguage();
    if (locale == "zh-Hant") return lang("TW");
    if (locale == "zh-Hans") return lang("CN");
    const size_t mark = locale.find('_') != locale.npos ? locale.find('_') : locale.find('-');
    return lang(mark == locale.npos ? locale : locale.substr(mark + 1));
}

std::string scriptServices::getObjectType(Ref* value) {
    if (dynamic_cast<String*>(value)) return "string";
    if (dynamic_cast<Array*>(value)) return "array";
    if (dynamic_cast<Dictionary*>(value)) return "dictionary";
    return dynamic_cast<Integer*>(value) ? "integer" : "NULL";
}

// --- what the player has

std::string scriptServices::getResData() {
    const ResourceInfo& stock = data().resourceInfo;
    return fmt::format(R"({{"wood":{},"iron":{},"food":{},"stone":{}}})", stock.wood, stock.iron, stock.food, stock.stone);
}

std::string scriptServices::getHireQueueInfo() {
    const Dictionary* queue = queues().getHireArmyStateData();
    Value json = Value::map();
    if (queue->count() == 0) return json.toJson();
    json.set("uuid", queue->getString("uuid"));
    for (const char* key : {"qid", "startTime", "finishTime"}) json.set(key, queue->getLong(key));
    return json.toJson();
}

std::string scriptServices::getArmyInfoByArmyID(Text id) {
    const auto army = troopState().armyMap.find(id);
    return army == troopState().armyMap.end() ? "" : toJson(army->second, int(armies().getLoad(army->second, 1)));
}

std::string scriptServices::getBuildingInforByItemID(int type) {
    const FunBuildInfo* building = buildings().getBuildingInforByItemID(type);
    return building ? building->toJson() : "";
}

Dictionary* scriptServices::getGoodsInfo(Text id) {
    const ToolInfo& item = tools().getToolInfoById(toInt(id));
    return item.getCNT() > 0 ? item.toDic() : nullptr;
}

// --- pictures

static Sprite* fitted(const std::string& frame, int size) { return setSpriteMaxSize(CCLoadSprite::createSprite(frame, true), size, true); }

Sprite* scriptServices::createGoodsIcon(Text id, int size) { return fitted(getIcon(id), size); }

static void addIcon(Node* node, const std::string& id, Label* name, bool isEquipment, int groundSize, int iconSize) {
    constexpr int kLastResource = 9;
    if (!node) return;
    const int number = toInt(id);
    const bool isResource = !isEquipment && number <= kLastResource;
    const ToolInfo& item = tools().getToolInfoById(number);
    if (name) name->setString(isResource ? getResourceNameByType(number) : item.itemId ? item.getName() : getNameById(id));
    if (!isResource && !isEquipment) return CCCommonUtils::createGoodsIcon(number, node, Size(groundSize, groundSize));
    const std::string quality = getPropById(id, "color");
    const std::string ground = getToolBgByColor(isResource ? 2 : quality.empty() ? 1 : toInt(quality) - 1);
    for (auto& [frame, size] : {std::pair(ground, groundSize), {isResource ? getResourceIconByType(number) : getIcon(id), iconSize}}) {
        Sprite* picture = fitted(frame, size);
        picture->setPosition(size / 2.f, size / 2.f);
        node->addChild(picture);
    }
}
void scriptServices::addItemIcon(Node* node, Text id, Label* name) { addIcon(node, id, name, false, 52, 50); }
void scriptServices::addIconByType(Node* node, Text id, Label* name, int kind, int size) {
    if (kind == 0 || kind == 1) addIcon(node, id, name, kind == 1, std::min(size, INT_MAX - 10) + 10, size);
}

void scriptServices::addButtonLight(Node* node) {
    if (!node || !node->getParent()) return;
    Node* holder = Node::create();
    holder->setPosition(node->getPosition());
    holder->addChild(ButtonLightEffect::create(node->getContentSize(), {255, 255, 255}));
    node->getParent()->addChild(holder);
}

void scriptServices::addSkeletonAnimation(Node* node, Text json, Text atlas, Text animation, float scale) {
    if (!node) return;
    VQSkeletonAnimation* figure = VQSkeletonAnimation::createWithFile(json, atlas, scale);
    node->addChild(figure);
    figure->setAnimation(0, animation, true);
}

Sprite* scriptServices::getPlayerCountryFlag(Node*) {
    Node* sheetHolder = Node::create();
    SpriteFrame* frame = CCLoadSprite::loadNationalFlag(player().countryFlag, sheetHolder);
    Sprite* flag = frame ? CCFlagWaveSprite::create(frame) : nullptr;
    if (!flag) return nullptr;
    flag->addChild(sheetHolder);
    flag->setAnchorPoint({0, 0});
    flag->setScale(0.5f);
    return flag;
}

Node* scriptServices::createButtonGoldExchange(Text offerId, Node* node) { return HudEntries::createButtonGoldExchange(offerId, node); }

// --- windows

// Its script hears each time it comes on screen.
template <class Base> class ScriptWindow : public Base {
public:
    void onShown() override { ScriptEngine::getInstance()->handler(this, ScriptEngine::shown)({this}); }
};

template <class Base, class... Args> static Node* makeWindow(Args... arguments) {
    auto* window = createNode<ScriptWindow<Base>>(arguments...);
    CCLoadSprite::setLoadResourceNode(window);
    return window;
}
Node* scriptServices::createPopupView() { return makeWindow<ArcPopupBaseView>(5, 1.f); }
Node* scriptServices::createPopupBaseView() { return makeWindow<PopupBaseView>(); }

void scriptServices::showConfirmDialog(int food, int wood, int iron, int stone, int money, int gold, Text tag, Text, Text, int chips,
                                       int diamonds) {
    ConfirmDialogView* dialog = ConfirmDialogView::create(food, wood, iron, stone, money, gold, nullptr);
    if (!dialog) return;
    dialog->luaTag = tag;
    dialog->addExtraRes(chips, diamonds);
    openDialog(dialog);
}

void scriptServices::showToastDescription(Text name, Node* anchor, Node* parent, Text title, Text description) {
    ToastView* toast = anchor && anchor->getParent() && parent ? ToastView::create(name, anchor) : nullptr;
    if (!toast) return;
    if (!title.empty() || !description.empty()) toast->setNameAndDes(title, description);
    Vec2 place = parent->convertToNodeSpace(anchor->getParent()->convertToWorldSpace(anchor->getPosition()));
    const float across = place.x / Director::getInstance()->getWinSize().width, shift = toast->getContentSize().width * 0.7f;
    place.x += across < 0.3f ? shift : across > 0.7f ? -shift : 0;
    toast->setPosition(place);
    parent->addChild(toast);
}
