#pragma once
// What the files of the last line ask of each other: its stages, the city's districts that are freed by them, and the city's defence.
#include "records/stages/StageConfig.h"
#include "server/handlers.h"

namespace server {

StageConfig stageOf(int id);
const Dictionary* victoryIn(const Player& lord, int stage);  // null: never won
// Keeps a victory and pays for it. Answers what clients learn of it.
Dictionary* winStage(Player& lord, const StageConfig& stage, int stars, int times, double now);

// --- districts: blocks of them, freed one after another
bool isFoughtFor(const Player& lord, int stage);  // its district is the next
int freedDistricts(const Player& lord);
Dictionary* fieldOf(Player& lord);  // the next one, and who holds it

}  // namespace server
