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

// A row of such a table for a member or handler of the class `W` that the layout calls by the same name.
// clang-format off
#define BIND(name) {#name, &W::name}
// clang-format on

// Rows of that kind, in a `bindLayout` with more to do: `BIND_MEMBERS(m_listNode, m_timeLabel, onStopClick);`
#define BIND_MEMBERS(...)                                                          \
    do {                                                                           \
        using W = std::remove_pointer_t<decltype(this)>;                           \
        static constexpr Binding<W> table[] = {BIND_SCAN(BIND_EACH(__VA_ARGS__))}; \
        layout.bind(*this, table);                                                 \
    } while (false)
// A class's whole `bindLayout`, where that is all.
#define BIND_ALL(...)                                                             \
    void bindLayout(const Layout& layout) override { BIND_MEMBERS(__VA_ARGS__); } \
    static_assert(true)
// A macro can't call itself, so each scan of its result takes one more name: enough for 80.
#define BIND_EACH(name, ...) BIND(name), __VA_OPT__(BIND_AGAIN BIND_PARENS(__VA_ARGS__))
#define BIND_AGAIN() BIND_EACH
#define BIND_PARENS ()
#define BIND_SCAN(...) BIND_SCAN16(BIND_SCAN16(BIND_SCAN16(BIND_SCAN16(__VA_ARGS__))))
#define BIND_SCAN16(...) BIND_SCAN4(BIND_SCAN4(BIND_SCAN4(BIND_SCAN4(__VA_ARGS__))))
#define BIND_SCAN4(...) BIND_SCAN1(BIND_SCAN1(BIND_SCAN1(BIND_SCAN1(__VA_ARGS__))))
#define BIND_SCAN1(...) __VA_ARGS__

inline std::string layoutFolder = "ccbi/";

// Reads a layout and binds it to its owner, who may be null, and hands it the timelines. `folder`: "dresource/" for downloaded packs.
Layout readLayout(const std::string& name, Ref* owner, const std::string& folder = "");

// The same, added to a parent, if there is one. Gives the root.
Node* CCBLoadFile(const char* name, Node* parent = nullptr, Ref* owner = nullptr, bool = true, const std::string& folder = "",
                  const std::function<void(AnimationManager*)>& onManager = nullptr);
Node* CCBLoadFileFullScreen(const char* name, Node* parent, Ref* owner);  // root and parent get the window's size

// One title for all states, in a font size with which it fits: 26 at most.
void setButtonTitle(ControlButton* button, const char* title, float scaleX = 1, float scaleY = 1, bool byScaleOnly = false);
