#include "parts.h"

CCLabelVQ* addText(Node* parent, const std::string& name, Vec2 place, const TextLook& look) {
    auto* label = CCLabelVQ::create("", look.font);
    label->setName(name);
    label->setColor(look.color);
    label->setAnchorPoint({look.anchor, 0.5f});
    label->setPosition(place);
    label->setShrink(0.6f);
    label->setShrinkWidth(look.max);
    parent->addChild(label);
    return label;
}

Scale9Sprite* addPlate(Node* parent, const std::string& frame, Rect box) {
    auto* plate = CCLoadSprite::createScale9Sprite(frame);
    plate->setPreferredSize(box.size);
    plate->setAnchorPoint({0, 0});
    plate->setPosition(box.origin);
    parent->addChild(plate);
    return plate;
}

void centreBlock(std::initializer_list<Node*> lines, float gap) {
    const auto heightOf = [](Node* line) {
        auto* text = dynamic_cast<Label*>(line);
        return !line->isVisible() || (text && text->getString().empty()) ? 0 : line->boundingBox().size.height;
    };
    const Node* row = (*lines.begin())->getParent();
    if (!row) return;  // a layout without them
    float height = -gap;
    for (Node* line : lines)
        if (float own = heightOf(line)) height += own + gap;
    float top = (row->getContentSize().height + height) / 2;
    for (Node* line : lines)
        if (float own = heightOf(line)) {
            line->setPositionY(top - own * (1 - line->getAnchorPoint().y));
            top -= own + gap;
        }
}

void putInMiddle(Node* holder, Node* node, const std::string& name) {
    if (Node* before = holder->getChildByName(name)) before->removeFromParent();
    node->setName(name);
    node->setPosition(Vec2(holder->getContentSize()) / 2);
    holder->addChild(node);
}

void HeadingRow::setCellSize(Size size) {
    setContentSize(size);
    addPlate(this, "bgpin1.png", {{0, 2}, {size.width, 3}});
    m_text = addText(this, "m_heading", {12, 22}, {.color = palette::amber, .max = size.width - 24});
}

constexpr float kParagraphFont = 22;
float ParagraphRow::heightOf(const std::string& text, float width) {
    return Label::measure(text, CCLabelVQ::create()->getBMFontFilePath(), kParagraphFont, width).height;
}
void ParagraphRow::setCellSize(Size size) {
    setContentSize(size);
    m_text = addText(this, "text", {0, 0}, {.font = kParagraphFont});
    m_text->setAnchorPoint({0, 0});
    m_text->setDimensions(size.width, 0);
}

void fillBar(Node* filling, double part, double whole) {
    const float share = shareOf(part, whole);
    filling->setScaleX(share);
    filling->setVisible(share > 0);
}
