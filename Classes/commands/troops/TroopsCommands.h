#pragma once
// Formations, and the wall's defenders.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/tell.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "commands/CommandBase.h"
#include "controller/troops/TroopsController.h"
#include "records/marches/notices.h"

struct VQTroopFormatCmd : CommandBase {
    VQTroopFormatCmd(int index, const std::string& formation) : CommandBase("formation.save") {
        m_errors = Errors::hint;
        m_notification = notice::formationsChanged;
        putParam("index", index);
        putParam("formation", formation);
    }
    void onReply(const Dictionary& params) override { marchTroops().initFormatData(params); }
};

// Whatever the reason of a failure, the player reads the same.
struct WallCommand : CommandBase {
    WallCommand(const char* name, int autoType) : CommandBase(name) {
        silently()->askAgain();
        if (autoType >= 0) putParam("autoType", autoType);
    }
    void undo() override { tell("wall_not_saved"); }
};

struct TroopsCommand : WallCommand {
    TroopsCommand(const std::vector<std::string>& defenders, int autoType) : WallCommand("wall.defence", autoType) {
        for (const std::string& id : defenders) putParam(id, 0);
    }
};

struct TroopsAutoCommand : WallCommand {
    explicit TroopsAutoCommand(int autoType) : WallCommand("wall.auto.def", autoType) {}
};
