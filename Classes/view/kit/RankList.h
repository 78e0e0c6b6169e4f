#pragma once
// A ranking of lords or alliances: headings, medals for the first three, and the player's own row, which also stays in sight below.
//     m_ranks.make(m_listNode, {.valueKey = "102163", .tapped = [](const RankEntry& entry) { openProfile(entry.lord.uid); }});
//     m_ranks.show(rankEntriesOf(params.getArray("list"), "power"), RankEntry::mine(params.getInt("selfRanking"), power));
#include "Ext/GUI/ListOf.h"
#include "PlayerHead.h"
#include "parts.h"

struct RankEntry {
    int rank = 0;              // below 1: not ranked
    LordFace lord = {};        // of an alliance: its id, name and tag
    std::string value = {};    // as it is shown
    std::string detail = {};   // a second, smaller line
    std::string picture = {};  // a flag, in place of the lord's head
    bool own = false;
    int allianceRank = 0;  // of a member, among the player's own

    static RankEntry mine(int rank, long long value);
};

// Lords as `LordFace::from` reads them, ranked by "rank" or else in their order; the player's is marked.
std::vector<RankEntry> rankEntriesOf(const Array* entries, const std::string& valueKey);

class RankRow : public TableViewCell {
public:
    static constexpr float kHeight = 84;
    static RankRow* create() { return createNode<RankRow>(); }
    void setCellSize(Size size);
    void setData(const RankEntry& entry);

private:
    CCSafeObject<Node> m_plate, m_ownPlate, m_medalNode, m_headNode;
    CCSafeObject<CCLabelVQ> m_rankLabel, m_nameLabel, m_detailLabel, m_valueLabel;
};

struct RankOptions {
    std::string nameKey = "108101", valueKey = "105815", emptyKey = "133089";
    bool ownRow = true;  // false: the list takes its room
    std::function<void(const RankEntry&)> tapped = {};
    std::function<void()> more = {};
};

class RankList {
public:
    void make(Node* area, RankOptions options = {});
    // Without `own`, the row below is the entry that is marked so, or tells that the player isn't ranked.
    void show(std::vector<RankEntry> entries, std::optional<RankEntry> own = {}, bool keepPlace = true);
    ListOf<RankRow>& list() { return m_list; }
    const std::vector<RankEntry>& entries() const { return m_entries; }

private:
    std::vector<RankEntry> m_entries;
    ListOf<RankRow> m_list;
    CCSafeObject<RankRow> m_ownRow;
};
