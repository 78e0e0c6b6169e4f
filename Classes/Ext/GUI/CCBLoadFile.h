#pragma once
// The game's way to layouts: with its own node classes, texts and pictures, and the file for tablets where there is one.
#include "Ext/sameNames.h"
#include "engine/layout/layout.h"
#include <fmt/format.h>

class CCLabelVQ;
class CCLabelVQBMFont;
class CCLabelVQTTF;
class CCModelLayer;
class CCModelLayerColor;

// Binding tables of windows and cells (see layout.h).
template <class W> using Binding = LayoutBinding<W, CCLabelVQ, CCLabelVQBMFont, CCLabelVQTTF, CCModelLayer, CCModelLayerColor>;

// The whole table in a `bindLayout` with more to do, where the layout calls members and handlers by their names:
//     BIND_MEMBERS(m_listNode, m_timeLabel, onStopClick);
#define BIND_MEMBERS(...)                                                   \
    do {                                                                    \
        using W = std::remove_pointer_t<decltype(this)>;                    \
        static constexpr Binding<W> table[] = {SAME_NAMES(W, __VA_ARGS__)}; \
        layout.bind(*this, table);                                          \
    } while (false)
// A class's whole `bindLayout`, where that is all.
#define BIND_ALL(...)                                                             \
    void bindLayout(const Layout& layout) override { BIND_MEMBERS(__VA_ARGS__); } \
    static_assert(true)

// The same for one name, perhaps of a series: `memberOf<CCLabelVQ>(layout, "m_name{}Label", 3)`.
template <class T, class... Numbers> CCSafeObject<T> memberOf(const Layout& layout, const char* pattern, Numbers... numbers) {
    struct Holder {
        CCSafeObject<T> member;
    } holder;
    const std::string name = fmt::format(fmt::runtime(pattern), numbers...);
    const Binding<Holder> row[] = {{name.c_str(), &Holder::member}};
    layout.bind(holder, row);
    return holder.member;
}

inline std::string layoutFolder = "ccbi/";

// Reads a layout and binds it to its owner, who may be null, and hands it the timelines. `folder`: "dresource/" for downloaded packs.
Layout readLayout(const std::string& name, Ref* owner, const std::string& folder = "");

// The same, added to a parent, if there is one. Gives the root.
Node* CCBLoadFile(const char* name, Node* parent = nullptr, Ref* owner = nullptr, bool = true, const std::string& folder = "",
                  const std::function<void(AnimationManager*)>& onManager = nullptr);
Node* CCBLoadFileFullScreen(const char* name, Node* parent, Ref* owner);  // root and parent get the window's size

// One title for all states, in a font size with which it fits: 26 at most.
void setButtonTitle(ControlButton* button, const char* title, float scaleX = 1, float scaleY = 1, bool byScaleOnly = false);
