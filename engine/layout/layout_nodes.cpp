/*
 * Makes a tree of nodes from a file's items, in one pass that relies on parents standing before
 * their children. For each item the game's own makers are asked first, then the table of kinds;
 * afterwards the node is placed, scaled, coloured and hung below its parent. Nodes and spaces run
 * parallel to the items, so one index serves all three. A sprite fitted into a box changes the
 * scale in which its children count, which is undone for them here. Colours spread downwards in a
 * second pass, once the tree is whole.
 */
#include "layout_nodes.h"
#include "engine/base/log.h"
#include "engine/layout/layout.h"
#include "engine/scene/clip.h"
#include "engine/scene/director.h"
#include "engine/scene/nine_slice.h"
#include "engine/text/label.h"
#include "engine/ui/control_button.h"
#include "engine/ui/edit_box.h"

namespace {
constexpr Color3B kBone{0xef, 0xe6, 0xd0}, kDim{0xa9, 0xb6, 0xbc};
constexpr float kDesignSize = 30, kSmallest = 0.7f;  // of the bitmap fonts; of a text that shrinks into its box

// Matches by ending, so "bmlabel" and "ttflabel" count, and so does a game's own kind that ends
// this way.
bool isText(const LayoutItem& item) { return item.kind.ends_with("label"); }

// Also stands in for unknown kinds, so that their children still have a parent.
Node* makeNode(const LayoutItem& item, Size size) {
    if (item.has(LayoutItem::clip)) return ClipNode::create(size);
    Node* node = Node::create();
    node->setContentSize(size);
    return node;
}

Node* makeLayer(const LayoutItem& item, Size size) {
    Layer* layer = Layer::create();
    layer->setContentSize(size);
    if (item.has(LayoutItem::swallow)) layer->setTouchEnabled(true);
    return layer;
}

// The colour comes later, from setLooks.
Node* makeShade(const LayoutItem&, Size size) { return LayerColor::create({}, size.width, size.height); }

Node* makeModal(const LayoutItem&, Size size) {
    Layer* layer = Layer::create();
    layer->setContentSize(size);
    layer->setTouchEnabled(true);
    return layer;
}

Node* makeModalShade(const LayoutItem& item, Size size) {
    // The cast holds because makeShade creates a LayerColor.
    auto* layer = static_cast<LayerColor*>(makeShade(item, size));
    layer->setTouchEnabled(true);
    return layer;
}

// The size is left unused here: fit scales the sprite once its picture is known.
Node* makeSprite(const LayoutItem& item, Size) {
    return item.frame.empty() ? Sprite::create() : Sprite::createWithSpriteFrame(layoutSettings().findFrame(item.frame));
}

Scale9Sprite* nineSlice(const LayoutItem& item, const std::string& frame, Size size) {
    if (frame.empty()) return Scale9Sprite::create();
    auto* sprite = Scale9Sprite::createWithSpriteFrame(layoutSettings().findFrame(frame));
    if (item.slice) sprite->setInsets((*item.slice)[0], (*item.slice)[1], (*item.slice)[2], (*item.slice)[3]);
    // Without a full box the sprite keeps the size it was created with. makeButton passes an empty
    // one on purpose, since the button sizes its backgrounds itself.
    if (size.width > 0 && size.height > 0) sprite->setPreferredSize(size);
    return sprite;
}
Node* makeNine(const LayoutItem& item, Size size) { return nineSlice(item, item.frame, size); }

// English stands in bitmap fonts, Chinese in the system's; "bmlabel" and "ttflabel" say which. Without its text, which comes last:
// each change lays the words out anew.
void fillText(Label& label, const LayoutItem& item, float fontSize, Size box) {
    bool bitmap = item.kind == "bmlabel", system = item.kind == "ttflabel";
    // A negative border means that the file gave none: 0 for "ttflabel", 2 for the others. So a
    // plain "label" without a face takes Helvetica_border, and with border=0 Arial_Bold.
    float border = item.border >= 0 ? item.border : system ? 0 : 2;
    std::string face = !item.face.empty() ? item.face : bitmap || border == 0 ? "Arial_Bold" : "Helvetica_border";
    // The border is drawn for size 30 and scales with the font: 2 at size 24 gives 1.6 + 0.2,
    // rounded to 2. The 0.2 keeps thin outlines from vanishing early: 1 at size 10 gives 0.53 and
    // still 1.
    if (!system) label.setBMFontFilePath(face + ".fnt");
    else if (border > 0) label.enableOutline({0x14, 0x18, 0x1b}, int(std::round(border * fontSize / kDesignSize + 0.2f)));
    // A plain "label" changes to system fonts with the language; "bmlabel" stays with its bitmap
    // font in any.
    if (system || (!bitmap && layoutSettings().language != "en")) label.setSystemFontOnly(true);
    label.setFontSize(fontSize);
    label.setDimensions(box.width, box.height);
    label.setShrink(kSmallest);
}

Node* makeLabel(const LayoutItem& item, Size size) {
    Label* label = Label::create();
    fillLabel(*label, item, size);
    return label;
}

// Words keep off the sides of a button or an edit box.
Size roomForWords(Size size) { return {size.width - std::min(size.width * 0.14f, 24.f), size.height * 0.8f}; }

Node* makeButton(const LayoutItem& item, Size size) {
    // The backgrounds get no size of their own; setPreferredSize below gives the button's.
    auto* button = ControlButton::create(nineSlice(item, item.frame, {}));
    struct Look {
        const std::string& frame;
        ControlState state;
    };
    for (const Look& look : {Look{item.down, ControlState::highlighted}, Look{item.disabled, ControlState::disabled}})
        if (!look.frame.empty()) button->setBackgroundSpriteForState(nineSlice(item, look.frame, {}), look.state);
    button->setPreferredSize(size);
    float fontSize = item.font > 0 ? item.font : 26;
    Label* title = Label::create();
    // The room for words: a button of 100 x 50 leaves 86 x 40, one 300 wide leaves 276, as the
    // margin stops at 24.
    fillText(*title, item, fontSize, roomForWords(size));
    title->setAlignment(TextHAlignment::center, TextVAlignment::center);
    button->setTitleFontSize(fontSize);
    button->setTitleLabelForState(title, ControlState::normal);
    button->setTitleColorForState(kBone, ControlState::normal);
    button->setTitleColorForState(item.offColor.value_or(kDim), ControlState::disabled);
    // Set after font, box and colours, so the words are laid out with all of them in place.
    button->setTitleForState(layoutSettings().textOf(item), ControlState::normal);
    button->setReach(item.reach);
    return button;
}

Node* makeEdit(const LayoutItem& item, Size size) {
    auto* box = EditBox::create(size, nineSlice(item, item.frame, size));
    box->setFontSize(item.font > 0 ? item.font : 24);
    box->setFontColor(kBone);
    box->setPlaceholderFontColor(kDim);
    // The item's text is the hint in the empty box, not its content.
    box->setPlaceHolder(layoutSettings().textOf(item));
    box->setReach(item.reach);
    if (item.max > 0) box->setMaxLength(int(item.max));
    return box;
}

struct Kind {
    std::string_view name;
    Node* (*make)(const LayoutItem& item, Size size);
};
// The three label kinds share a maker, because fillText looks at the kind again.
constexpr Kind kinds[] = {
    {"node", makeNode},
    {"layer", makeLayer},
    {"shade", makeShade},
    {"sprite", makeSprite},
    {"nine", makeNine},
    {"button", makeButton},
    {"edit", makeEdit},
    {"label", makeLabel},
    {"bmlabel", makeLabel},
    {"ttflabel", makeLabel},
    {"modal", makeModal},
    {"modalshade", makeModalShade},
};

struct Blend {
    std::string_view name;
    BlendFunc blend;
};
constexpr Blend blends[] = {{"add", kBlendAdd}, {"cut", kBlendCut}, {"normal", kBlendNormal}};

CCSafeObject<Node> make(const LayoutFile& file, const LayoutItem& item, Size size) {
    const auto& own = layoutSettings().makers;
    // Asked first, so a game can replace a kind of the engine. A maker that returns null leaves
    // the item to the table below.
    if (auto found = own.find(item.kind); found != own.end())
        if (Node* node = found->second(item, size)) return node;
    for (const Kind& kind : kinds)
        if (kind.name == item.kind) return kind.make(item, size);
    logWarn("{}: no kind {}", file.name, item.kind);
    return makeNode(item, size);
}

// A sized sprite shows its picture as large as fits. Its children count in the points of that size, so they are brought over into
// the picture's own.
struct Space {
    // Where the picture begins within the item's box, and how much it was scaled. The defaults
    // change nothing for children.
    Vec2 offset;
    float scale = 1;
};

// A picture of 200 x 100 in a box of 100 x 100 gets scale 0.5 and leaves {0, 50} spare, so it
// begins at {0, 25}. `place` moves because the anchor now refers to the picture and not to the
// box: with anchor 0 it goes up by 25, with 0.5 it stays. Without a box or a picture nothing is
// fitted.
Space fit(Node* sprite, const LayoutItem& item, Size size, Vec2& place) {
    Size picture = sprite->getContentSize();
    if (size.width <= 0 || size.height <= 0 || picture.width <= 0 || picture.height <= 0) return {};
    float scale = std::min(size.width / picture.width, size.height / picture.height);
    Vec2 spare = Vec2(size) - Vec2(picture) * scale;
    place += {spare.x * (0.5f - item.anchor.x) * item.scale.x, spare.y * (0.5f - item.anchor.y) * item.scale.y};
    return {spare / 2, scale};
}

void setLooks(Node* node, const LayoutItem& item) {
    // Text without a colour gets the default one; other nodes keep what their maker gave them.
    if (item.color || isText(item)) node->setColor(item.color.value_or(kBone));
    // The parser keeps opacity within 0 to 255, so the cast can't wrap.
    if (item.opacity < 255) node->setOpacity(uint8_t(item.opacity));
    if (item.has(LayoutItem::hidden)) node->setVisible(false);
    auto* sprite = dynamic_cast<Sprite*>(node);
    auto* shade = dynamic_cast<LayerColor*>(node);
    if (sprite && item.has(LayoutItem::gray)) sprite->setGray(true);
    for (const Blend& row : blends)
        if (row.name == item.blend) {
            if (sprite) sprite->setBlendFunc(row.blend);
            if (shade) shade->setBlendFunc(row.blend);
        }
}

void colourAllBelow(Node* node) {
    node->setCascadeColorEnabled(true);
    for (auto& child : node->getChildren()) colourAllBelow(child);
}
}

void fillLabel(Label& label, const LayoutItem& item, Size size) {
    fillText(label, item, item.font > 0 ? item.font : 24, size);
    // The flags win. Without them, text in a box or with a centred anchor is centred, and other
    // text grows away from its anchor: left-aligned for 0, right-aligned for 1.
    auto side = item.has(LayoutItem::left)                ? TextHAlignment::left
                : item.has(LayoutItem::right)             ? TextHAlignment::right
                : size.width > 0 || item.anchor.x == 0.5f ? TextHAlignment::center
                : item.anchor.x < 0.5f                    ? TextHAlignment::left
                                                          : TextHAlignment::right;
    label.setAlignment(side, item.has(LayoutItem::top) ? TextVAlignment::top : TextVAlignment::center);
    // A maximum width counts only when there is no box, whose width is the limit already.
    if (size.width <= 0 && item.max > 0) label.setShrinkWidth(item.max);
    label.setString(layoutSettings().textOf(item));
}

std::vector<CCSafeObject<Node>> makeLayoutNodes(const LayoutFile& file, std::map<int, AnimationManager::Member>& moving) {
    float height = Director::getInstance()->getWinSize().height;
    std::vector<CCSafeObject<Node>> nodes;
    std::vector<Space> spaces;
    nodes.reserve(file.items.size());
    spaces.reserve(file.items.size());
    for (const LayoutItem& item : file.items) {
        // Growth can push a length below zero in a low window: "100+1" at a height of 700 gives
        // -52. It becomes 0, which means no box.
        Size size{std::max(0.f, item.width.on(height)), std::max(0.f, item.height.on(height))};
        Vec2 place{item.x.on(height), item.y.on(height)};
        CCSafeObject<Node> node = make(file, item, size);
        // Must run before `place` is converted, since it moves it in the points of the file.
        Space own = item.kind == "sprite" ? fit(node, item, size, place) : Space();
        Space around = item.parent >= 0 ? spaces[item.parent] : Space();
        // Into the parent picture's own points: with offset {0, 25} and scale 0.5, a child at {50,
        // 50} goes to {100, 50}, the middle of a 200 x 100 picture. The child's scale of 1 / 0.5 =
        // 2 makes up for the parent's.
        place = (place - around.offset) / around.scale;
        Vec2 scale{own.scale / around.scale, own.scale / around.scale};

        bool flipX = item.has(LayoutItem::flipX), flipY = item.has(LayoutItem::flipY);
        if (auto* sprite = dynamic_cast<Sprite*>(node.get())) {
            sprite->setFlippedX(flipX);
            sprite->setFlippedY(flipY);
        } else {
            // Other nodes are mirrored by a negative scale, which takes their children along.
            scale = {flipX ? -scale.x : scale.x, flipY ? -scale.y : scale.y};
        }
        // Layers may place themselves by their corner; switched off, a position means the anchor
        // for all kinds.
        node->ignoreAnchorPointForPosition(false);
        node->setAnchorPoint(item.anchor);
        node->setPosition(place);
        if (Vec2 shown{scale.x * item.scale.x, scale.y * item.scale.y}; shown != Vec2(1, 1)) {
            node->setScaleX(shown.x);
            node->setScaleY(shown.y);
        }
        if (item.turn != 0) node->setRotation(item.turn);
        if (item.skew != Vec2()) {
            node->setSkewX(item.skew.x);
            node->setSkewY(item.skew.y);
        }
        node->setGlobalZOrder(item.globalZ);
        node->setName(item.name);
        setLooks(node, item);
        if (item.parent >= 0) nodes[item.parent]->addChild(node, item.z, item.tag);
        else node->setTag(item.tag);
        // The caller has put in the places of the items that move. The size of `nodes` is this
        // item's place only until the push below. The scale handed over leaves out the item's own,
        // and the last value turns distances in the file into the parent's points.
        if (auto found = moving.find(int(nodes.size())); found != moving.end())
            found->second = {node.get(), place, scale, 1 / around.scale};
        nodes.push_back(std::move(node));
        spaces.push_back(own);
    }
    // Waits for the whole tree, as children are added after their parents.
    for (size_t i = 0; i < nodes.size(); ++i)
        if (file.items[i].color && !isText(file.items[i]) && nodes[i]->getChildrenCount()) colourAllBelow(nodes[i]);
    return nodes;
}
