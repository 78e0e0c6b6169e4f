#pragma once
// How far players get on their way into the game, told to the statistics service. Nothing comes back, and nobody waits.
#include <string>

namespace CCCommonUtils {
void recordStepForLoading(const std::string& step);  // the way from launch to the HUD, step 11; once a run
void recordStepForLoading(const std::string& step, int seconds, const std::string& act);  // how long one took
void recordStepByHttp(const std::string& index, const std::string& act);                  // what of the game is used
void recordPushNotify(const std::string& id, const std::string& text);                    // a push notice opened the app
void recordStep(const std::string& step, int type = -1);                                  // to the game server; -1: without a type
}

void recordLoginStep(const std::string& step);  // with the seconds since the login was sent
void recordLoadingCommand(const char* name);    // a trail for crash reports
