#pragma once
// Finds nodes by what a person would call them, and tells what they are.
#include "engine/scene/node.h"
#include <string>
#include <vector>

std::string classOf(const Node* node);            // "Sprite"
std::string textOf(Node* node);                   // what a label shows
bool isOnScreen(const Node* node);                // shown, and within the window and the lists around it
bool isSeen(const Node* node, const Rect& part);  // only the latter, of a part of it in window points
Size shownSize(const Node* node);                 // of what a finger can reach
Rect rectangleOf(const Node* node);               // window points
std::string pathOf(const Node* node);             // "Scene/m_list/Sprite"
std::string describe(Node* node);                 // path, class, rectangle, visible or not, text

// By the name of a layout's member, the class or the whole text; when nothing is called so, by a part of the text. First those on
// screen, each in the order of the tree.
std::vector<Node*> findNodes(const std::string& name);
