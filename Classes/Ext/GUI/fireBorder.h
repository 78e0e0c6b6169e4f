#pragma once

class Node;

// Flames along the four edges of a node: "tap here". They hang in its parent; lighting it again adds none.
void fireBorder(Node* node, bool lit = true);
bool hasFireBorder(Node* node);
