#include "FoodShopController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/utils/written.h"
#include "FunBuildController.h"
#include "cityHooks.h"
#include "commands/Request.h"
#include "engine/base/convert.h"
#include "records/GlobalData.h"

FoodShopController::FoodShopController() = default;
FoodShopController::~FoodShopController() = default;

FoodShopController* FoodShopController::getInstance() {
    static auto* const only = new FoodShopController();
    return only;
}

static double hoursOfServing() { return buildings().getBuildPara2ByType(buildingTypes::kDiner) / 3600.; }
static int foodSaved() { return int(hoursOfServing() * buildings().getBuildPara1ByType(buildingTypes::kDiner)); }

constexpr int kMealEnded = 20150820;
static void scheduleNotice(int id, double delay, const std::string& text, const char* kind) {
    constexpr int kDinerNotices = 9;
    CCDevice::cancelNotice(id);
    if (CCCommonUtils::isPushNotify(kDinerNotices)) CCDevice::pushNotice(id, int(std::clamp(delay, 0., 1e9)), text, "0", kind);
}

void FoodShopController::read(const Dictionary& state) {
    m_startTime = state.getDouble("startTime");
    m_endTime = state.getDouble("endTime");
    m_foodReduce = state.getInt("currCost");
    const double left = (m_endTime - GlobalData::shared()->getMarchTime()) / 1000;
    if (isInState() && foodSaved() > 0) scheduleNotice(kMealEnded, left, lang("78000015", written::count(foodSaved())), "21");
    scheduleNotice(
        20150821, left + toInt(CCCommonUtils::getPropById(std::to_string(buildingTypes::kDiner), "idle_time")), lang("78000016"), "22");
}

void FoodShopController::initData(const Dictionary& state) { read(state); }

void FoodShopController::parseData(const Dictionary& params) {
    if (params.has("errorCode")) {
        CCCommonUtils::flyHint("", "", lang("78000006"), 2);
        return;
    }
    read(params);
    CCCommonUtils::flyHint("", "", lang("78000020", CCCommonUtils::format("%.f", hoursOfServing()), written::count(foodSaved())), 1);
}

void FoodShopController::useFood(const std::string& uuid) {
    CommandBase* request = Request::make("build.consume.food.upgrade");
    request->setCheckType(kOncePerName);
    request->putParam("uuid", uuid);
    request->onReply([](const Dictionary& params) { getInstance()->parseData(params); });
    request->sendAndRelease();
}

void FoodShopController::clearFoodShop() {
    m_startTime = m_endTime = m_foodReduce = 0;
    setFoodShopBuild(nullptr);
}

void FoodShopController::setEndTime(double time) {
    m_endTime = time;
    if (!isInState()) CCDevice::cancelNotice(kMealEnded);
}

bool FoodShopController::isInState() const { return m_endTime > GlobalData::shared()->getMarchTime(); }
int FoodShopController::getCountDownTime() const {
    return int(std::clamp((m_endTime - GlobalData::shared()->getMarchTime()) / 1000, 0., 1e9));
}

void FoodShopController::setFoodShopBuild(Node* building) {
    if (Node* old = m_updateNode.get(); old && building) old->removeFromParent();
    m_updateNode = building ? cityHooks().addFoodShopNode(building) : nullptr;
}

Node* FoodShopController::getUpdateTouchNode() const {
    return m_updateNode.get() ? cityHooks().foodShopButton(m_updateNode.get()) : nullptr;
}
