#pragma once
// What others ask of the city on screen, without knowing its parts. While it isn't shown, nothing happens.
#include "engine/base/geometry.h"
#include "engine/fwd.h"
#include <string>

Node* findCityPlace(const std::string& name);  // a building by its id, a site as "site33"
void flyPowerInCity(Vec2 from);
void hideCityArrows();
void setCityQuestArrowCountdown(int seconds);
void showCityFlag();
void updateCityQuestArrow();
bool zoomCityAway(Layer* scene);  // false: that scene is no city
