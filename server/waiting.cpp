#include "waiting.h"
#include "engine/base/log.h"

namespace server {
using enum Waiting::Sort;

// Who builds a feature takes its lines out. The headings stay, so that two deletions never meet.
// clang-format off
constexpr Waiting waitingRows[] = {
    // account
    {notification, "onResponsed3rdPlatformLoading"},

    // alliance
    {notification, "msg.get.nearest.point.end"},
    {notification, "msg_alliance_invites_data"},

    // allianceservices

    // alliancewar

    // chat

    // cityviews
    {notification, "MSG_REFRESH_BUILD"},
    {notification, "msg_show_backbutton_unvisible"},

    // events
    {notification, "sevenday.send.world"},

    // heroes

    // lord
    {request, "general.def.ch"},

    // marches

    // quests

    // stages
    {request, "scenes.unlock.city"},
    {notification, "msg_vaz_entrance_particle"},

    // store
    {notification, "buil_queue_usevip"},
    {notification, "msg_visibel_dozizedo_scene"},

    // troops

    // tutorial
    {notification, "troops.tip.msg"},
    {notification, "msg_play_build_shadow"},
    {notification, "msg_quest_vaz_enter"},
    {notification, "msg_stop_build_shadow"},

    // of no feature
    {request, "queue.open"},
    {notification, "LoginKick"},
    {notification, "MFBAskForHelpResult"},
    {notification, "mailreloadmore"},
    {notification, "msg.palace.up.command"},
    {notification, "msg_command_connection_lost"},
    {notification, "msg_touch_arc_view"},
};
// clang-format on

std::span<const Waiting> waiting() { return waitingRows; }

static std::vector<std::string> unknownRequests;

Dictionary* answerWithoutRow(const std::string& name) {
    const auto row = std::ranges::find_if(waitingRows, [&](auto& each) { return each.sort != notification && name == each.name; });
    if (row != std::end(waitingRows)) return row->sort == emptyReply ? Dictionary::create() : refusal("E100048");
    logWarn("server: nobody handles {}", name);
    constexpr size_t kKept = 16;  // a server that runs alone is never asked for them
    if (unknownRequests.size() < kKept) unknownRequests.push_back(name);
    return refusal("E100048");
}

std::vector<std::string> takeUnknownRequests() { return std::exchange(unknownRequests, {}); }

}  // namespace server
