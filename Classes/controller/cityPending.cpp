// What is not built yet answers as if nothing were there.
#include "FunBuildController.h"
#include "QueueController.h"

void FunBuildController::getDataFromServer() {}
void FunBuildController::retSetData(const Dictionary&) {}
bool FunBuildController::startOpenFunBuild(int, int, int, bool) { return {}; }
bool FunBuildController::startUpFunBuild(int, int, bool) { return {}; }
bool FunBuildController::startDestroyBuild(int) { return {}; }
int FunBuildController::costCD(int, const std::string&, int, int) { return {}; }
int FunBuildController::NewcostCD(int) { return {}; }
void FunBuildController::cancelBuildState(int) {}
bool FunBuildController::isProceedingQuest(const FunBuildInfo*) { return {}; }
void FunBuildController::endOpenFunBuild(const Dictionary&, int, int) {}
void FunBuildController::endUpFunBuild(const Dictionary&, int, int) {}
void FunBuildController::endDestroyBuild(const Dictionary&, int) {}
void FunBuildController::workRefused(const BuildingUndo&) {}
void FunBuildController::confirmLater(int) {}
void FunBuildController::OpenMoveBuild() {}
void FunBuildController::SetMoveBuildPos(int) {}
void FunBuildController::CancelLastSetPos() {}
void FunBuildController::CancelMoveBuild() {}
void FunBuildController::StartMoveBuild(int) {}
void FunBuildController::EndMoveBuild(const Dictionary&) {}
void FunBuildController::refreshBuildState(float) {}
void FunBuildController::refreshBuildState(CityActors&) {}
bool FunBuildController::completeUpOrCreate(int, bool) { return {}; }
bool FunBuildController::completeDestroy(int) { return {}; }
void FunBuildController::startFinish(int) {}
void FunBuildController::clearUpBuildingInfo(int) {}
void FunBuildController::updateDataAboutBuild(int) {}
int FunBuildController::getOutPut(int) const { return {}; }
int FunBuildController::getMaxOutPut(int) const { return {}; }
bool FunBuildController::canShowOutPut(int) const { return {}; }
bool FunBuildController::canShowMax(int) const { return {}; }
float FunBuildController::getOutPutPerSecond(int) const { return {}; }
int FunBuildController::getFullCostTime(int) const { return {}; }
bool FunBuildController::startGetFunBuildProduct(int) { return {}; }
void FunBuildController::endGetFunBuildProduct(const Dictionary&) {}
void FunBuildController::addOutPut(int) {}
void FunBuildController::refreshResTime(const Dictionary&) {}
void FunBuildController::updateAllOutPut() {}
void FunBuildController::updateHavestPush(int) {}
void FunBuildController::updateResPreSed(float) {}
void FunBuildController::checkFreeTime(bool) {}
void FunBuildController::initOpenTile(const std::string&) {}
bool FunBuildController::startOpenTile(int, int) { return {}; }
void FunBuildController::endOpenTile(const Dictionary&, int) {}
bool FunBuildController::isCityZoneUnlock(int) const { return {}; }
bool FunBuildController::isCityZoneUnlocking(int) const { return {}; }
bool FunBuildController::isCityZoneListUnlock(int) const { return {}; }
bool FunBuildController::isCityZoneListUnlocking(int) const { return {}; }
bool FunBuildController::isBlockNeedUnlockReward() const { return {}; }
CityZoneBlock FunBuildController::getCityZoneListByPos(int) const { return {}; }
int FunBuildController::findCityListId(int) const { return {}; }
void FunBuildController::updateUnlockCityZone() {}
void FunBuildController::updateBlockId(int) {}
void FunBuildController::endCityZoneWar(const Dictionary&) {}
void FunBuildController::endUnlockBlock(const Dictionary&) {}
std::string FunBuildController::getTalkTips() const { return {}; }
std::string FunBuildController::orderBuild(const std::string&) const { return {}; }
std::vector<buildBuffDate> FunBuildController::getBuffBybuildId(int, const std::string&) const { return {}; }
void FunBuildController::readField(const Dictionary*, bool) {}
void FunBuildController::askAgain() {}
void FunBuildController::reactToMainLevel(int) {}
bool QueueController::initQueueData(const Dictionary&) { return {}; }
bool QueueController::initLoginFinishQueues(const Dictionary&) { return {}; }
std::string QueueController::getLoginFinishQueueUuId(int) const { return {}; }
std::string QueueController::addQueueInfo(const Dictionary&, int) { return {}; }
void QueueController::updateQueueInfo(int, double, int) {}
void QueueController::openQueue(const Dictionary&) {}
void QueueController::removeQueue(int) {}
void QueueController::removeQueueByType(int) {}
void QueueController::onEnterFrame(float) {}
void QueueController::startFinishQueue(int, bool) {}
void QueueController::collectSolider(int, int, bool) {}
int QueueController::autoHavestEquip(int, int) { return {}; }
int QueueController::autoHavestMateTool(int, int) { return {}; }
void QueueController::startCCDQueue(int, const std::string&, bool, int, const std::string&, int, int, CallFunc*) {}
void QueueController::newStartCCDQueue(int, bool, int, const std::string&, int, CallFunc*) {}
void QueueController::startCancelQueue(int) {}
void QueueController::startOpenQueue(const std::string&) {}
void QueueController::rentQueue(int, int, bool) {}
void QueueController::updateHireRes() {}
void QueueController::endCCDQueue(const Dictionary&) {}
void QueueController::endFinishQueue(const Dictionary&) {}
void QueueController::endCancelQueue(const Dictionary&) {}
void QueueController::endRentQueue(const Dictionary&) {}
void QueueController::rentFailed() {}
int QueueController::getMarchQueueQid(const std::string&) const { return {}; }
void QueueController::addMarchQueueInfo(const std::string&) {}
bool QueueController::checkMarchStatus() { return {}; }
void QueueController::pushQueueNotify(int, int, const std::string&) {}
void QueueController::ResetNoticeParam(int, int) {}
std::string QueueController::removeTheFistTitle(const std::string&) { return {}; }
void QueueController::noticeOf(const QueueInfo&, double) {}
void QueueController::dropRentWait() {}
