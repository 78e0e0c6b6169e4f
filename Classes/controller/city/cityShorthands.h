#pragma once
// The city's two controllers by short names.
#include "controller/city/FunBuildController.h"
#include "controller/queue/QueueController.h"

inline FunBuildController& buildings() { return *FunBuildController::getInstance(); }
inline QueueController& queues() { return *QueueController::getInstance(); }
