#pragma once
// What windows, cells and other nodes share that come from a layout. Mixed into a class of nodes:
//     class SiteCell : public CCTableViewTouchVQCell, public LayoutView
// Three lives. On screen: observers, timers, touches; they stop while the window waits on the go-back stack. Alive: members, sheets,
// callbacks made with `live`. Closing: no handler runs any more, so a double tap can't send twice.
#include "CCBLoadFile.h"
#include "Ext/CCLoadSprite.h"
#include <source_location>

bool isClosing(Node* node);  // the window that it belongs to

// A callback that does nothing once the owner is gone or closes.
template <class F> auto live(Node* owner, F callback) {
    return [owner = WeakObject<Node>(owner), callback = std::move(callback)](auto&&... arguments) {
        CCSafeObject<Node> kept = owner.get();
        if (kept && !isClosing(kept)) callback(std::forward<decltype(arguments)>(arguments)...);
    };
}

// A callback for when the window may be gone: it holds what it acts on, and can't hold the window, for `act` may capture nothing.
//     closeSelf();
//     confirm(lang("115071", name), holding(m_uid, [](const std::string& uid) { kickMember(uid); }));
template <class T, class F> auto holding(T target, F act) {
    static_assert(!std::is_pointer_v<T>, "hold an id, a copy or a CCSafeObject");
    static_assert(std::is_empty_v<F> || std::is_pointer_v<F>, "all that it needs goes into the target");
    return [target = std::move(target), act](auto&&... arguments) {
        if constexpr (std::is_invocable_v<F, const T&>) act(target);
        else act(target, std::forward<decltype(arguments)>(arguments)...);
    };
}

class LayoutView : public LayoutOwner {
public:
    bool isClosing() { return ::isClosing(self()); }  // buttons ask before they call
    AnimationManager* timelines() const { return m_timelines; }

    // For the test that compares tables with layouts: told of each layout that was bound.
    static std::function<void(LayoutView* view, const Layout& layout)> onLoaded;

    const char* source() const { return m_source; }  // the file that loaded the layout, for whoever looks for a window's code

protected:
    template <class W, class... Args> static W* make(Args&&... args) { return createNode<W>(std::forward<Args>(args)...); }

    struct Sheets {
        void (*use)(int index, Node* node);
        int index = 0;
    };
    static constexpr Sheets common(int index) { return {CCLoadSprite::autoDoResourceByCommonIndex, index}; }
    static constexpr Sheets dozizedo(int index) { return {CCLoadSprite::autoDoResourceByDozizedoIndex, index}; }
    static constexpr Sheets worldSheets(int index) { return {CCLoadSprite::autoDoResourceByWorldIndex, index}; }
    static constexpr Sheets general(int index) { return {CCLoadSprite::autoDoResourceByGeneralIndex, index}; }
    static constexpr Sheets worldGuide(int index) { return {CCLoadSprite::autoDoWorldGuildByIndex, index}; }
    static constexpr Sheets itemIcons() {
        return {[](int, Node* node) { CCLoadSprite::autoDoResourceItemIcon(node); }};
    }
    static constexpr Sheets equipIcons() {
        return {[](int, Node* node) { CCLoadSprite::autoDoResourceEquipIcon(node); }};
    }
    static constexpr Sheets scienceIcons() {
        return {[](int, Node* node) { CCLoadSprite::autoDoResourceScienceIcon(node); }};
    }

    // Loads the sheets for this node's life, reads the layout and binds it. The node takes the layout's size.
    bool load(const std::string& layout, std::initializer_list<Sheets> sheets = {},
              std::source_location caller = std::source_location::current());

    void play(const std::string& timeline, std::function<void()> then = nullptr);
    template <class F> auto live(F callback) { return ::live(self(), std::move(callback)); }

    // Questions and notes, by text key. `yes` runs only while this window lives.
    void ask(const std::string& key, std::function<void()> yes);
    void askGold(const std::string& key, int gold, std::function<void()> yes);
    void askText(const std::string& text, std::function<void()> yes, int gold = 0);  // one with its places filled

    virtual bool prepare() { return true; }    // before all else: the base's own `init`
    virtual void bindCommon(const Layout&) {}  // members that a base has in some layouts
    Node* self();

private:
    Node* m_self = nullptr;
    const char* m_source = "";
    CCSafeObject<AnimationManager> m_timelines;
};
