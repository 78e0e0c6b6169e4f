// An alliance's message board, where anybody may write who isn't blocked.
#include "allianceStore.h"
#include "engine/base/utf8.h"
#include "server/chat/moderation.h"
#include "server/stock.h"

namespace server::alliances {

enum BoardSort { kOfLord = 1, kOfAlliance = 2 };  // the "type" of a post or a block

static bool isBlocked(Player& author, const Alliance& alliance) {
    const Board* board = read(kBoards, alliance.uid);
    const Alliance* own = allianceOf(author);
    if (!board || own == &alliance) return false;
    return board->blockedLords.contains(author.uid) || (own && board->blockedAlliances.contains(own->uid));
}

static Dictionary* describePost(const Board::Post& post) {
    const Player& author = *lookAt(post.author);
    const Dictionary& user = author.section("user");
    const Alliance* alliance = findAlliance(post.alliance);
    Dictionary* wire = wireOf({{"senderUid", post.author}, {"senderName", author.name()}, {"msg", post.text}, {"lang", post.language}});
    setAll(*wire, {{"time", inMilliseconds(post.time)}, {"allianceId", post.alliance}, {"senderAllianceId", post.alliance}});
    setAll(*wire, {{"type", alliance ? kOfAlliance : kOfLord}, {"asn", alliance ? alliance->tag : ""}, {"gmFlag", user.getInt("gmFlag")}});
    setAll(*wire,
           {{"senderPic", alliance ? alliance->flag : user.getString("pic")}, {"senderPicVer", alliance ? 0 : user.getInt("picVer")}});
    return addMute(author, *wire);
}

static Dictionary* listPosts(Call& call) {
    const Alliance* alliance = findAlliance(call.params.getString("allianceId"));
    if (!alliance) return refusal(kNoAlliance);
    Array* list = Array::create();
    if (const Board* board = call.params.getInt("page") <= 1 ? read(kBoards, alliance->uid) : nullptr)
        for (auto post = board->newestLast.rbegin(); post != board->newestLast.rend(); ++post) list->addObject(describePost(*post));
    return wireOf("list", list);
}

static Dictionary* addPost(Call& call) {
    constexpr size_t kPostsKept = 100, kLongestLanguage = 10;
    const Alliance *alliance = findAlliance(call.params.getString("allianceId")), *own = allianceOf(call.player);
    const std::string text = call.params.getString("comment"), language = call.params.getString("lang");
    if (!alliance) return refusal(kNoAlliance);
    if (text.empty() || countUtf8(text) > kLongestPost || language.size() > kLongestLanguage) return refusal(kOddRequest);
    if (isMuted(call.player, call.now)) return refusal(kMuted);
    if (isBlocked(call.player, *alliance)) return refusal("E100080");
    if (speaksTooFast(call)) return refusal(kTooFast);
    auto& posts = edit(kBoards, alliance->uid).newestLast;
    posts.push_back({call.player.uid, own ? own->uid : "", text, language, call.now});
    keepLast(kPostsKept, posts);
    return describePost(posts.back());
}

static Dictionary* checkAuthor(Call& call) {
    const Alliance* alliance = findAlliance(call.params.getString("allianceId"));
    return alliance ? wireOf("enable", !isBlocked(call.player, *alliance)) : refusal(kNoAlliance);
}

// --- blocks. The uuid of one is a letter for its sort, and the id of whom it keeps out.

static Dictionary* block(Call& call) {
    if (const char* why = whyNoRight(call.player, COMMENT)) return refusal(why);
    const Alliance& own = *allianceOf(call.player);
    const Id lord = call.params.getString("playerUid"), alliance = call.params.getString("allianceId");
    if (own.member(lord) || (lord.empty() && alliance == own.uid)) return refusal("alliance_block_own");
    if (lookAt(lord)) edit(kBoards, own.uid).blockedLords.insert(lord);
    else if (lord.empty() && findAlliance(alliance)) edit(kBoards, own.uid).blockedAlliances.insert(alliance);
    else return refusal(lord.empty() ? kNoAlliance : kNoSuchLord);
    return done();
}

static Dictionary* unblock(Call& call) {
    if (const char* why = whyNoRight(call.player, COMMENT)) return refusal(why);
    Board& board = edit(kBoards, allianceOf(call.player)->uid);
    const std::string uuid = call.params.getString("uuid");
    const bool wasBlocked = uuid.starts_with('l') ? board.blockedLords.erase(uuid.substr(1))
                                                  : uuid.starts_with('a') && board.blockedAlliances.erase(uuid.substr(1));
    return wasBlocked ? done() : refusal("alliance_not_blocked");
}

static Dictionary* listBlocks(Call& call) {
    if (const char* why = whyNoRight(call.player, COMMENT)) return refusal(why);
    const Board* kept = read(kBoards, allianceOf(call.player)->uid);
    const Board board = kept ? Board{{}, kept->blockedLords, kept->blockedAlliances} : Board{};
    Array* list = Array::create();
    for (const Id& uid : board.blockedLords) {
        const Player& lord = *lookAt(uid);
        const Dictionary& user = lord.section("user");
        list->addObject(wireOf({{"uuid", "l" + uid},
                                {"type", kOfLord},
                                {"uid", uid},
                                {"name", lord.name()},
                                {"icon", user.getString("pic")},
                                {"picVer", user.getInt("picVer")},
                                {"abbr", allianceOf(lord) ? allianceOf(lord)->tag : ""}}));
    }
    for (const Id& uid : board.blockedAlliances)
        if (const Alliance* other = findAlliance(uid))
            list->addObject(wireOf({{"uuid", "a" + uid},
                                    {"type", kOfAlliance},
                                    {"allianceId", uid},
                                    {"name", other->name},
                                    {"icon", other->flag},
                                    {"abbr", other->tag}}));
    return wireOf("list", list);
}

constexpr HandlerRow boardHandlers[] = {
    {"al.comment", addPost},
    {"al.comment.check", checkAuthor},
    {"al.comment.shield.add", block},
    {"al.comment.shield.list", listBlocks},
    {"al.comment.shield.remove", unblock},
    {"al.commentview", listPosts},
};

void addBoardRules(Rules& rules) { rules.add(boardHandlers); }

}  // namespace server::alliances
