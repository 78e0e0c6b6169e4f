/*
 * Turns a building's "information" text into a table of levels and shows it in a scrolling list.
 * readLevelTable makes rows, cells and translated lines; addLevelTable has TableDrawing hang them
 * below each other and wraps the result in a ScrollView. The window's init chooses between a
 * building that stands, whose level is marked, and a mere type, where nothing is. The area must
 * have its final size before the table is added, as columns and scrolling are measured from it.
 */
#include "BuildMoreInfoView.h"
#include "Ext/CCCommonUtils.h"
#include "controller/city/FunBuildController.h"
#include "engine/base/convert.h"
#include "view/city/buildingTexts.h"

using CCCommonUtils::splitString;

// "a|b,5*c;d" gives two rows: the first with one cell of one line, the second with two cells, the
// first of which holds the lines "b,5" and "c". Each line then goes through textOf.
LevelTable readLevelTable(const std::string& information) {
    auto textOf = [](const std::string& line) {
        const std::vector<std::string> parts = splitString(line, ",");
        // A line with more than two numbers becomes an empty text instead of being dropped, so the
        // lines after it keep their places.
        if (parts.empty() || parts.size() > 3) return std::string();
        std::vector<std::string> numbers;
        for (size_t i = 1; i < parts.size(); ++i) numbers.push_back(CC_CMDITOA(toInt(parts[i])));
        return langWith(parts[0], numbers);
    };
    LevelTable table;
    for (auto& row : splitString(information, "|")) {
        table.emplace_back();
        for (auto& cell : splitString(row, ";")) {
            table.back().emplace_back();
            for (auto& line : splitString(cell, "*")) table.back().back().push_back(textOf(line));
        }
    }
    return table;
}

namespace {
// Hangs rows below each other from its origin: plates behind, all texts in front, so that each kind is drawn in one go.
struct TableDrawing {
    enum Depth { kPlates, kLines, kTexts };
    static constexpr float kFirstColumn = 100;
    static constexpr float kRadarText = 217;  // where its long third column begins
    float width;
    bool isRadar;
    Node* node = Node::create();
    // How far down the table reaches so far. Rows are placed at minus this value, and in the end
    // it is the height of the scrolled content.
    float height = 0;

    // Anchored at its upper left corner, like the texts, so both can be placed by the row's top
    // and grow downward.
    Node* plate(const char* frame, Vec2 topLeft, Size size, Depth depth = kPlates) {
        Scale9Sprite* sprite = CCLoadSprite::createScale9Sprite(frame);
        sprite->setContentSize(size);
        sprite->setAnchorPoint({0, 1});
        sprite->setPosition(topLeft);
        node->addChild(sprite, depth);
        return sprite;
    }

    CCLabelVQ* text(const std::string& line, float fontSize, Vec2 topLeft, float boxWidth, TextHAlignment align) {
        // A box height of 0 lets the label wrap and grow as tall as its words need; addRow
        // measures it afterwards.
        CCLabelVQ* label = CCLabelVQ::create(line, fontSize, {boxWidth, 0}, align);
        label->setAnchorPoint({0, 1});
        label->setPosition(topLeft);
        node->addChild(label, kTexts);
        return label;
    }

    // A title that is wider than its column gets smaller letters, and beyond that narrower ones.
    static void fitTitle(CCLabelVQ& title, float column) {
        // In a column of 100, a title 122 wide loses floor(22 / 11) = 2 points of size. One 160
        // wide exceeds 128 and is squeezed to 128 / 160 = 0.8 instead. Letters don't go below 15
        // here, nor the squeeze below half.
        const float wide = std::floor(title.getContentSize().width);
        if (wide > column + 28) title.setScaleX(std::max((column + 28) / wide, 0.5f));
        else if (wide > column) title.setFontSize(std::max(title.getFontSize() - std::floor((wide - column) / 11), 15.f));
    }

    // One picture serves both halves: each is stretched to half the width and the right one is
    // mirrored. It must run before `height` grows, as it sets them on the bottom edge of the row
    // being drawn.
    void addOrnaments(float rowHeight) {
        for (int side : {0, 1}) {
            Sprite* half = CCLoadSprite::createSprite("biaoti_di.png");
            half->setAnchorPoint({0, 0});
            half->setScaleX(width / 2 / half->getContentSize().width);
            half->setFlippedX(side == 1);
            half->setPosition(side * width / 2, -height - rowHeight);
            node->addChild(half, kLines);
        }
    }

    void addRow(const LevelTable::value_type& cells, int number, bool isMarked) {
        // The first column is 100 wide and the others share the rest: a width of 600 and five
        // cells give floor(500 / 4) = 125, so cells begin at 0, 100, 225, 350 and 475. A lone cell
        // would divide by zero, hence the 0; it takes the full width.
        const float column = cells.size() > 1 ? std::floor((width - kFirstColumn) / (cells.size() - 1)) : 0;
        // For the radar the third cell begins at 217 whatever the even share would be; widthOf
        // follows, so its second cell is 117 wide.
        auto leftOf = [&](size_t cell) { return cell == 0 ? 0 : cell == 2 && isRadar ? kRadarText : kFirstColumn + (cell - 1) * column; };
        auto widthOf = [&](size_t cell) { return (cell + 1 < cells.size() ? leftOf(cell + 1) : width) - leftOf(cell); };
        // Texts are made first because only they tell how tall the row is. The plates can be added
        // afterwards and still lie behind, since their depth decides.
        float rowHeight = 0;
        for (size_t cell = 0; cell < cells.size(); ++cell) {
            float down = 0;
            for (const std::string& line : cells[cell]) {
                const Vec2 place(leftOf(cell) + (cell ? 8 : 0), -height - down - 18);
                CCLabelVQ* label =
                    text(line, 20, place, widthOf(cell) - (cell ? 14 : 0), cell ? TextHAlignment::left : TextHAlignment::center);
                if (cell && number) label->setColor({201, 214, 167});
                if (cell && !number) fitTitle(*label, widthOf(cell));
                // Drawn across the table by the second cell alone, so a line of text gets one rule
                // and not one for each column. The header's first line has none.
                if (cell == 1 && (number || down)) plate("line_scale9sprite.png", {6, -height - down}, {width - 12, 2}, kLines);
                // Two lines of 24 each take 2 * (24 + 35) = 118; a text starts 18 below the top of
                // its share.
                down += std::floor(label->boundingBox().size.height) + 35;
            }
            // The tallest cell sets the height for the whole row.
            rowHeight = std::max(rowHeight, down);
        }
        const Vec2 corner(0, -height);
        plate(number % 2 ? "list_cell_bg1.png" : "list_cell_bg2.png", corner, {width, rowHeight});
        if (number == 0) addOrnaments(rowHeight);
        if (isMarked) {
            Node* mark = plate("dangqian.png", corner, {width, rowHeight});
            mark->setName("current level");
        }
        // A lying strip as long as the row is high, turned to hang down from its corner. It starts
        // at cell 1, so the left edge gets none.
        for (size_t cell = 1; cell < cells.size(); ++cell)
            plate("UI_hengtiao.png", corner + Vec2(leftOf(cell), 0), {rowHeight, 2}, kLines)->setRotation(90);
        // Must come last: everything above is placed from the top of this row.
        height += rowHeight;
    }
};
}

void BuildMoreInfoView::bindLayout(const Layout& layout) {
    using W = BuildMoreInfoView;
    static constexpr Binding<W> table[] = {BIND(m_infoList),  BIND(m_mainNode),  BIND(m_listbg),    BIND(m_tabdecoration),
                                           BIND(m_titleText), BIND(m_titletips), BIND(onCloseClick)};
    layout.bind(*this, table);
}

bool BuildMoreInfoView::init(int buildingId, int level) {
    if (!load("BuildMoreInfoView")) return false;
    // May be null, which leaves out the tip; with a negative level it leaves out title and table
    // too.
    const FunBuildInfo* record = FunBuildController::getInstance()->getFunbuildById(buildingId);
    const std::string tip = record ? lang(record->description) : "";
    m_titletips->setString(tip);
    m_tabdecoration->setVisible(!tip.empty());

    // Spare height goes to the list. With 200 to spare and a tip, the list moves down 200 but
    // grows only 126, which leaves the tip its 74.
    const float extra = std::floor(getExtendHeight()), tipHeight = tip.empty() ? 0 : 74;
    m_mainNode->setPositionY(m_mainNode->getPositionY() + std::floor(extra / 2));
    m_listbg->setContentSize({m_listbg->getContentSize().width, m_listbg->getContentSize().height + extra});
    m_infoList->setPositionY(m_infoList->getPositionY() - extra);
    m_infoList->setContentSize({m_infoList->getContentSize().width, m_infoList->getContentSize().height + extra - tipHeight});

    if (level >= 0) {
        const std::string type = std::to_string(buildingId), name = CCCommonUtils::getNameById(type);
        m_titleText->setString(name);
        // For the institute a bare text key stands in for the information. Without separators it
        // reads as one row with one cell, so just a header appears.
        showTable(buildingId, name, buildingId == buildingTypes::kInstitute ? "102078" : CCCommonUtils::getPropById(type, "information"),
                  -1);
    } else if (record) {
        m_titleText->setString(lang(record->name) + " " + levelText(*record));
        showTable(record->type, lang(record->name), record->information, record->level);
    }
    return true;
}

void BuildMoreInfoView::showTable(int type, const std::string& name, const std::string& information, int markedRow) {
    addLevelTable(m_infoList, name + " " + lang("102191"), readLevelTable(information), markedRow, type);
}

void addLevelTable(Node* area, const std::string& heading, const LevelTable& table, int markedRow, int buildingType) {
    const Size room = area->getContentSize();
    TableDrawing drawing{std::floor(room.width), buildingType == buildingTypes::kRadar};
    drawing.text(heading, 26, {0, -6}, room.width, TextHAlignment::center)->setColor({228, 228, 228});
    // The first row starts here, below the heading.
    drawing.height = 46;
    int number = 0;
    for (auto& cells : table) {
        // The header is never marked, so a level of 0 marks nothing, and neither does -1.
        drawing.addRow(cells, number, number > 0 && number == markedRow);
        ++number;
    }
    ScrollView* list = ScrollView::create(room);
    list->setDirection(ScrollView::vertical);
    list->setContentSize({room.width, drawing.height});
    // The rows hang below their node's origin; raising it by the full height puts them between 0
    // and the top of the content.
    drawing.node->setPositionY(drawing.height);
    list->addChild(drawing.node);
    // Starts the list at its top: with room for 500 and a table of 1200 the offset is -700. A
    // shorter table gets a positive offset and still sits at the top.
    list->setContentOffset({0, room.height - drawing.height});
    area->addChild(list);
}
