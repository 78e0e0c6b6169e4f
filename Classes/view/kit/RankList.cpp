#include "RankList.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/utils/written.h"
#include "records/fillRecord.h"

constexpr float kRankX = 48, kRankHeadX = 132, kRankNameX = 178, kRankValueWidth = 150;

RankEntry RankEntry::mine(int rank, long long value) {
    return {.rank = rank, .lord = LordFace::own(), .value = written::count(value), .own = true};
}

std::vector<RankEntry> rankEntriesOf(const Array* list, const std::string& valueKey) {
    const std::string ownUid = LordFace::own().uid;
    std::vector<RankEntry> entries;
    eachDictionary(list, [&](const Dictionary& entry) {
        entries.push_back({.rank = entry.getInt("rank", int(entries.size()) + 1),
                           .lord = LordFace::from(entry),
                           .value = written::count(entry.getLong(valueKey)),
                           .own = entry.getString("uid") == ownUid});
    });
    return entries;
}

void RankRow::setCellSize(Size size) {
    setContentSize(size);
    const float middle = size.height / 2, nameWidth = size.width - kRankNameX - kRankValueWidth - 24;
    const Rect box({0, 2}, {size.width, size.height - 4});
    m_plate = addPlate(this, "list_cell_bg1.png", box);
    m_ownPlate = addPlate(this, "list_cell_own.png", box);
    addChild(m_medalNode = Node::create());
    m_medalNode->setPosition(kRankX, middle);
    addChild(m_headNode = Node::create());
    m_headNode->setPosition(kRankHeadX, middle);
    m_rankLabel = addText(this, "m_rankLabel", {kRankX, middle}, {.font = 26, .anchor = 0.5f, .max = 84});
    m_nameLabel = addText(this, "m_nameLabel", {kRankNameX, middle}, {.max = nameWidth});
    m_detailLabel = addText(this, "m_detailLabel", {kRankNameX, middle - 16}, {.font = 18, .color = palette::dim, .max = nameWidth});
    m_valueLabel = addText(this, "m_valueLabel", {size.width - 16, middle}, {22, palette::amber, 1, kRankValueWidth});
}

void RankRow::setData(const RankEntry& entry) {
    const bool hasMedal = entry.rank >= 1 && entry.rank <= 3;
    m_plate->setVisible(!entry.own);
    m_ownPlate->setVisible(entry.own);
    m_medalNode->setVisible(hasMedal);
    if (hasMedal) icon(m_medalNode, "rank_medal_" + std::to_string(entry.rank) + ".png", 66);
    m_rankLabel->setVisible(!hasMedal);
    m_rankLabel->setString(entry.rank < 1 ? "-" : std::to_string(entry.rank));
    m_headNode->removeAllChildren();
    if (entry.picture.empty()) PlayerHead::in(m_headNode, entry.lord, 68);
    else icon(m_headNode, entry.picture, 68);
    const std::string detail = entry.detail.empty() && entry.rank < 1 ? lang("150290") : entry.detail;
    m_nameLabel->setString(entry.lord.nameWithTag());
    m_nameLabel->setPositionY(getContentSize().height / 2 + (detail.empty() ? 0 : 13));
    m_detailLabel->setString(detail);
    m_valueLabel->setString(entry.value);
}

void RankList::make(Node* area, RankOptions options) {
    constexpr float kHeadings = 36;
    area->removeAllChildren();
    const Size room = area->getContentSize(), row(room.width, RankRow::kHeight);
    const float y = room.height - kHeadings / 2, foot = options.ownRow ? row.height + 10 : 0;
    addText(area, "m_rankHeading", {kRankX, y}, {19, palette::dim, 0.5f, 90})->setString(lang("115825"));
    addText(area, "m_nameHeading", {kRankNameX, y}, {19, palette::dim, 0, 200})->setString(lang(options.nameKey));
    addText(area, "m_valueHeading", {room.width - 16, y}, {19, palette::dim, 1, 200})->setString(lang(options.valueKey));

    Node* rows = Node::create();
    rows->setPosition(0, foot);
    rows->setContentSize({room.width, room.height - kHeadings - foot});
    area->addChild(rows);
    auto tapped = [this, open = std::move(options.tapped)](int index) {
        // A copy: it may show another ranking.
        if (open) open(RankEntry(m_entries[index]));
    };
    m_list.make(rows, row, tapped, {.more = std::move(options.more), .empty = options.emptyKey});

    m_ownRow = options.ownRow ? RankRow::create() : nullptr;
    if (!m_ownRow) return;
    addPlate(area, "bgpin1.png", {{0, foot - 7}, {room.width, 3}});
    m_ownRow->setName("m_ownRow");
    m_ownRow->setCellSize(row);
    m_ownRow->setVisible(false);
    area->addChild(m_ownRow);
}

void RankList::show(std::vector<RankEntry> entries, std::optional<RankEntry> own, bool keepPlace) {
    m_entries = std::move(entries);
    m_list.show(int(m_entries.size()), [this](RankRow* row, int index) { row->setData(m_entries[index]); }, keepPlace);
    if (!m_ownRow) return;
    if (const auto listed = std::ranges::find(m_entries, true, &RankEntry::own); !own && listed != m_entries.end()) own = *listed;
    m_ownRow->setData(own.value_or(RankEntry{.lord = LordFace::own(), .own = true}));
    m_ownRow->setVisible(true);
}
