#pragma once
// What the windows of this folder share.
#include "Ext/GUI/Bars.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "allianceservices.h"
#include "commands/alliance/AllianceServiceCommands.h"
#include "controller/alliance/AllianceManager.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "view/alliance/alliance.h"
#include "view/kit/kit.h"

inline void flyHintOf(const std::string& text, int kind = 2) { CCCommonUtils::flyHint("", "", text, kind, 3); }
void openLordOf(const RankEntry& entry);
inline void leaveForLobby() {
    closeAllWindows();
    openAllianceLobby();
}
