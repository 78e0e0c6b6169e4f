#pragma once
#include "engine/fwd.h"

Node* makeScan();               // over the city, before the alarm: "gps_scan" tells its end
Node* makeBackupTroopChoice();  // two columns of reinforcements offer themselves; either comes
