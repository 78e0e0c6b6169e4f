#pragma once
// The game's way to layouts: with its own node classes, texts and pictures, and the file for tablets where there is one.
#include "engine/layout/layout.h"

class CCLabelVQ;
class CCLabelVQBMFont;
class CCLabelVQTTF;
class CCModelLayer;
class CCModelLayerColor;

// Binding tables of windows and cells (see layout.h).
template <class W> using Binding = LayoutBinding<W, CCLabelVQ, CCLabelVQBMFont, CCLabelVQTTF, CCModelLayer, CCModelLayerColor>;

inline std::string layoutFolder = "ccbi/";

// Reads a layout and binds it to its owner, who may be null, and hands it the timelines. `folder`: "dresource/" for downloaded packs.
Layout readLayout(const std::string& name, Ref* owner, const std::string& folder = "");

// The same, added to a parent, if there is one. Gives the root.
Node* CCBLoadFile(const char* name, Node* parent = nullptr, Ref* owner = nullptr, bool = true, const std::string& folder = "",
                  const std::function<void(AnimationManager*)>& onManager = nullptr);
Node* CCBLoadFileFullScreen(const char* name, Node* parent, Ref* owner);  // root and parent get the window's size

// One title for all states, in a font size with which it fits: 26 at most.
void setButtonTitle(ControlButton* button, const char* title, float scaleX = 1, float scaleY = 1, bool byScaleOnly = false);
