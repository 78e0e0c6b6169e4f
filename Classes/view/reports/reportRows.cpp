#include "reportRows.h"
#include "Ext/utils/written.h"
#include "ReportView.h"
#include "engine/base/convert.h"
#include "records/fillRecord.h"

Rewards amountsOf(const Array* list) {
    Rewards rewards;
    eachDictionary(list, [&](const Dictionary& entry) {
        // With an id, "v" is its count; without one it is the thing itself.
        const int type = entry.getInt("t");
        const bool isThing = Reward{type}.isThing();
        if (isThing && !entry.has("id")) rewards.push_back({type, entry.getInt("v"), 0});
        else rewards.push_back({type, entry.getInt("id"), entry.getLong("v")});
    });
    return rewards;
}

template <class Row> static Row* plainRow(float width, float height, bool isPlated = false) {
    Row* row = createNode<Row>();
    row->setContentSize({width, height});
    if (isPlated) addPlate(row, "list_cell_bg1.png", {{4, 2}, {width - 8, height - 4}});
    return row;
}

TextRow* TextRow::create(const std::string& text, const std::string& value, Color3B colour) {
    auto* row = plainRow<TextRow>(DetectBgCell::kWidth, kHeight);
    addText(row, "m_nameText", {20, kHeight / 2}, {.font = 22, .color = colour, .max = value.empty() ? 576.f : 380.f})->setString(text);
    addText(row, "m_nunText", {DetectBgCell::kWidth - 20, kHeight / 2}, {.font = 22, .color = palette::amber, .anchor = 1, .max = 190})
        ->setString(value);
    return row;
}

RewardLine* RewardLine::create(const Reward& reward) { return create(reward, reward.count ? written::count(reward.count) : ""); }

RewardLine* RewardLine::create(const Reward& reward, const std::string& amount) {
    constexpr float width = DetectBgCell::kWidth;
    auto* line = plainRow<RewardLine>(width, kHeight);
    ItemCell* picture = ItemCell::create(reward, 42, {.counted = false});
    picture->setPosition(40, kHeight / 2);
    line->addChild(picture);
    addText(line, "m_nameText", {76, kHeight / 2}, {.font = 20, .max = width / 2 - 80})->setString(rewardName(reward));
    addText(line, "m_nunText", {width - 20, kHeight / 2}, {.font = 20, .color = palette::amber, .anchor = 1, .max = width / 2 - 20})
        ->setString(amount);
    return line;
}

PictureRow* PictureRow::create(const std::string& picture, const std::string& name, const std::string& value, const std::string& frame) {
    constexpr float kHeight = 96;
    auto* row = plainRow<PictureRow>(DetectBgCell::kWidth, kHeight, true);
    addPlate(row, "bgKuang_3.png", {{18, 8}, {80, 80}});
    Node* holder = Node::create();
    holder->setPosition(58, kHeight / 2);
    row->addChild(holder);
    if (!frame.empty()) icon(holder, frame, 72);
    Node* inner = Node::create();
    holder->addChild(inner);
    icon(inner, picture, frame.empty() ? 72 : 64);
    addText(row, "m_nameText", {116, kHeight / 2}, {.font = 22, .max = value.empty() ? 470.f : 280.f})->setString(name);
    addText(row, "m_nunText", {DetectBgCell::kWidth - 24, kHeight / 2}, {.font = 22, .color = palette::amber, .anchor = 1})
        ->setString(value);
    return row;
}

LordRow* LordRow::create(const Dictionary& lord) {
    constexpr float kHeight = 84;
    auto* row = plainRow<LordRow>(DetectBgCell::kWidth, kHeight, true);
    Node* holder = Node::create();
    holder->setPosition(54, kHeight / 2);
    row->addChild(holder);
    const LordFace face = faceOf(&lord);
    const CCSafeObject<Dictionary> kept = autoreleased(new Dictionary(lord));
    PlayerHead::in(holder, face, 66, {.tapped = [kept] { openLordOf(kept); }});
    addText(row, "m_nameText", {104, kHeight / 2}, {.font = 22, .color = palette::amber, .max = 360})->setString(face.nameWithTag());
    addText(row, "m_nunText", {DetectBgCell::kWidth - 24, kHeight / 2}, {.font = 20, .anchor = 1})
        ->setString(lord.has("lv") ? lang("102272", lord.getInt("lv")) : "");
    return row;
}

MailItemCell* MailItemCell::create(const std::string& name, const std::string& picture, std::function<void()> tapped) {
    constexpr float kHeight = 84;
    auto* cell = plainRow<MailItemCell>(DetectBgCell::kWidth / 2 - 8, kHeight, true);
    Node* holder = Node::create();
    holder->setPosition(48, kHeight / 2);
    cell->addChild(holder);
    icon(holder, picture, 64);
    CCLabelVQ* text = addText(cell, "m_nameTxt", {90, kHeight / 2}, {.font = 18});
    text->Label::setDimensions(200, 60);
    text->Label::setAlignment(TextHAlignment::left, TextVAlignment::center);
    text->setString(name);
    if (tapped) TapArea::over(cell, std::move(tapped));
    return cell;
}

PictureRow* DetectGeneralInfoCell::create(const Dictionary& general) {
    const std::string id = general.getString("genId");
    return PictureRow::create(CCCommonUtils::getPropById(id, "pic") + ".png",
                              CCCommonUtils::getNameById(id),
                              general.has("num") ? written::count(general.getLong("num")) : lang("102272", general.getInt("level")),
                              CCCommonUtils::getToolBgByColor(toInt(CCCommonUtils::getPropById(id, "color"))));
}
