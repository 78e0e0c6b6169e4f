#pragma once
// What is said during a step.
#include "engine/fwd.h"
#include <string>

constexpr const char* kFirstNight = "3070710";  // a caption over the dark screen, between the battle and what follows

Node* makePlotView(const std::string& plotId);  // `notice::plotOver` tells that it was tapped away
Node* makeCaptionView(const std::string& textKey);
Node* plotGuideNode(Node* speech);  // what a step may point at in it; null: nothing
