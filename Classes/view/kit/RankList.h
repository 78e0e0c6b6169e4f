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

class RankRow : public LayoutCell<RankRow> {
public:
    static constexpr float kHeight = 84;
    static RankRow* create(const char* layout = "PlayerRankCell") { return make<RankRow>(layout); }
    using LayoutCell::init;
    bool init(const char* layout) { return load(layout); }
    void setData(const RankEntry& entry);

private:
    BIND_ALL(m_nodeBg1, m_nodeBg2, m_nodeBg3, m_numspr1, m_numspr2, m_numspr3, m_RankBg, m_RankBg1, m_neikuang, m_numCircle, m_selfheadSpr,
             m_otherheadSpr, m_headNode, m_numText, m_text1, m_text2, m_text3);
    CCSafeObject<Node> m_nodeBg1, m_nodeBg2, m_nodeBg3, m_numspr1, m_numspr2, m_numspr3;  // of the first three places
    CCSafeObject<Node> m_RankBg, m_RankBg1;                                               // of the others, by turns
    CCSafeObject<Node> m_neikuang, m_numCircle, m_selfheadSpr, m_otherheadSpr;            // the player's own row
    CCSafeObject<Node> m_headNode;
    CCSafeObject<CCLabelVQBMFont> m_numText;
    CCSafeObject<CCLabelVQ> m_text1, m_text2, m_text3;
};

struct RankOptions {
    std::string nameKey = "108101", valueKey = "105815", emptyKey = "133089";
    const char* row = "PlayerRankCell";  // the layout of its rows
    bool ownRow = true;                  // false: the list takes its room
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
    struct Rows : ListOf<RankRow> {
        TableViewCell* makeCell(int, Size) override { return RankRow::create(layout); }
        const char* layout = "";
    };
    std::vector<RankEntry> m_entries;
    Rows m_list;
    CCSafeObject<RankRow> m_ownRow;
};
