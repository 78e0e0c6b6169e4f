#pragma once
// The helpers that every feature calls, by family. They belong to the main thread.
#include "utils/configUtils.h"
#include "utils/deviceUtils.h"
#include "utils/effectUtils.h"
#include "utils/formatUtils.h"
#include "utils/lookupUtils.h"
#include "utils/textUtils.h"
#include "utils/timeUtils.h"
#include "utils/uiUtils.h"
