#pragma once
// All that a feature's window is made of, in one include. How it is used: docs/windows.md.
#include "Badge.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/WindowKit.h"
#include "OnOff.h"
#include "PlayerHead.h"
#include "RankList.h"
#include "Tabs.h"
#include "TapArea.h"
#include "commands/Request.h"
#include "parts.h"
#include "records/fillRecord.h"
#include "rewardViews.h"
