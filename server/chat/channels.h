#pragma once
// The channels of kingdoms and alliances: each keeps its last lines, numbered by "seqId", and whoever reads it hears a new one at once.
// What a client may send, and what it costs, is a row by the kind of line: addChatPost.
//
//     say(allianceChannel(alliance->uid), call.player, {.text = "The siege gun is ready"});
//     say(countryChannel(1), kSystemSender, {.post = chatPost::redPacket, .text = ..., .more = wireOf("redPackets", id)});
#include "records/chat/chatPosts.h"
#include "server/handlers.h"
#include <map>

namespace server {

struct ChatChannel {
    int type = chatChannel::country;
    Id id;  // "state1", or the alliance's uid: clients tell all channels apart by it
};
ChatChannel countryChannel(int kingdom);
ChatChannel allianceChannel(const Id& alliance);

struct ChatLine {
    int post = chatPost::plain;
    std::string text;
    CCSafeObject<Dictionary> more = {};  // further keys, as clients read them
    std::string sendLocalTime = {};      // the sender's own stamp
};
void say(const ChatChannel& channel, const Id& sender, const ChatLine& line);
inline void say(const ChatChannel& channel, const Player& sender, const ChatLine& line) { say(channel, sender.uid, line); }

const char* blowHorn(Player& lord, const std::string& text, bool withGold, const std::string& sendLocalTime = {});  // null, or why not

// For samples.
void keepLine(const ChatChannel& channel, const Id& sender, const ChatLine& line, double time);  // and tells nobody
bool isSilent(const ChatChannel& channel);                                                       // nothing was ever said there

// What a kind of line asks of a lord who sends one: it checks the request, completes the line and takes the price. Answers null, or why
// not. Kinds without a row are refused.
struct ChatPostRow {
    int post;
    const char* (*prepare)(Call& call, const ChatChannel& channel, ChatLine& line);
};
void addChatPost(const ChatPostRow& row);

// The lord's two channels as "chat.get.new" lists them, each with its newest lines after the "seqId" that he knows.
void addChatChannels(Player& lord, const std::map<std::string, int>& knownByChannel, Array& channels);

void addChannelRules(Rules& rules);
void addSuggestionRules(Rules& rules);
void addChatSamples(Rules& rules);

}  // namespace server
