// What scripts know of the engine: values, the tree, pictures, texts, buttons, lists and a few actions.
#include "binder.h"
#include "engine/base/log.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "engine/scene/sprite.h"
#include "engine/ui/control_button.h"
#include "engine/ui/scroll_view.h"

using Text = const std::string&;

// Leaves one new table on top of the stack. lua_setfield takes the number off again, so the table
// is back at the top for the next field and for the caller.
static void pushNumbers(lua_State* L, std::initializer_list<std::pair<const char*, float>> fields) {
    lua_newtable(L);
    for (auto [name, number] : fields) {
        lua_pushnumber(L, number);
        lua_setfield(L, -2, name);
    }
}
void binder::push(lua_State* L, const Rect& rect) {
    pushNumbers(L, {{"x", rect.origin.x}, {"y", rect.origin.y}, {"width", rect.size.width}, {"height", rect.size.height}});
}
void binder::push(lua_State* L, const Size& size) { pushNumbers(L, {{"width", size.width}, {"height", size.height}}); }
void binder::push(lua_State* L, const Vec2& point) { pushNumbers(L, {{"x", point.x}, {"y", point.y}}); }

// Calls itself for what a list or map holds. Four free slots are enough for one level, its table,
// key and value, and the level below asks for its own. Where the stack can't grow, that part
// becomes nil.
void binder::push(lua_State* L, const Value& json) {
    using enum Value::Kind;
    const Value::Kind kind = json.kind();
    if (kind == none || !lua_checkstack(L, 4)) return lua_pushnil(L);
    if (kind == boolean) return push(L, json.asBool());
    if (kind == integer || kind == real) return push(L, json.asDouble());
    if (kind == text) return push(L, json.asString());
    lua_newtable(L);
    for (size_t i = 0; i < json.size(); ++i) {
        // Lists count from 1 in Lua, so element 0 goes to key 1. An element of kind none comes as
        // nil, and lua_rawset with nil stores nothing: [1, null, 3] gives a table with keys 1 and
        // 3 only, whose length scripts can't rely on.
        if (kind == map) push(L, json.keyAt(i));
        else push(L, i + 1);
        push(L, json[i]);
        lua_rawset(L, -3);
    }
}

static void bindValues(ScriptEngine& scripts) {
    bindClass<Ref>(scripts, {"cc.Ref"}, {{"getReferenceCount", [](Ref& object) { return object.getReferenceCount(); }}});
    bindClass<ValueObject>(scripts,
                           {"cc.Value", "cc.Ref"},
                           {
                               {"boolValue", &ValueObject::boolValue},
                               {"doubleValue", &ValueObject::doubleValue},
                               {"getCString", &ValueObject::getText},
                               {"intValue", &ValueObject::intValue},
                           });
    bindClass<String>(scripts, {"cc.String", "cc.Value"}, {{"create", &String::create}});
    bindClass<Integer>(scripts, {"cc.Integer", "cc.Value"}, {{"create", &Integer::create}, {"getValue", &Integer::getValue}});
    bindClass<Bool>(scripts, {"cc.Bool", "cc.Value"}, {{"create", &Bool::create}, {"getValue", &Bool::getValue}});
    bindClass<Array>(scripts,
                     {"cc.Array", "cc.Ref"},
                     {
                         {"addObject", &Array::addObject},
                         {"count", &Array::count},
                         {"create", [] { return Array::create(); }},
                         {"objectAtIndex", [](Array& array, int index) { return array.objectAtIndex(size_t(index)); }},
                     });
    // Keys are checked with lua_isstring, which takes numbers too, so a script may write 5 and
    // reaches the key "5". The object given to setObject may be nil, as it is a pointer.
    bindClass<Dictionary>(scripts,
                          {"cc.Dictionary", "cc.Ref"},
                          {
                              {"count", &Dictionary::count},
                              {"create", &Dictionary::create},
                              {"getString", [](Dictionary& dictionary, Text key) { return dictionary.getString(key); }},
                              {"objectForKey", [](Dictionary& dictionary, Text key) { return dictionary.objectForKey(key); }},
                              {"setObject", [](Dictionary& dictionary, Ref* object, Text key) { dictionary.setObject(object, key); }},
                          });
    bindClass<void>(scripts, {"cc.Json"}, {{"decode", [](Text json) { return Value::parse(json); }}});
}

// The tree would stop the game over these.
static void addChild(Node& parent, Node& child) {
    bool isAbove = false;
    // The walk starts at the parent itself, so a node added to itself is caught too. If A holds B
    // and a script adds A to B, the walk goes from B to A and finds the child there.
    for (Node* node = &parent; node; node = node->getParent()) isAbove |= node == &child;
    if (isAbove || child.getParent()) logWarn("script: a node can hang in one place only");
    else parent.addChild(&child);
}

static void bindNodes(ScriptEngine& scripts) {
    bindClass<void>(scripts, {"cc.Director"}, {{"getWinSize", [] { return Director::getInstance()->getWinSize(); }}});
    // Points, sizes and colours come in as single numbers because argument can't read them from a
    // table; results such as that of getContentSize go out through push as a table with width and
    // height. Colour parts and opacity given as uint8_t are clamped by argument and do not wrap:
    // 300 arrives as 255 and -5 as 0.
    bindClass<Node>(scripts,
                    {"cc.Node", "cc.Ref"},
                    {
                        {"addChild", addChild},
                        {"convertToNodeSpace", [](Node& node, float x, float y) { return node.convertToNodeSpace({x, y}); }},
                        {"convertToWorldSpace", [](Node& node, float x, float y) { return node.convertToWorldSpace({x, y}); }},
                        {"create", &Node::create},
                        {"findByName", &Node::findByName},
                        {"getChildByTag", &Node::getChildByTag},
                        {"getContentSize", &Node::getContentSize},
                        {"getParent", &Node::getParent},
                        {"getPositionX", &Node::getPositionX},
                        {"getPositionY", &Node::getPositionY},
                        {"getTag", &Node::getTag},
                        {"isRunning", &Node::isRunning},
                        {"isVisible", &Node::isVisible},
                        {"removeAllChildren", &Node::removeAllChildren},
                        {"removeFromParent", &Node::removeFromParent},
                        {"runAction", [](Node& node, Action& action) { node.runAction(action.clone()); }},  // others may run it too
                        {"setAnchorPoint", [](Node& node, float x, float y) { node.setAnchorPoint({x, y}); }},
                        {"setColor", [](Node& node, uint8_t red, uint8_t green, uint8_t blue) { node.setColor({red, green, blue}); }},
                        {"setContentSize", [](Node& node, float width, float height) { node.setContentSize({width, height}); }},
                        {"setLocalZOrder", &Node::setLocalZOrder},
                        {"setName", &Node::setName},
                        {"setOpacity", &Node::setOpacity},
                        {"setPosition", [](Node& node, float x, float y) { node.setPosition(x, y); }},
                        {"setScale", &Node::setScale},
                        {"setScaleX", &Node::setScaleX},
                        {"setTag", &Node::setTag},
                        {"setVisible", &Node::setVisible},
                        {"stopAllActions", &Node::stopAllActions},
                    });
    bindClass<Sprite>(scripts, {"cc.Sprite", "cc.Node"}, {{"getSpriteFrame", &Sprite::getSpriteFrame}});
    // A size left off is 24; given ones are held between 1 and 300, so 0 becomes 1 and 1000
    // becomes 300.
    bindClass<Label>(
        scripts,
        {"cc.Label", "cc.Node"},
        {
            {"create", [](Text text, float size) { return Label::createWithSystemFont(text, "", std::clamp(size, 1.f, 300.f)); }, {24.}},
            {"getString", &Label::getString},
            {"setString", &Label::setString},
        });
}

static void bindWidgets(ScriptEngine& scripts) {
    bindClass<ControlButton>(scripts,
                             {"cc.ControlButton", "cc.Node"},
                             {
                                 {"isEnabled", &ControlButton::isEnabled},
                                 {"onClick",
                                  [](ControlButton& button, ScriptFunction function) {
                                      // The handler runs after onClick has returned, so it holds
                                      // its own copy of the script function. The script gets the
                                      // sender as its one argument, and the event is dropped,
                                      // since only touchUpInside is asked for.
                                      button.addHandler(ControlEvent::touchUpInside,
                                                        [function](Ref* sender, ControlEvent) { function({sender}); });
                                  }},
                                 {"setEnabled", &ControlButton::setEnabled},
                             });
    bindClass<ScrollView>(
        scripts,
        {"cc.ScrollView", "cc.Node"},
        {
            {"create",
             [](float width, float height) {
                 // No row sets the direction, so a view made by a script is vertical unless native
                 // code changes it. Offsets that a script asks for pass through clampedOffset
                 // first, so getContentOffset may give back another one.
                 ScrollView* view = ScrollView::create({width, height});
                 view->setDirection(ScrollView::vertical);
                 return view;
             }},
            {"getContentOffset", &ScrollView::getContentOffset},
            {"getViewSize", &ScrollView::getViewSize},
            {"setContentOffset", [](ScrollView& view, float x, float y) { view.setContentOffset(view.clampedOffset({x, y})); }},
        });
}

static void bindActions(ScriptEngine& scripts) {
    // One row and no objects for each of these names. The actions they return still count as
    // arguments, because objectAt goes by dynamic_cast to the native type and not by the name
    // bound here.
    const auto bind = [&](const char* type, ScriptRow create) { bindClass<void>(scripts, {type}, {create}); };
    bind("cc.CallFunc",
         {"create", [](ScriptFunction function) { return CallAction::create(std::function<void()>([function] { function(); })); }});
    bind("cc.DelayTime", {"create", &DelayTime::create});
    bind("cc.FadeTo", {"create", [](float seconds, uint8_t opacity) { return FadeTo::create(seconds, opacity); }});
    bind("cc.MoveBy", {"create", [](float seconds, float x, float y) { return MoveBy::create(seconds, {x, y}); }});
    // A nil passes the check of the arguments, as the parameter is a pointer, and arrives as null;
    // RepeatForever::create is not called for it. An object of another kind is refused by fits
    // before this runs.
    bind("cc.RepeatForever", {"create", [](FiniteTimeAction* action) { return action ? RepeatForever::create(action) : nullptr; }});
    bind("cc.ScaleTo", {"create", [](float seconds, float scale) { return ScaleTo::create(seconds, scale); }});
    // Each element up to the table's length must be a FiniteTimeAction, or fits refuses the whole
    // call. An empty table has nothing to refuse and arrives as an empty list.
    bind("cc.Sequence", {"create", [](const std::vector<FiniteTimeAction*>& actions) { return Sequence::create(actions); }});
}

// The order puts a class behind the one it names as its base: cc.Ref comes from bindValues,
// cc.Node from bindNodes, and the widgets name cc.Node.
void registerEngineClasses(ScriptEngine& scripts) {
    bindValues(scripts);
    bindNodes(scripts);
    bindWidgets(scripts);
    bindActions(scripts);
}
