#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/GUI/uiHooks.h"
#include "Ext/utils/uiUtils.h"
#include "controller/core/SceneController.h"
#include "controller/lua/LuaController.h"
#include "controller/lua/LuaPackage.h"
#include "controller/lua/luaHooks.h"
#include "controller/queue/QueueController.h"
#include "controller/troops/RescueController.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/host/json.h"
#include "engine/host/settings.h"
#include "engine/lua/script.h"
#include "records/GlobalData.h"
#include "records/core/EffectState.h"
#include "records/events/ActivityEventObj.h"
#include "records/payment/StoreState.h"
#include "records/troops/HireArmyShop.h"
#include "records/troops/TroopState.h"
#include "server/items/states.h"
#include "server/stock.h"
#include "tests/contentServer.h"
#include "tests/game.h"
#include "tests/logged.h"
#include "tests/test.h"
#include "view/events/events.h"
#include "view/kit/TapArea.h"
#include <ctime>
#include <lua.hpp>

namespace {
using Texts = std::vector<std::string>;

GlobalData& data() { return *GlobalData::shared(); }
lua_State* state() { return ScriptEngine::getInstance()->state(); }
std::string setting(const char* key) { return UserDefault::getInstance().getStringForKey(key); }
std::string served(const std::string& name) { return FileUtils::getInstance().getString("server/packages/" + name); }
// As data/scripts has them.
std::string edition() { return Value::parse(served("login.json"))["luaVersion_v3"].asString(); }
std::string nextEdition() { return Value::parse(served("login-next.json"))["luaVersion_v3"].asString(); }
std::string pathOf(const std::string& version) { return "/qh/lua/lua_" + version + ".zip"; }

// What a piece of Lua answers, as a text; its error, if it has one.
std::string lua(const std::string& code) {
    (void)luaL_dostring(
        state(), ("local L, host = LuaController, LuaController:getInstance() return tostring(((function() " + code + " end)()))").c_str());
    const std::string answer = lua_tostring(state(), -1);
    lua_pop(state(), 1);
    return answer;
}

// Every test leaves the scripts gone, and the next login fetches them again.
void uninstall() {
    for (const char* folder : {"lua_v3", "update_script", "lua_package"}) FileUtils::remove(inHome(folder));
    FileUtils::getInstance().purgeCachedEntries();
}
struct ScriptedGame : Game {
    explicit ScriptedGame(const Start& start = {.level = 25}) : Game(start) { wait(3); }
    ~ScriptedGame() { uninstall(); }
};

struct OfferPack {
    std::string name, archive, md5;
    explicit OfferPack(const std::string& name, ZipFiles files = {}) : name(name) {
        for (std::string file : {"ccbi/GoldExchange#LuaView.ccbi",
                                 "ccbi/GoldExchangeAdv#LuaCell.ccbi",
                                 "ccbi/GoldExchangeLuaCell.ccbi",
                                 "ccbi/GoldExchange#LuaIcon.ccbi",
                                 "resources/#.pvr.ccz",
                                 "resources/#.plist",
                                 "resources/#adv.pvr.ccz",
                                 "resources/#adv.plist",
                                 "resources/#icon.pvr.ccz",
                                 "resources/#icon.plist"})
            files.emplace_back("lua_v3/" + replaceAll(file, "#", name), "");
        md5 = md5Hex(archive = zipped(files));
    }
    std::string path() const { return "/qh/lua//lua_" + name + "_" + md5 + ".zip"; }
    bool isValid() const { return scripting().checkResValid(name, md5, "3"); }
};

Dictionary* fromJson(const std::string& json) {
    const CCSafeObject<Dictionary> dictionary = server::readState(json);
    return server::copyOf(*dictionary);
}

// A login tells of this version, and the package is there.
void bringVersion(ContentServer& server, const char* version) {
    const std::string archive = served(pathOf(edition()));
    server.serve(pathOf(version), archive);
    scripting().readLogin(*fromJson(fmt::format(R"({{"luaVersion_v3":"{}","luaCode_v3":"{}"}})", version, md5Hex(archive))));
}
}

// --- the contract

TEST_CASE("each call reaches its function in its file, with its arguments, and reads its results") {
    ScriptedGame game;
    const auto recorder = [](const std::string& file) {
        return "for name in ([[addSoldierInfoView showAllHireSoldiers showHireArmyView showRescueView recvNetMessage showGoldExchangeView "
               "createGoldExchangeAdvCell1 updateGoldExchangeAdvCell createGoldExchangeIcon showGoldRandView refreshRandView createExchangeRandIcon "
               "createActivityView createActivityRwdView createActivityAdCell createActivityListCellSprite addChatNotice]]):gmatch('%S+') do\n"
               "  _G[name] = function(...)\n"
               "    heard = '" +
               file +
               " ' .. name\n"
               "    for _, value in ipairs({...}) do\n"
               "      heard = heard .. ' ' .. (type(value) == 'table' and '{' .. value.id .. ',' .. tostring(value.count) .. '}' or\n"
               "                               type(value) == 'number' and '#' .. value or value)\n"
               "    end\n"
               "    return answer()\n"
               "  end\n"
               "end";
    };
    putFile("update_script/Main.lua", recorder("update"));
    putFile("lua_v3/main.lua", recorder("package"));
    putFile("lua_package/main.lua", recorder("packaged"));
    const CCSafeObject<Node> node = Node::create();
    const CCSafeObject<ActivityEventObj> event = ActivityEventObj::create();
    event->id = "57100";
    const std::string zero("a\0b", 3);

    const auto made = [](Node* result) { return result && result->getTag() == 7; };
    const struct {
        std::string heard;
        std::function<bool()> call;
    } rows[] = {
        {"update addSoldierInfoView", [&] { return made(scripting().addSoldierInfoView()); }},
        {"update showAllHireSoldiers", [&] { return made(scripting().showAllHireSoldiers()); }},
        {"update showHireArmyView", [&] { return made(scripting().showHireArmyView()); }},
        {"update showRescueView", [&] { return made(scripting().showRescueView()); }},
        {R"(update recvNetMessage {"cmd":"hire.army","data":"123"})",
         [&] {
             lua("answer = function() return 41.9 end");
             return scripting().tellScripts("hire.army", "123") == 41;
         }},
        {"package showGoldExchangeView ROOT 9 a b c",
         [&] {
             scripting().showExchangeSale(node, "9", "a", "b", "c");
             return scripting().getSaleViewContainer() == node;
         }},
        {"package createGoldExchangeAdvCell1 ROOT 9",
         [&] {
             lua("answer = function() return 10, 100, 200, 40 end");
             const Rect button = scripting().createExchangeAdvCell(node, "9", true);
             return button.origin == Vec2(10, 75) && button.size == Size(170, 34) && scripting().getAdvCellContainer() == node;
         }},
        {"package updateGoldExchangeAdvCell 9",
         [&] {
             scripting().updateExchangeAdvCell(node, "9");
             return scripting().getAdvCell() == node;
         }},
        {"package createGoldExchangeIcon ROOT 9",
         [&] {
             scripting().createExchangeIcon(node, "9");
             return scripting().getIconContainer() == node;
         }},
        {"package showGoldRandView ROOT 9",
         [&] {
             scripting().showGoldRandView(node, "9", true);
             return true;
         }},
        {"packaged showGoldRandView lua_package 9",
         [&] {
             scripting().showGoldRandView(node, "9", false);
             return true;
         }},
        {"package refreshRandView ROOT a",
         [&] {
             scripting().refreshRandView(zero, true);
             return lua("return heard:sub(-3) == 'a\\0b'") == "true";
         }},
        {"packaged createExchangeRandIcon lua_package 9",
         [&] {
             scripting().createExchangeRandIcon(node, "9", false);
             return true;
         }},
        {"package createActivityView ROOT {57100,nil}", [&] { return made(scripting().createActivityView(event)); }},
        {"package createActivityRwdView ROOT {57100,nil}", [&] { return made(scripting().createActivityRwdView(event)); }},
        {"package createActivityAdCell ROOT {57100,nil}", [&] { return made(scripting().createActivityAdCell(event)); }},
        {"package createActivityListCellSprite ROOT {57100,nil}", [&] { return made(scripting().createActivityListCellSprite(event)); }},
        {"package addChatNotice {4,nil} ROOT #4",
         [&] {
             scripting().addChatNotice(fromJson(R"({"id":"4","count":3})"));
             return true;
         }},  // only texts
    };
    for (auto& row : rows) {
        INFO(row.heard);
        lua("answer = function() local node = cc.Node:create() node:setTag(7) return node, 1, 2, 3, 4, 5 end");
        const int height = lua_gettop(state());
        CHECK(row.call());
        CHECK(lua_gettop(state()) == height);
        CHECK(replaceAll(lua("return heard"), scripting().getLuaPath(), "ROOT") == row.heard);
    }
}

TEST_CASE("scripts find every function, and none runs with a wrong number of arguments") {
    ScriptedGame game;
    const std::string leastArguments = R"(
    new=0, getInstance=0, initLua=0, canTranslate=0, checkLuaValid=3, checkResValid=3, checkActLuaValid=1, pushResItemToVec=0,
    downloadFinish=0, unzipFinish=0, changeUI=0, getLuaEncryptDownloadUrl=0, checkSkeletonFile=1, getLuaViewVersion=0, sendCMD=2, backCMD=2,
    getCMDParams=1, sendMsg=2, recvLuaNetMessage=1, showExchangeSale=5, createExchangeAdvCell=3, updateExchangeAdvCell=2,
    createExchangeIcon=2, showGoldRandView=3, refreshRandView=2, createExchangeRandIcon=3, getSaleViewContainer=0, getAdvCellContainer=0,
    getAdvCell=0, getIconContainer=0, getGoldExchangeDataByType=2, addGoldExchangeViewByType=2, createButtonGoldExchange=2,
    showDetailPopUpView=1, showDetailPopup=1, backToExchange=1, onBtnFree=1, callPayment=3, callPaymentToFriend=3, callPayRandRackage=0,
    canSendExchange=3, toSelectUser=3, initExchangeGiftInfo=1, updateExchangeGiftInfo=3, updateRandItem=1, getRandPackage=0, getIsPaying=0,
    setIsPaying=1, getActExcData=0, createActivityView=1, createActivityRwdView=1, createActivityAdCell=1, createActivityListCellSprite=1,
    showActRwdViewByActId=1, showHireArmyView=0, showAllHireSoldiers=0, showRescueView=0, addSoldierInfoView=0, showButtonAndGold=7,
    getDiamondImm=2, showAccView=0, showAcceleratePropsView=3, RescueCommand=1, addArmyToRescue=2, bIsHireArmyState=0,
    getHireArmyShopData=0, getRescueINfoData=0, getHireQueueInfo=0, getArmyInfoByArmyID=1, getBuildingInforByItemID=1, getResData=0,
    getSkillInfoBySoldierType=2, addSoldierSkillInfoPopUpView=2, addSoldierSkillInfoPopUpView2=4, getSoldierSpine=1, addChatNotice=1,
    addSystemUpdate=5, changeChatNotice=0, closeChatNotice=0, clearChatNotice=0, showSceneNotice=1, getChatNoticeContainer=0,
    ChatNoticeInView=0, ChatNoticeInSceen=0, addPopupView=1, addPopupInView=1, removePopupView=1, removeAllPopup=0, removeLastPopup=0,
    removeAllPopupView=0, createPopupView=0, createPopupBaseView=0, showTipsView=1, showConfirmDialog=6, showUpgradeUnlockDetailView=1,
    showWaitInterface=1, showToastDescription=1, openBagView=1, showHelpShiftFAQ=1, setTitleName=1, setPopupTitleName=1, ShowResourceBar=1,
    getLang=1, getLang1=2, getCMDLang=1, getSECLang=1, getDollarString=2, getPlayerCountryName=0, getLanguage=0, getPlatform=0,
    getStringLength=1, getUTF8SubString=3, getXMLData=2, getObjectType=1, createSprite=1, createScale9Sprite=1, setSpriteGray=2,
    setButtonTitle=2, createGoodsIcon=2, addItemIcon=3, addIconByType=5, addButtonLight=1, addSkeletonAnimation=5, createParticleForLua=1,
    getPlayerCountryFlag=0, ShowInfoCellSprite=6, autoDoResourceByPath=2, autoDoResourceByCommonIndex=2, autoDoResourceEquipIcon=1,
    autoDoResourceItemIcon=1, doResourceByCommonIndex=2, isPad=0, isGM=0, getWorldTime=0, getTimeStamp=0, playEffects=1, retReward=1,
    flyHint=3, flyText=1, getResourceNameByType=1, getResGlodByType=2, getToolInfoById=1, getGoodsInfo=1, showUseResToolView=1)";
    CHECK(lua("local least = {" + leastArguments + R"(}
        local wrong, found = {}, 0
        for name in pairs(L) do
            found = found + 1
            local _, problem = pcall(L[name], host, unpack({}, 1, 20))
            local expected = ("LuaController:%s has wrong number of arguments: 20, was expecting %s\n "):format(name, tostring(least[name]))
            if not tostring(problem):find(expected, 1, true) then wrong[#wrong + 1] = name end
        end
        return found .. table.concat(wrong, " "))") == "144");
}

TEST_CASE("what scripts ask of the game") {
    ScriptedGame game;
    Texts posted;
    const auto ear = CCSafeObject<Ref>::adopt(new Ref);
    CCSafeNotificationCenter::getInstance()->add(
        ear, [&](Ref* value) { posted.push_back(value ? static_cast<String*>(value)->str() : "none"); }, "hello");
    const std::pair<const char*, std::string> rows[] = {
        {"return L:getInstance() == L:new() and L:getInstance() == host", "true"},
        {"return host:setIsPaying(true) == host and L.getIsPaying(nil)", "true"},
        {"return L:getLang('88400022|1,2,3')", "Attack 1    Defence 2    Health 3"},
        {"return L:getLang('88400022|1,2,3,4') .. L:getLang('')", ""},
        {"return L:getCMDLang('1234567') .. ' ' .. L:getSECLang(3661)", "1,234,567 01:01:01"},
        {"return L:getStringLength('救援站x') .. L:getUTF8SubString('救援站x', 1, 2)", "4援站"},
        {"local t = '' for _, v in ipairs({cc.String:create('a'), cc.Array:create(), cc.Dictionary:create(), cc.Integer:create(1), cc.Node:create()}) "
         "do t = t .. L:getObjectType(v) .. ' ' end return t .. L:getObjectType(nil)",
         "string array dictionary integer NULL NULL"},
        {"return cc.Json:decode(L:getResData()).iron", std::to_string(data().resourceInfo.iron)},
        {"return cc.Json:decode(L:getArmyInfoByArmyID('107000')).free .. L:getArmyInfoByArmyID('1') .. L:getBuildingInforByItemID(1)",
         "3000"},
        {"return L:getGoodsInfo('200048')", "nil"},
        {"local routes = RouteController:getInst() return routes:getMgr('ToolController', 'a', 'b') .. routes:getMgr('Nobody', 'a', 'b')",
         "error"},
        {"local event, dict = ActivityEventObj:create(), cc.Dictionary:create() dict:setObject(cc.String:create('5000'), 'endTime') event:parse(dict) "
         "return event:toDic():getString('endTime') .. event:toDic():getString('preTime')",
         "5"},
        {"local bus = CCSafeNotificationCenter:sharedNotificationCenter() bus:postNotification('hello') bus:postNotification('hello', cc.String:create('x'))",
         "nil"},
        // What is missing or odd does no harm.
        {"local place = cc.Node:create() place:addChild(L:addGoldExchangeViewByType(9, 9)) return 'no offers'", "no offers"},
        {"L:addItemIcon(nil, '1', nil) L:addButtonLight(cc.Node:create()) L:addPopupView(cc.Node:create()) L:setSpriteGray(nil, true) L:retReward(nil) "
         "L:addSkeletonAnimation(cc.Node:create(), 'no.json', 'no.atlas', 'run', 1) L:showToastDescription('200200') L:showAccView() L:unzipFinish() "
         "L:getPlayerCountryFlag() L:getSoldierSpine('1') L:createParticleForLua('none') L:createGoodsIcon('0', 0) L:createPopupView() "
         "local node = cc.Node:create() node:addChild(node) node:runAction(cc.Sequence:create({})) return node:getParent()",
         "nil"},
    };
    for (auto& [code, expected] : rows) {
        INFO(code);
        CHECK(lua(code) == expected);
    }
    CHECK(posted == Texts{"none", "x"});
    for (const char* code : {"L:getLang({})",
                             "L:setIsPaying(1)",
                             "L:sendCMD('a', {})",
                             "L:sendCMD('a', cc.Array:create())",
                             "L:addButtonLight(newproxy())",
                             "cc.Label.setString(cc.Node:create(), 'a')",
                             "ActivityEventObj.toDic(nil)",
                             "cc.Sequence:create({1})",
                             "cc.CCVQTouchNode:create():registerScriptTouchHandler(1)"}) {
        INFO(code);
        CHECK(lua(code).find("invalid arguments in function") != std::string::npos);
    }
}

TEST_CASE("nodes may share a script's action, and each runs it") {
    ScriptedGame game;
    lua("one, other = cc.Node:create(), cc.Node:create()\n"
        "local way = cc.MoveBy:create(0.1, 100, 0)\n"
        "for _, node in ipairs({one, other}) do\n"
        "  host:getChatNoticeContainer():addChild(node)\n"
        "  node:runAction(cc.Sequence:create({way}))\n"
        "end");
    game.wait(0.5);
    CHECK(lua("return one:getPositionX() + other:getPositionX()") == "200");
}

TEST_CASE("what a script hands over lives until the call is over") {
    ScriptedGame game;
    // It runs anew before the notice is read, and then nobody else holds that.
    putFile("lua_v3/main.lua",
            "LuaController:getInstance():backCMD('kept', cc.Dictionary:create())\n"
            "function addChatNotice(notice) heard = notice.id return 1 end");
    scripting().backCMD("kept", fromJson(R"({"id":"4"})"));
    game.wait(0.1);
    CHECK(lua("host:addChatNotice(host:getCMDParams('kept')) return heard") == "4");
}

TEST_CASE("a window that waits behind another comes back, wherever a script has hung it up meanwhile") {
    ScriptedGame game;
    lua("first = L:createPopupBaseView() L:addPopupInView(first) L:addPopupInView(L:createPopupBaseView())\n"
        "place = cc.Node:create() host:getChatNoticeContainer():addChild(place) place:addChild(first)");
    game.play("wait .5; key back; wait .5");
    CHECK(lua("return first:isRunning() and first:getParent() ~= place") == "true");
}

TEST_CASE("a script's fault gives nothing, one entry with its trace, and leaves the stack as it was") {
    ScriptedGame game;
    lua("gone = cc.Node:create()");
    game.wait(0.1);
    const struct {
        const char* body;
        const char* logged;
    } rows[] = {
        {"error('out of luck')", "out of luck"},
        {"local function down() return 1 + down() end down()", "stack overflow"},
        {"LuaController:getInstance():showRescueView()", "without end"},
        {"LuaController:getSECLang('soon')", "LuaController:getSECLang"},
        {"gone:setVisible(false)", "Node:setVisible"},
        {"return gone", nullptr},
        {"return cc.Array:create()", nullptr},
        {"return newproxy()", nullptr},
    };
    for (const char* handler : {"nil", "function(text) return debug.traceback(text) end"})
        for (auto& row : rows) {
            INFO(row.body, " with ", handler);
            putFile("update_script/Main.lua", fmt::format("__G__TRACKBACK__ = {}\nfunction showRescueView() {} end", handler, row.body));
            ScriptEngine::getInstance()->forgetModules();
            Logged errors(LogLevel::warn);
            const int height = lua_gettop(state());
            CHECK(scripting().showRescueView() == nullptr);
            CHECK(lua_gettop(state()) == height);
            const Texts lines = errors.take();
            REQUIRE(lines.size() == (row.logged ? 1 : 0));
            if (!row.logged) continue;
            CHECK(lines[0].find(row.logged) != std::string::npos);
            CHECK(lines[0].find("stack traceback") != std::string::npos);
        }
    game.wait(1);
    CHECK(game.find(lang("88400002")));  // nor does the player wait for the window
}

TEST_CASE("a script that doesn't end is stopped, and none runs until another file comes") {
    ScriptedGame game;
    ScriptEngine& scripts = *ScriptEngine::getInstance();
    const double usual = std::exchange(scripts.longestCall, 0.1);
    Logged errors(LogLevel::warn);
    const auto isStopped = [&] { return errors.take().at(0).find("doesn't end") != std::string::npos; };
    for (const char* endless : {"jit.on() while true do pcall(function() while true do end end) end",
                                "local long = {} for i = 1, 1000000 do long[i] = i end while true do table.insert(long, 1, 0) end",
                                "local long = ('a'):rep(3e6) while true do local longer = long .. 'b' end"}) {
        INFO(endless);
        putFile("update_script/Main.lua", endless);
        const std::clock_t start = std::clock();
        CHECK_FALSE(scripts.runFile("update_script/Main.lua"));
        CHECK(std::clock() - start < 2 * CLOCKS_PER_SEC);
        CHECK(isStopped());
    }
    CHECK_FALSE(scripts.runString("return 1").succeeded);
    putFile("update_script/Main.lua", "return 1");
    CHECK(scripts.runFile("update_script/Main.lua"));
    scripts.longestCall = usual;
    scripts.forgetModules();
}

TEST_CASE("scripts have Lua's language, but neither files nor programs nor memory") {
    ScriptedGame game;
    const std::pair<const char*, const char*> rows[] = {
        {"return os.execute or os.remove or os.getenv or io.open or io.popen or package.loaded.io.lines or package.loadlib", "nil"},
        {"return loadfile or dofile or debug.getregistry or debug.setupvalue or jit.attach", "nil"},
        {"local number = 1LL return package.loaded.ffi or pcall(require, 'ffi')", "false"},
        {"return pcall(require, 'ffi') or pcall(require, 'string.buffer') or pcall(require, 'jit.util')", "false"},
        {"return load(string.dump(function() end)) or loadstring(string.dump(function() end), 'x', 'b')", "nil"},
        {"local code = string.dump(function() end) return load(function() local piece = code code = nil return piece end, 'x', 'b')",
         "nil"},
        {"return load('return a', 'x', 'bt', {a = 7})() .. loadstring('return 8')()", "78"},
        {"return (os.time() > 0 and os.date('%Y') and #require('table.new')(2, 0)) .. tostring(io.open)", "0nil"},
    };
    for (auto& [code, expected] : rows) {
        INFO(code);
        CHECK(lua(code) == expected);
    }
    const std::string stranger = BUILD_DIR "/stranger";
    REQUIRE(FileUtils::write(stranger + ".lua", "return 'a password'"));
    CHECK(lua("return pcall(require, '" + stranger + "')") == "false");
    FileUtils::remove(stranger + ".lua");

    Logged errors(LogLevel::warn);
    putFile("lua_package/code.lua", lua("return string.dump(function() end)"));
    CHECK_FALSE(ScriptEngine::getInstance()->runFile("lua_package/code.lua"));
    CHECK(errors.take().at(0).find("wrong mode") != std::string::npos);
}

TEST_CASE("a touch node tells its script until the handler is taken away") {
    ScriptedGame game;
    lua(R"(phases = ''
        local view = L:createPopupBaseView()
        ear = cc.CCVQTouchNode:create()
        ear:setLua(true):setTouchEnabled(true):registerScriptTouchHandler(function(phase, x) phases = phases .. phase .. x .. ' ' end, false, 0, true)
        view:addChild(ear)
        return L:addPopupView(view))");
    game.play("tap 300,500");
    lua("return ear:unregisterScriptTouchHandler()");
    game.play("tap 200,500");
    CHECK(lua("return phases") == "began300 ended300 ");

    lua("keys = 0 return ear:setKeyboardEnabled(true):registerScriptKeypadHandler(function() keys = keys + 1 end)");
    game.play("key back");
    CHECK(lua("return keys") == "1");
}

TEST_CASE("a package whose script doesn't load or lacks its functions is fetched again, once") {
    ScriptedGame game;
    ContentServer server;
    const struct {
        const char *version, *file, *rest;
    } rows[] = {{"2.0.0", "update_script/hire.lua", "@ rubbish"}, {"2.0.1", "update_script/Main.lua", ""}};
    for (auto& row : rows) {
        INFO(row.file);
        bringVersion(server, row.version);
        game.wait(4);
        Logged errors(LogLevel::warn);
        auto damage = [&] {
            FileUtils::write(inHome(row.file), std::string(row.rest));
            ScriptEngine::getInstance()->forgetModules();
            lua("showHireArmyView = nil");  // as after a new start
        };
        damage();
        CHECK_FALSE(scripting().showHireArmyView());
        game.wait(4);
        CHECK(scripting().showHireArmyView());

        damage();
        scripting().showHireArmyView();
        CHECK_FALSE(scripting().package().isBusy());
    }
}

// --- the package

TEST_CASE("an open screen turns into the script's once package and pack have come, and follows the next version") {
    ScriptedGame game;
    ContentServer server;
    Logged errors(LogLevel::warn);
    const std::string packPath = "/qh/lua//lua_7_" + Value::parse(served("packs.json"))["7"].asString() + ".zip";
    uninstall();
    game.play("open script.offer; wait 0.5");
    CHECK_FALSE(game.find("m_buyBtn"));
    CHECK(setting("lua_downloaded_version") == edition());
    game.play("until m_buyBtn 6");
    CHECK(server.asked == Texts{pathOf(edition()), packPath});
    CHECK(setting("lua_client_version") == edition());
    CHECK(setting("lua_downloaded_version") == "");
    CHECK(game.text("m_editionLabel") == "Edition " + edition());

    // Its button buys the offer while that is on sale.
    const auto offer = storeState().goldExchangeMap["9001"] =
        CCSafeObject<GoldExchangeItem>::adopt(new GoldExchangeItem(fromJson(R"({"id":"9001"})")));
    for (int secondsLeft : {60, 0}) {
        offer->end = data().getWorldTime() + secondsLeft;
        game.play("billing cancel; tap m_buyBtn; wait 0.5");
    }
    REQUIRE(game.sent("pay.action").size() == 1);
    CHECK(game.sent("pay.action")[0]->getString("exchangeId") == "9001");

    server.asked.clear();
    server.announce(served("login-next.json"));
    game.logInAgain();
    game.play("open script.offer; until m_editionLabel 4");
    CHECK(game.text("m_editionLabel") == "Edition " + nextEdition());
    CHECK(server.asked == Texts{pathOf(nextEdition())});
    CHECK(fileText("lua_v3/luaVersion.bin").starts_with(nextEdition().substr(nextEdition().rfind('.') + 1) + "\n7="));
    game.play("open script.cells; until m_buyArea 1; open script.gift; until m_drawBtn 1");
    CHECK(errors.take() == Texts{});
}

TEST_CASE("without a version nothing is fetched and no script runs") {
    ScriptedGame game;
    ContentServer server;
    putFile("update_script/Main.lua", "ran = true");
    for (const char* version : {"0.0.0", ""}) {
        server.announce(fmt::format(R"({{"luaVersion_v3":"{}"}})", version));
        game.logInAgain();
        lua("ran = false");
        CHECK_FALSE(OfferPack("8").isValid());
        CHECK(scripting().tellScripts("update.res") == 0);
        CHECK(scripting().showHireArmyView() == nullptr);
        game.wait(3);
        CHECK(server.asked.empty());
        CHECK(lua("return ran") == "false");
    }
}

TEST_CASE("packs come one after the other; a wrong one is tried at the second base, and holds nobody up") {
    ScriptedGame game;
    ContentServer server;
    const OfferPack first("a"), wrong("b"),
        last("c", {{"lua_v3/pack/version.bin", "99"}, {"lua_v3/pack/events.lua", "return 'newer'"}, {"receipts", "taken"}});
    const OfferPack old("d", {{"lua_v3/pack/version.bin", "99"}, {"lua_v3/pack/events.lua", "return 'no newer'"}});
    for (auto* pack : {&first, &last, &old}) server.serve(pack->path(), pack->archive);
    server.serve(wrong.path(), first.archive);
    service::set("scriptPackRetryBase", service::text("scriptPackBase") + "/second");
    CHECK_FALSE(scripting().checkResValid("month", "1234", "5"));
    CHECK_FALSE(scripting().checkResValid("../up", "1234", "3"));
    for (auto* pack : {&first, &wrong, &last, &old}) CHECK_FALSE(pack->isValid());
    game.wait(8);
    REQUIRE(server.asked == Texts{first.path(), wrong.path(), "/second" + wrong.path(), last.path(), old.path()});
    CHECK(server.times[1] - server.times[0] > 0.9);
    CHECK(server.times[2] - server.times[1] == doctest::Approx(2).epsilon(0.1));
    CHECK((first.isValid() && last.isValid() && old.isValid()));
    CHECK(scripting().package().getCurTagDownRes("b") == nullptr);
    CHECK(lua("return require('events')") == "newer");
    CHECK(fileText("receipts") != "taken");  // it is the player's own
}

TEST_CASE("a package that fails leaves the installed one working, and the next check fetches it") {
    ScriptedGame game;
    ContentServer server;
    const std::string path = pathOf(nextEdition()), hostile = zipped({{"update_script/Main.lua", ""}, {"lua_v3/../../escaped", ""}});
    const auto announce = [&](const std::string& archive) {
        server.announce(fmt::format(R"({{"luaVersion_v3":"{}","luaCode_v3":"{}"}})", nextEdition(), md5Hex(archive)));
    };
    for (auto [archive, missing] : {std::pair(hostile, 0), {served(path), 5000}}) {
        server.serve(path, archive, missing);
        announce(archive);
        game.logInAgain();
        game.wait(2);
        CHECK(setting("lua_client_version") == edition());
        CHECK(setting("lua_downloaded_version") == "");
        CHECK(scripting().showHireArmyView());
    }
    server.answers.clear();
    game.play("open script.event; until m_askBtn 5");
    CHECK(server.asked == Texts(3, path));
    CHECK(setting("lua_client_version") == nextEdition());
}

TEST_CASE("after a restart: an archive on the disk is used, a manifest without its files is not believed, and space is asked for") {
    ScriptedGame game;
    ContentServer server;
    const std::string archive = served(pathOf(edition()));
    bool hasSpace = false;
    putFile("lua_v3/luaVersion.bin", "53\n7=abc\n=\nnonsense");
    putFile("luaTmp.zip", archive);
    LuaPackage package(
        {inHome(""), download, [](float, std::function<void()> step) { step(); }, [&](int) { return hasSpace; }, [] {}, [] {}});
    package.serverVersion = edition();
    package.packageMd5 = md5Hex(archive);
    CHECK_FALSE(package.checkPackage());
    CHECK_FALSE(package.isBusy());
    hasSpace = true;
    CHECK(package.checkUpdate());
    CHECK_FALSE(package.checkUpdate());
    package.packageMd5 = "of a login meanwhile";
    game.wait(0.5);
    CHECK(package.checkPackage());
    CHECK(server.asked.empty());
    CHECK(fileText("lua_v3/luaVersion.bin").find("\n7=abc\n") != std::string::npos);
}

TEST_CASE("scripts translate from version 1.0.53 on") {
    ScriptedGame game;
    ContentServer server;
    for (auto [version, can] : {std::pair("1.1.0", true), {"1.0.52", false}, {"1.0.53.1", false}, {"1.0.53", true}}) {
        INFO(version);
        bringVersion(server, version);
        CHECK_FALSE(scripting().canTranslate());  // not before it is installed
        game.wait(1.5);
        CHECK(scripting().canTranslate() == can);
    }
}

// --- requests and offers

TEST_CASE("a script's button sends a request, and the script reads the latest reply") {
    ScriptedGame game;
    game.answer("act.exchange", fromJson(R"({"exchange":[1,2,3]})"));
    game.play("open script.event; until m_askBtn 1; tap m_askBtn; wait 1");
    REQUIRE(game.sent("act.exchange").size() == 1);
    CHECK(game.sent("act.exchange")[0]->getString("ids") == "57100");
    CHECK(game.text("m_tradesLabel") == "Trades on offer: 3");
    const int first = scripting().getCMDParams("act.exchange")->getInt("addingTime");
    CHECK(std::abs(first - data().getTimeStamp()) <= 1);

    game.wait(5);
    game.refuse("act.exchange", "E100001");
    game.play("tap m_askBtn; wait 1");
    CHECK(game.text("m_tradesLabel") == "Not enough gold.");
    CHECK(scripting().getCMDParams("act.exchange")->getInt("addingTime") >= first + 5);
    CHECK(lua("return L:getCMDParams('act.exchange'):objectForKey('infoDic'):getString('ids')") == "57100");

    scripting().sendMsg("hire.army", "{broken");
    scripting().sendMsg("user.info.collect", "{}");
    game.wait(1);
    CHECK((game.sent("hire.army").empty() && game.sent("user.info.collect").empty()));
}

TEST_CASE("the random gift is drawn anew") {
    ScriptedGame game;
    game.answer("random.gift.refresh", fromJson(R"({"toExchange":{"id":"1","gold_doller":"7500","item":"200200;3"},"exchangeId":"44"})"));
    game.play("open script.gift; until m_drawBtn 1; tap m_drawBtn; wait 1");
    CHECK(game.text("m_goldLabel") == "7,500");
    game.answer("pay.action", nullptr);
    game.play("tap m_buyBtn; wait 0.2; tap m_buyBtn");  // the second while the first is being paid
    REQUIRE(game.sent("pay.action").size() == 1);
    CHECK(game.sent("pay.action")[0]->getString("exchangeId") == "44");
}

TEST_CASE("a scripted event draws its own row and banner in the list, and has plain ones without its package") {
    ScriptedGame game;
    game.play("server event 57100 start; login; wait 3");
    const auto isPlain = [&] {  // the row, the banner
        openEventList();
        game.wait(1);
        const Node* picture = game.find("m_aIcon")->getChildByName("picture");
        const std::pair found{dynamic_cast<const Sprite*>(picture) != nullptr, game.find("m_plainNode") != nullptr};
        game.play("close; wait .5");
        return found;
    };
    CHECK(isPlain() == std::pair(false, false));
    uninstall();
    CHECK(isPlain() == std::pair(true, true));
}

TEST_CASE("who may be given a package") {
    ScriptedGame game;
    const auto gifts = [&](const char* receiver, double fromNow) {
        return fromJson(fmt::format(R"({{"list":[{{"exchangeId":"9","receiverId":"{}","sendTime":"{:.0f}"}}]}})",
                                    receiver,
                                    (game.now() + fromNow) * 1000))
            ->getArray("list");
    };
    scripting().initExchangeGiftInfo(gifts("carl", 100));  // of an earlier login
    scripting().initExchangeGiftInfo(gifts("ann", 100));
    scripting().updateExchangeGiftInfo("bob", "9", game.now() - 100);
    // clang-format off
    const struct { const char *offer, *receiver; int type; bool can; } rows[] = {
        {"9", "ann", 2, false}, {"9", "bob", 2, true}, {"9", "bob", 3, false}, {"8", "ann", 3, true},
        {"9", "ann", 1, true},  {"9", "carl", 3, true}, {"9", "dora", 0, false}, {"9", "", 2, false},
    };
    // clang-format on
    for (auto& row : rows) {
        INFO(row.receiver, " ", row.type);
        CHECK(scripting().canSendExchange(row.offer, row.receiver, "Name", row.type) == row.can);
    }
    scripting().canSendExchange("9", "ann", "Ann", 3, true);
    CHECK(game.find("Ann already has this gift."));
}

// --- the hire camp and the rescue station

TEST_CASE("the rings of the hire camp and the rescue station open the scripts' windows") {
    ScriptedGame game;
    SceneController::getInstance()->gotoScene(kIslandScene);
    game.wait(4);
    for (auto [building, button, window] :
         {std::tuple(471000107, 3, "HireArmyView"), {471000107, 4, "AllHireSoldiersView"}, {470000110, 4, "RescueView"}})
        game.play(fmt::format(
            "tap {0}; until m_btn{1} 2; wait 1; tap m_btn{1}; until {2} 2; wait 0.5; key back; wait 2", building, button, window));
}

TEST_CASE("mercenaries: hired at once for the gold that was shown, or with time, and new offers") {
    ScriptedGame game({.level = 25, .prepare = [](server::Player& player) { player.section("_units").removeAllObjects(); }});
    Logged errors(LogLevel::warn);
    const HireArmyShopItem first = hireArmyShop().items.at(0), second = hireArmyShop().items.at(1);
    const auto atHome = [&](const HireArmyShopItem& item) {
        CHECK(troopState().armyMap[item.armyId].free == game.player().section("_units").getInt(item.armyId));
        return troopState().armyMap[item.armyId].free;
    };
    const int gold = data().playerInfo->gold;
    game.play("open HireArmyView; wait 0.5");
    CHECK(game.text("m_numLabel") == "x" + CC_CMDITOA(first.num));
    const std::string price = game.text("m_goldLabel");
    game.play("tap m_nowBtn; until m_btnOk 1");
    CHECK(game.text("m_goldNum") == price);
    CHECK(game.sent("hire.army").empty());
    game.play("tap m_btnOk; wait 3");
    CHECK(CC_CMDITOA(gold - server::goldOf(game.player())) == price);
    CHECK(data().playerInfo->gold == server::goldOf(game.player()));
    CHECK(atHome(first) == first.num);

    game.play("tap m_hireBtn; wait 1; until m_speedBtn 1; tap m_hireBtn; wait 1");  // one squad at a time
    CHECK(game.sent("hire.army").size() == 2);
    CHECK(atHome(second) == 0);
    game.play("tap m_speedBtn; until AcceleratePropsView 1; key back; until m_speedBtn 2; wait 1");

    const int renewal = hireArmyShop().refreshGold, before = data().playerInfo->gold;
    game.play("tap m_refreshBtn; until m_btnOk 1; tap m_btnOk; wait 1");
    CHECK(data().playerInfo->gold == before - renewal);
    CHECK_FALSE(game.find("m_hiredNode"));

    // They arrive while the player is away.
    gameClock::step(2 * 86400);
    game.logInAgain();
    CHECK(atHome(second) == second.num);
    for (const std::string& line : errors.take()) CHECK(!line.starts_with("script"));
}

TEST_CASE("mercenaries: what makes training cheaper also lowers the price of those who come at once") {
    constexpr int kCheaperTraining = 167, kState = 510080;
    ScriptedGame game({.level = 25, .prepare = [](server::Player& player) {
                           for (const char* resource : server::resourceNames) player.section("resource").set(resource, 0);
                           server::startState(player, kState, 3600);
                           for (Dictionary* row : server::rows(player.list("status"))) row->set("effNum", kCheaperTraining);
                       }});
    game.play("open HireArmyView; wait 1");
    const HireArmyShopItem first = hireArmyShop().items.at(0);
    const std::string price = game.text("m_goldLabel");
    const int gold = data().playerInfo->gold;
    game.play("tap m_nowBtn; until m_btnOk 1; tap m_btnOk; wait 1");
    CHECK(CC_CMDITOA(gold - server::goldOf(game.player())) == price);

    // It ends under the next question, which is asked anew.
    game.play("wait 2; tap m_nowBtn#2; until m_btnOk 1");
    const std::string asked = game.text("m_goldNum");
    game.forgetSent();
    effectState().statusEffectMap.clear();
    CHECK(scripting().getDiamondImm(first.armyId, first.num) > toInt(replaceAll(price, ",", "")));
    game.play("tap m_btnOk; wait 1");
    CHECK(game.sent("hire.army").empty());
    CHECK(toInt(replaceAll(game.text("m_goldNum"), ",", "")) > toInt(replaceAll(asked, ",", "")));
}

TEST_CASE("mercenaries: gold buys missing resources only after a yes, and offers that are due cost nothing") {
    ScriptedGame game({.level = 25, .prepare = [](server::Player& player) {
                           player.section("resource").set("wood", 10);
                           player.section("_hire").set("nextFreeReFresh", gameClock::wall() + 20);
                       }});
    const int gold = data().playerInfo->gold;
    game.loseAnswer("hire.army.refresh");
    game.play("open HireArmyView; wait 20");
    CHECK(game.sent("hire.army.refresh").size() == 1);
    game.play("tap m_refreshBtn; wait 1");  // it still says "Free"
    CHECK(game.sent("hire.army.refresh").size() == 2);
    CHECK(server::goldOf(game.player()) == gold);
    game.play("tap m_hireBtn; until ConfirmDialogView 1; wait 0.5");
    CHECK(game.sent("hire.army").empty());
    const std::string price = game.text("m_useGoldTxt");
    game.play("tap m_useGoldTxt; wait 1");
    REQUIRE(game.sent("hire.army").size() == 1);
    CHECK(toInt(replaceAll(price, ",", "")) == gold - server::goldOf(game.player()));
    CHECK(game.find("m_speedBtn"));
}

TEST_CASE("mercenaries: new offers that come by themselves under the question aren't paid for") {
    ScriptedGame game(
        {.level = 25, .prepare = [](server::Player& player) { player.section("_hire").set("nextFreeReFresh", gameClock::wall() + 20); }});
    const int gold = data().playerInfo->gold;
    game.play("open HireArmyView; wait 2; tap m_refreshBtn; until m_btnOk 1; wait 20");
    REQUIRE(game.sent("hire.army.refresh").size() == 1);
    game.play("tap m_btnOk; wait 1");
    CHECK(server::goldOf(game.player()) == gold);
}

TEST_CASE("mercenaries: a double tap that ends their way by a speed-up hires nobody else") {
    ScriptedGame game;
    game.play("open HireArmyView; wait 1; tap m_hireBtn; until m_speedBtn 2; tap m_speedBtn; until AcceleratePropsView 1; wait 1");
    const QueueInfo& way = *queues().getQueueInfoById(queues().getHireArmyStateData()->getInt("qid"));
    game.skip(way.finishTime - data().getWorldTime() - 250);
    game.forgetSent();
    game.tapTwice("m_buyBtn");  // another squad's "Hire" lies below
    CHECK(game.find("m_hireBtn"));
    CHECK(game.sent("hire.army").empty());
}

TEST_CASE("rescue: the chosen come back over time, each once") {
    ScriptedGame game({.level = 25, .prepare = [](server::Player& player) {
                           player.section("_lost").removeAllObjects();
                           for (const char* id : {"107101", "107202"}) player.section("_units").removeObjectForKey(id);
                           for (auto [id, count] : {std::pair("107000", 5), {"107101", 6}, {"107202", 7}})
                               player.section("_lost").set(id, count);
                       }});
    Logged errors(LogLevel::warn);
    const auto atHome = [&](const char* id) {
        CHECK(troopState().armyMap[id].free == game.player().section("_units").getInt(id));
        return troopState().armyMap[id].free;
    };
    game.play("open RescueView; wait 0.5; tap m_chooseBtn; tap m_startBtn; until m_stopBtn 1; wait 20");  // not the first of the list
    const int waiting = RescueController::getInstance()->getCanCollectNum();
    CHECK((waiting > 0 && waiting < 5));
    game.play("tap m_collectBtn; wait 0.3");
    const int back = atHome("107101");
    CHECK((back == waiting || back == waiting + 1));  // one may arrive during the tap
    game.play("until m_startBtn 60; wait 10");
    CHECK(RescueController::getInstance()->hasEnded());
    CHECK(game.text("m_collectLabel") == fmt::format("Collect {}", 11 - back));
    game.play("tap m_collectBtn; wait 1");
    CHECK((atHome("107101") == 6 && atHome("107000") == 3005 && atHome("107202") == 0));
    CHECK_FALSE(RescueController::getInstance()->hasEnded());  // so a tap on the station opens its ring again

    game.play("tap m_chooseBtn; wait .5");
    game.tapTwice("m_startBtn", 4);  // whoever taps on stops nothing,
    game.play("until m_stopBtn 1; wait 20");
    game.tapTwice("m_stopBtn", 4);  // nor starts it anew
    game.play("until m_startBtn 1; wait 1");
    CHECK(atHome("107202") > 0);
    CHECK(game.text("m_lostLabel") == fmt::format("Missing: {}", 7 - atHome("107202")));
    CHECK(errors.take() == Texts{});
}

// --- notices

TEST_CASE("a long notice covers what lies below all of it") {
    ScriptedGame game;
    int taps = 0;
    game.play("open RescueView; wait 0.5");
    TapArea::over(game.find("RescueView"), [&] { ++taps; });
    game.play("server lord Ann; server horn Ann " + std::string(60, 'W') + " " + std::string(60, 'W') + "; wait 1");
    const Rect plate = boxInWindow(*game.find("m_plate"));
    for (auto [y, reaching] : {std::pair{plate.getMaxY() - 5, 0}, {plate.getMinY() + 5, 0}, {plate.getMinY() - 5, 1}}) {
        game.play(fmt::format("tap 300,{:.0f}; wait 0.2", y));
        CHECK(taps == reaching);
    }
}

TEST_CASE("notices wait for their turn, follow the windows, and give way to a countdown") {
    ScriptedGame game;
    const auto say = [](const std::string& text) { scripting().addChatNotice(fromJson(R"({"senderName":"Ann","msg":")" + text + "\"}")); };
    const auto variant = [&] { return game.find("m_plate")->getParent()->getTag(); };
    say("first");
    scripting().addSystemUpdate(game.now() * 1000 + 60000, true, "news", 2, "");
    say("second");
    game.wait(1);
    CHECK(game.text("m_noticeLabel") == "first");
    CHECK(variant() == 99999);
    game.play("open RescueView; wait 0.5");
    CHECK(variant() == 99998);
    game.play("tap m_startBtn; until m_stopBtn 1; key back; wait 1");  // the rest of the screen still answers
    CHECK(variant() == 99999);
    game.play("until FlySystemUpdateHint 5; until second 20");

    say("third");
    scripting().addSystemUpdate(game.now() * 1000 - 5000, true, "", 0, "");  // over already: the queue goes on
    CHECK(game.text("m_noticeLabel") == "third");
    CCCommonUtils::flySystemUpdateHint(game.now() * 1000 + 90000, true, "", 0, "");
    CHECK_FALSE(game.find("m_noticeLabel"));
    game.wait(1.5);
    CHECK(game.find("FlySystemUpdateHint"));
    scripting().addSystemUpdate(game.now() * 1000 + 60000, true, "news", 2, "");
    game.play("until news 20; wait 9");
    CHECK_FALSE(game.find("FlySystemUpdateHint"));
    game.wait(9);  // the last minute begins
    CHECK(game.find(lang("105324", 1)));

    CCCommonUtils::flySystemUpdateHint(game.now() * 1000 + 305000, true, "", 0, "");
    const auto before = uiHooks().isInTutorial;
    uiHooks().isInTutorial = [] { return true; };  // a lesson at the next mark
    game.wait(20);
    CHECK_FALSE(game.find("FlySystemUpdateHint"));
    uiHooks().isInTutorial = before;
    game.wait(2.5);
    CHECK(game.find(lang("105324", 4)));
}
