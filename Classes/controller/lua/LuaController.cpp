#include "controller/LuaController.h"

class LuaPackage {};

LuaController::LuaController() = default;
LuaController::~LuaController() = default;

LuaController* LuaController::getInstance() {
    static LuaController* instance = new LuaController;
    return instance;
}

// No package is installed.
bool LuaController::isLuaOpen() const { return false; }
bool LuaController::canTranslate() { return false; }
bool LuaController::checkResValid(const std::string&, const std::string&, const std::string&) { return false; }
int LuaController::recvLuaNetMessage(const std::string&) { return 0; }
int LuaController::tellScripts(const std::string&) { return 0; }
int LuaController::tellScripts(const std::string&, const std::string&) { return 0; }
Node* LuaController::showHireArmyView() { return nullptr; }
Node* LuaController::showAllHireSoldiers() { return nullptr; }
Node* LuaController::showRescueView() { return nullptr; }
Node* LuaController::addSoldierInfoView() { return nullptr; }
void LuaController::addChatNotice(Dictionary*) {}
void LuaController::addSystemUpdate(double, bool, const std::string&, int, const std::string&) {}
