// The host: its start, the checks of the package, every call into the scripts, and their requests.
#include "LuaController.h"
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/DebugHelper.h"
#include "Ext/notices.h"
#include "Ext/tell.h"
#include "LuaPackage.h"
#include "commands/troops/ArmyCommands.h"
#include "commands/troops/HireArmyCommands.h"
#include "controller/chat/ChatController.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/gfx/texture.h"
#include "engine/host/files.h"
#include "engine/host/json.h"
#include "engine/layout/layout_file.h"
#include "engine/lua/script.h"
#include "engine/scene/node.h"
#include "luaHooks.h"
#include "records/GlobalData.h"
#include "records/events/ActivityEventObj.h"
#include "records/payment/StoreInfo.h"
#include "records/payment/notices.h"
#include "records/troops/UnitCost.h"

constexpr const char *kUpdateScript = "update_script/Main.lua", *kPackagedRoot = "lua_package";

LuaHooks& luaHooks() {
    static LuaHooks* hooks = new LuaHooks;
    return *hooks;
}

LuaController* LuaController::getInstance() {
    static LuaController* instance = new LuaController;
    return instance;
}

LuaController::LuaController() : m_replies(Dictionary::create()) {
    m_package = std::make_unique<LuaPackage>(LuaPackage::Surroundings{
        .writable = FileUtils::getInstance().getWritablePath(),
        .fetch = download,
        .later =
            [this, count = 0](float seconds, std::function<void()> step) mutable {
                Scheduler::getInstance().schedule(this, fmt::format("step {}", ++count), [step](float) { step(); }, 0, 0, seconds);
            },
        .hasSpace = CCDevice::hasEnoughSpace,
        .filesChanged =
            [this] {
                LayoutFile::forgetAll();
                TextureCache::getInstance().removeUnusedTextures();
                if (m_initialised) ScriptEngine::getInstance()->forgetModules();
            },
        .installed = [this] { changeUI(); },
    });
    m_startClientVersion = m_package->clientVersion();
    auto* bus = CCSafeNotificationCenter::getInstance();
    bus->addObserver(this, &LuaController::ChatNoticeInView, notice::windowOpened);
    bus->addObserver(this, &LuaController::ChatNoticeInSceen, notice::windowClosed);
}

LuaController::~LuaController() = default;

bool LuaController::initLua() {
    if (m_initialised) return true;
    ScriptEngine* scripts = ScriptEngine::getInstance();
    if (!scripts) return false;
    registerEngineClasses(*scripts);
    registerScriptBindings(*scripts);
    return m_initialised = true;
}

void LuaController::forgetPlayer() {
    clearChatNotice();
    m_replies->removeAllObjects();
    m_randItem = m_markedItem = nullptr;
    m_gifts.clear();
    m_paying = false;
}

// --- the package

// Whoever joins a server that he doesn't trust plays with the scripts of his own game, whatever edition that server has.
static void takeOwnEdition(LuaPackage& package) {
    const Value own =
        Value::parse(FileUtils::getInstance().getString(FileUtils::getInstance().getPackagedPath() + "server/packages/login.json"));
    const std::string md5 = own["luaCode_v3"].asString();
    static bool isTold = false;
    if (package.packageMd5 != md5 && !std::exchange(isTold, true))
        logWarn("this server has scripts of its own, which don't run: the game's do. If you trust whoever runs it, play with --trust");
    package.serverVersion = own["luaVersion_v3"].asString();
    package.packageMd5 = md5;
}

void LuaController::readLogin(const Dictionary& reply) {
    m_package->serverVersion = reply.getString("luaVersion_v3");
    m_package->packageMd5 = reply.getString("luaCode_v3");
    m_package->packageSize = reply.getInt("luaSize", m_package->packageSize);
    m_package->unzipSize = reply.getInt("luazipSize", m_package->unzipSize);
    if (isLuaOpen() && !takesForeignScripts()) takeOwnEdition(*m_package);
    // So that it is there when the first window wants it.
    if (isLuaOpen()) m_package->checkPackage();
}

bool LuaController::isLuaOpen() const { return m_package->isOpen(); }
std::string LuaController::getLuaPath() const { return m_package->root(); }

bool LuaController::canTranslate() {
    std::vector<int> version;
    for (std::string_view part : splitText(m_package->serverVersion, ".")) version.push_back(toInt(part));
    return initLua() && m_package->isCurrent() && !m_package->isBusy() && version.size() == 3 && version >= std::vector{1, 0, 53};
}

void LuaController::addLuaPath() {
    if (!initLua() || std::exchange(m_searchPathAdded, true)) return;
    ScriptEngine::getInstance()->addSearchPath(getLuaPath() + "/");
    ScriptEngine::getInstance()->addSearchPath("lua_package/");
    FileUtils::getInstance().addSearchPath(getLuaPath());
}

bool LuaController::checkLuaValid(const std::string& type, const std::string& md5, const std::string& kind) {
    return initLua() && m_package->checkLuaValid(type, md5, kind);
}
bool LuaController::checkResValid(const std::string& type, const std::string& md5, const std::string& kind) {
    return initLua() && m_package->checkResValid(type, md5, kind);
}
bool LuaController::checkActLuaValid(ActivityEventObj* event) {
    if (!event || event->type != ActivityEventObj::kScripted || !initLua()) return false;
    const std::string sheet = "resources/activity_" + event->id;
    return m_package->checkFiles({"ccbi/Activity" + event->id + "AdLuaCell.ccbi", sheet + ".plist", sheet + ".pvr.ccz"});
}
void LuaController::pushResItemToVec(const std::string& name, const std::string& md5, const std::string& kind) {
    m_package->pushResItemToVec(name, md5, kind);
}

void LuaController::changeUI(float) {
    postNotification(notice::packagesChanged, Integer::create(1));
    postNotification(notice::luckyPackageCame, Integer::create(1));
}

// --- calls into the scripts

enum class Script { update, package, packaged };

// All three share one table of globals, so each call runs its own file first.
static ScriptAnswer callScript(Script script, const char* global, std::initializer_list<ScriptValue> arguments = {}) {
    if (!scripting().initLua()) return {};
    if (script != Script::update) scripting().addLuaPath();
    ScriptEngine& scripts = *ScriptEngine::getInstance();
    const bool before = std::exchange(DebugHelper_Disalbe_addBackTraceFlag, true);
    // One that was cut short may run all the same, without all of its functions.
    const bool isWhole = scripts.runFile(script == Script::update    ? kUpdateScript
                                         : script == Script::package ? scripting().getLuaFile()
                                                                     : "lua_package/main.lua") &&
                         scripts.hasFunction(global);
    const bool comesAgain = !isWhole && script != Script::packaged && scripting().package().replaceDamaged();
    const ScriptAnswer answer = comesAgain ? ScriptAnswer() : scripts.call(global, arguments);
    DebugHelper_Disalbe_addBackTraceFlag = before;
    return answer;
}

// To be hung up here, so it may hang nowhere yet.
static Node* nodeOf(const ScriptAnswer& answer) {
    auto* node = dynamic_cast<Node*>(answer.object);
    return node && !node->getParent() ? node : nullptr;
}
static bool hasUpdateScript() { return scripting().isLuaOpen() && FileUtils::getInstance().isFileExist(kUpdateScript); }

static Node* troopWindow(const char* global) {
    if (hasUpdateScript()) {
        if (Node* window = nodeOf(callScript(Script::update, global))) return window;
    } else if (scripting().isLuaOpen()) {
        scripting().package().checkPackage();
    }
    toast(scripting().package().isBusy() ? "88400001" : "88400002");
    return nullptr;
}
Node* LuaController::addSoldierInfoView() { return troopWindow("addSoldierInfoView"); }
Node* LuaController::showAllHireSoldiers() { return troopWindow("showAllHireSoldiers"); }
Node* LuaController::showHireArmyView() { return troopWindow("showHireArmyView"); }
Node* LuaController::showRescueView() { return troopWindow("showRescueView"); }

int LuaController::recvLuaNetMessage(const std::string& json) {
    if (!hasUpdateScript()) return 0;
    return int(std::clamp<long long>(saturated(callScript(Script::update, "recvNetMessage", {json}).numbers[0]), INT_MIN, INT_MAX));
}

void LuaController::showExchangeSale(Node* node, const std::string& offer, const std::string& a, const std::string& b,
                                     const std::string& c) {
    if (!node) return;
    m_saleView = node;
    callScript(Script::package, "showGoldExchangeView", {getLuaPath(), offer, a, b, c});
}

Rect LuaController::createExchangeAdvCell(Node* node, const std::string& offer, bool) {
    if (!node) return {};
    m_advCellContainer = node;
    const bool isFirstPackage = m_startClientVersion == "1.0.1";  // it knows no buy button
    const ScriptAnswer answer =
        callScript(Script::package, isFirstPackage ? "createGoldExchangeAdvCell" : "createGoldExchangeAdvCell1", {getLuaPath(), offer});
    if (isFirstPackage || !answer.succeeded) return {};
    const auto [x, y, width, height] = answer.numbers;
    return {float(x), float(y - 25), float(width * 0.85), float(height * 0.85)};
}

void LuaController::updateExchangeAdvCell(Node* node, const std::string& offer) {
    if (!node) return;
    m_advCell = node;
    callScript(Script::package, "updateGoldExchangeAdvCell", {offer});
}

void LuaController::createExchangeIcon(Node* node, const std::string& offer) {
    if (!node) return;
    m_iconContainer = node;
    callScript(Script::package, "createGoldExchangeIcon", {getLuaPath(), offer});
}

static void callForGift(const char* global, const std::string& offer, bool downloaded) {
    callScript(downloaded ? Script::package : Script::packaged, global, {downloaded ? scripting().getLuaPath() : kPackagedRoot, offer});
}
void LuaController::showGoldRandView(Node* node, const std::string& offer, bool downloaded) {
    if (!node) return;
    m_saleView = node;
    callForGift("showGoldRandView", offer, downloaded);
}
void LuaController::refreshRandView(const std::string& offer, bool downloaded) { callForGift("refreshRandView", offer, downloaded); }
void LuaController::createExchangeRandIcon(Node* node, const std::string& offer, bool downloaded) {
    if (!node) return;
    m_iconContainer = node;
    callForGift("createExchangeRandIcon", offer, downloaded);
}

Node* LuaController::getSaleViewContainer() const { return m_saleView.get(); }
Node* LuaController::getAdvCellContainer() const { return m_advCellContainer.get(); }
Node* LuaController::getAdvCell() const { return m_advCell.get(); }
Node* LuaController::getIconContainer() const { return m_iconContainer.get(); }

static Node* callForEvent(const char* global, ActivityEventObj* event) {
    return event ? nodeOf(callScript(Script::package, global, {scripting().getLuaPath(), TextTable{event->toDic()}})) : nullptr;
}
Node* LuaController::createActivityView(ActivityEventObj* event) { return callForEvent("createActivityView", event); }
Node* LuaController::createActivityRwdView(ActivityEventObj* event) { return callForEvent("createActivityRwdView", event); }
Node* LuaController::createActivityAdCell(ActivityEventObj* event) { return callForEvent("createActivityAdCell", event); }
Node* LuaController::createActivityListCellSprite(ActivityEventObj* event) { return callForEvent("createActivityListCellSprite", event); }

double LuaController::drawChatNotice(Dictionary& notice) {
    return callScript(Script::package, "addChatNotice", {TextTable{&notice}, getLuaPath(), double(chats().noticeShowTime)}).numbers[0];
}

// --- messages

static std::string message(std::initializer_list<std::pair<const char*, std::string>> entries) {
    Value map = Value::map();
    for (auto& [key, text] : entries) map.set(key, text);
    return map.toJson();
}
int LuaController::tellScripts(const std::string& cmd) { return recvLuaNetMessage(message({{"cmd", cmd}})); }
int LuaController::tellScripts(const std::string& cmd, const std::string& data) {
    return recvLuaNetMessage(message({{"cmd", cmd}, {"data", data}}));
}

// Its reply is kept for the script to fetch, a refusal too.
class LuaCommand : public CommandBase {
public:
    LuaCommand(const std::string& name, Dictionary* request) : CommandBase(name), m_request(request ? request : Dictionary::create()) {
        for (auto& [key, value] : *m_request)
            if (!key.view().empty()) putParam(std::string(key.view()), value);
    }
    bool handleRecieve(Dictionary* reply) override {
        Dictionary* params = reply->getDictionary("params");
        if (!params) return false;
        params->setObject(m_request, "infoDic");
        params->set("addingTime", std::to_string(GlobalData::shared()->getTimeStamp()));
        scripting().backCMD(getCommand(), params);
        return true;
    }

private:
    CCSafeObject<Dictionary> m_request;
};

void LuaController::sendCMD(const std::string& name, Dictionary* params) { (new LuaCommand(name, params))->sendAndRelease(); }

void LuaController::backCMD(const std::string& name, Dictionary* reply) {
    if (reply) m_replies->setObject(reply, name);
}

void LuaController::sendMsg(const std::string& name, const std::string& json) {
    if (name == "hire.army") {
        const Value order = Value::parse(json);
        if (order.kind() == Value::Kind::map)
            (new HireArmyCommand(order["itemId"].asString(), order["use"].asBool(), order["goldRes"].asBool()))->sendAndRelease();
    } else if (name == "hire.army.refresh") {
        (new HireArmyRefreshCommand)->sendAndRelease();
    } else if (name == "user.armys") {
        (new ArmyUserCommand(costTables::kHiring))->sendAndRelease();
    }
}
