#include "RankList.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/utils/written.h"
#include "records/fillRecord.h"

constexpr float kRankX = 48, kRankNameX = 178;  // as in the rows' layouts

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

void RankRow::setData(const RankEntry& entry) {
    const bool hasMedal = entry.rank >= 1 && entry.rank <= 3;
    const std::pair<Node*, bool> parts[] = {
        {m_nodeBg1, entry.rank == 1},
        {m_nodeBg2, entry.rank == 2},
        {m_nodeBg3, entry.rank == 3},
        {m_numspr1, entry.rank == 1},
        {m_numspr2, entry.rank == 2},
        {m_numspr3, entry.rank == 3},
        {m_RankBg, !hasMedal && entry.rank % 2 != 0},
        {m_RankBg1, !hasMedal && entry.rank % 2 == 0},
        {m_numText, !hasMedal},
        {m_neikuang, entry.own},
        {m_numCircle, entry.own},
        {m_selfheadSpr, entry.own},
        {m_otherheadSpr, !entry.own},
    };
    for (const auto& [part, isShown] : parts) part->setVisible(isShown);
    m_numText->setString(entry.rank < 1 ? "-" : std::to_string(entry.rank));
    m_headNode->removeAllChildren();
    if (entry.picture.empty()) PlayerHead::in(m_headNode, entry.lord, 68);
    else icon(m_headNode, entry.picture, 68);
    m_text1->setString(entry.lord.nameWithTag());
    m_text2->setString(entry.detail.empty() && entry.rank < 1 ? lang("150290") : entry.detail);
    m_text3->setString(entry.value);
    centreBlock({m_text1, m_text2});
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
    m_list.layout = options.row;
    m_list.make(rows, row, tapped, {.more = std::move(options.more), .empty = options.emptyKey});

    m_ownRow = options.ownRow ? RankRow::create(options.row) : nullptr;
    if (!m_ownRow) return;
    addPlate(area, "bgpin1.png", {{0, foot - 7}, {room.width, 3}});
    m_ownRow->setName("m_ownRow");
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
