#pragma once
// Builds nodes from a layout file and binds its names to an owner's members and handlers. An owner lists them once:
//     void bindLayout(const Layout& layout) override {
//         static constexpr LayoutBinding<W> table[] = {{"m_listNode", &W::m_listNode}, {"onStopClick", &W::onStopClick}};
//         layout.bind(*this, table);
//     }
#include "engine/base/weak.h"
#include "engine/layout/timeline.h"
#include "engine/ui/control.h"
#include <variant>

// What the game tells the reader once, at its start.
using LayoutMaker = std::function<Node*(const LayoutItem& item, Size size)>;  // place, colour and the like are set afterwards
struct LayoutSettings {
    std::string language = "en";                                 // "zh": lines and fonts for Chinese
    std::function<std::string(const std::string& key)> text;     // without one, the key shows
    std::function<SpriteFrame*(const std::string& name)> frame;  // without one: the loaded sheets, then a file of that name
    std::map<std::string, LayoutMaker, std::less<>> makers;      // of the game's own node classes, by kind

    std::string textOf(const LayoutItem& item) const;
    SpriteFrame* findFrame(const std::string& name) const;  // white when there is none, with one log line
};
LayoutSettings& layoutSettings();

using ControlHandler = Control::Handler;

class Layout {
public:
    // A missing file gives an empty node of the window's size, so there is always a root. The suffix may be left out.
    static Layout load(const std::string& path);
    static Layout build(std::shared_ptr<const LayoutFile> file, const std::string& name);
    // One name alone, for owners that are asked about names one by one.
    static Layout ofMember(const std::string& name, Node* node);
    static Layout ofHandler(const std::string& name);  // a button's and a timeline's

    bool exists() const { return m_built->file != nullptr; }
    const std::string& name() const { return m_built->name; }
    Node* root() const { return m_built->root; }
    AnimationManager* animations() const { return m_built->animations; }  // lives as long as the root
    Node* find(std::string_view member) const;

    template <class W, class Row, size_t count> void bind(W& owner, const Row (&table)[count]) const {
        for (const Row& row : table) row.bind(owner, *this);
    }
    // The old way: the owner answers for each name by itself (see LayoutOwner).
    void bindTo(Ref* owner) const;

    // What the tables bound so far and the layout don't have in common; empty when all is well. Members that no code reads need no
    // row: they are told only when asked for.
    std::vector<std::string> differences(bool unreadToo = false) const;

    // For the rows of binding tables.
    Node* memberFor(const char* name) const;  // null when the layout lacks it
    void wrongKind(const char* name, const std::type_info& wanted) const;
    void handle(const char* name, const void* owner, ControlHandler handler) const;
    void handleCalls(const char* name, TimelineHandler handler) const;
    const ControlHandler& asked() const { return m_built->asked; }
    const TimelineHandler& askedForCalls() const { return m_built->askedForCalls; }
    bool isSingle() const { return m_built->single; }
    bool served() const { return m_built->served; }

private:
    void serve(const char* name, bool isForTimelines, const std::function<void(Control*)>& set) const;

    struct Member {
        std::string name;
        CCSafeObject<Node> node;
        bool bound, moves;
    };  // moves: in a timeline
    struct Button {
        std::string handler;
        CCSafeObject<Control> control;
        bool bound;
    };  // no control: timelines call it
    struct Built {
        std::string name;
        std::shared_ptr<const LayoutFile> file;
        CCSafeObject<Node> root;
        CCSafeObject<AnimationManager> animations;
        std::vector<Member> members;
        std::vector<Button> buttons;
        std::vector<std::string> faults;  // of tables
        bool single = false, served = false;
        ControlHandler asked;
        TimelineHandler askedForCalls;
    };
    std::shared_ptr<Built> m_built = std::make_shared<Built>();
};

// Something of that class for a member that the layout lacks, so that code needs no null tests.
template <class T> T* layoutStandIn() {
    if constexpr (requires {
                      { T::create() } -> std::convertible_to<T*>;
                  })
        return T::create();
    else return createNode<T>();
}

class Sprite;
class Scale9Sprite;
class Label;
class ClipNode;
class ControlButton;
class ControlSlider;
class EditBox;

// A row of a binding table: a name with a member that holds a node, or with a function that buttons call. One that takes a Node* is
// for timelines, which call nothing else: a layout that a server sent must not press buttons in the player's place.
// `More` are node classes that a game adds to the engine's.
template <class W, class... More> class LayoutBinding {
public:
    template <class T, class Base> constexpr LayoutBinding(const char* name, CCSafeObject<T> Base::* member)
        : m_name(name), m_target(std::in_place_type<CCSafeObject<T> W::*>, member), m_bind(bindMember<T>) {}
    constexpr LayoutBinding(const char* name, void (W::*handler)()) : m_name(name), m_target(handler), m_bind(bindHandler) {}
    constexpr LayoutBinding(const char* name, void (W::*handler)(Ref*)) : m_name(name), m_target(handler), m_bind(bindHandler) {}
    constexpr LayoutBinding(const char* name, void (W::*handler)(Ref*, ControlEvent))
        : m_name(name), m_target(handler), m_bind(bindHandler) {}
    constexpr LayoutBinding(const char* name, void (W::*handler)(Node*)) : m_name(name), m_target(handler), m_bind(bindCalls) {}

    void bind(W& owner, const Layout& layout) const { m_bind(*this, owner, &layout); }
    Node* held(W& owner) const { return m_bind(*this, owner, nullptr); }  // by the member now

private:
    template <class T> static Node* bindMember(const LayoutBinding& row, W& owner, const Layout* from) {
        CCSafeObject<T>& member = owner.*std::get<CCSafeObject<T> W::*>(row.m_target);
        if (!from) return member;
        const Layout& layout = *from;
        Node* node = layout.memberFor(row.m_name);
        if (T* fitting = dynamic_cast<T*>(node)) {
            member = fitting;
            return member;
        }
        if (node) layout.wrongKind(row.m_name, typeid(T));
        if (!member && !layout.isSingle()) member = layoutStandIn<T>();
        return member;
    }

    static Node* bindHandler(const LayoutBinding& row, W& owner, const Layout* layout) {
        if (layout)
            layout->handle(row.m_name, &owner, [handler = row.m_target, owner = WeakObject<W>(&owner)](Ref* sender, ControlEvent event) {
                CCSafeObject<W> kept = owner.get();  // it may close itself
                if (!kept) return;
                if constexpr (requires { kept->isClosing(); })  // a window on its way out answers no more
                    if (kept->isClosing()) return;
                if (auto* plain = std::get_if<void (W::*)()>(&handler)) ((*kept).**plain)();
                else if (auto* withSender = std::get_if<void (W::*)(Ref*)>(&handler)) ((*kept).**withSender)(sender);
                else if (auto* whole = std::get_if<void (W::*)(Ref*, ControlEvent)>(&handler)) ((*kept).**whole)(sender, event);
            });
        return nullptr;
    }

    static Node* bindCalls(const LayoutBinding& row, W& owner, const Layout* layout) {
        if (layout)
            layout->handleCalls(row.m_name,
                                [handler = std::get<void (W::*)(Node*)>(row.m_target), owner = WeakObject<W>(&owner)](Node* member) {
                                    if (CCSafeObject<W> kept = owner.get()) ((*kept).*handler)(member);
                                });
        return nullptr;
    }

    const char* m_name;
    std::variant<void (W::*)(), void (W::*)(Ref*), void (W::*)(Ref*, ControlEvent), void (W::*)(Node*), CCSafeObject<Node> W::*,
                 CCSafeObject<Layer> W::*, CCSafeObject<LayerColor> W::*, CCSafeObject<Sprite> W::*, CCSafeObject<Scale9Sprite> W::*,
                 CCSafeObject<Label> W::*, CCSafeObject<ClipNode> W::*, CCSafeObject<Control> W::*, CCSafeObject<ControlButton> W::*,
                 CCSafeObject<EditBox> W::*, CCSafeObject<More> W::*...>
        m_target;
    Node* (*m_bind)(const LayoutBinding&, W&, const Layout*);
};

// An owner that is asked about each name. `target` is the owner that the layout was loaded for.
class CCBMemberVariableAssigner {
public:
    virtual ~CCBMemberVariableAssigner() = default;
    virtual bool onAssignCCBMemberVariable(Ref* target, const char* name, Node* node) = 0;  // true: the name is known
};
class CCBSelectorResolver {
public:
    virtual ~CCBSelectorResolver() = default;
    virtual ControlHandler onResolveCCBCCControlSelector(Ref* target, const char* name) = 0;  // empty: unknown
    virtual TimelineHandler onResolveCCBCCCallFuncSelector(Ref*, const char*) { return nullptr; }
};

// An owner with a table; whoever asks it name by name is answered from the same table.
class LayoutOwner : public CCBMemberVariableAssigner, public CCBSelectorResolver {
public:
    virtual void bindLayout(const Layout&) {}
    bool onAssignCCBMemberVariable(Ref* target, const char* name, Node* node) override;
    ControlHandler onResolveCCBCCControlSelector(Ref* target, const char* name) override;
    TimelineHandler onResolveCCBCCCallFuncSelector(Ref* target, const char* name) override;
};
