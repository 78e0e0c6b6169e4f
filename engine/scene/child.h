#pragma once
// What hangs in the tree may be of any kind: scripts tag, name and hang up nodes of their own. Whoever needs a certain kind asks for it
// here, and gets null for any other.
#include "engine/scene/node.h"

template <class T> T* childOf(const Node* parent, int tag) { return dynamic_cast<T*>(parent->getChildByTag(tag)); }
template <class T> T* childOf(const Node* parent, const std::string& name) { return dynamic_cast<T*>(parent->getChildByName(name)); }
template <class T> T* lastChildOf(const Node* parent) {
    return parent->getChildrenCount() ? dynamic_cast<T*>(parent->getChildren().back().get()) : nullptr;
}
