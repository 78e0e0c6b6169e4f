#pragma once
#include "engine/scene/director.h"
#include "engine/scene/scene.h"

// All nodes of a class in the running scene, hidden ones too.
template <class T> std::vector<T*> allOf(Node* root = Director::getInstance()->getRunningScene()) {
    std::vector<T*> found;
    if (auto* fitting = dynamic_cast<T*>(root)) found.push_back(fitting);
    for (auto& child : root->getChildren()) std::ranges::copy(allOf<T>(child), std::back_inserter(found));
    return found;
}

inline size_t countNamed(const std::string& name) { return std::ranges::count(allOf<Node>(), name, &Node::getName); }
