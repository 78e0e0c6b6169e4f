#include "mailTypes.h"
#include "Ext/ciphers.h"
#include "Ext/serviceSettings.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "records/core/staff.h"

int mailFolderOf(int type, int gmFlag) {
    using namespace mailType;
    if (isModLine(type) && (gmFlag == staff::kModerator || gmFlag == staff::kSeniorModerator)) return mailFolder::moderator;
    if (isLine(type) || type == room) return mailFolder::players;
    if (type == welcome || type == notice || type == announcement) return mailFolder::notices;
    if (type == studio) return mailFolder::studio;
    const bool isReport = type == battle || type == scouted || type == scouting || type == camp || type == worldBoss;
    return isReport ? mailFolder::reports : mailFolder::system;
}

const MailGroupKind* mailGroupKindOf(int type) { return firstWith(mailGroupKinds, type, &MailGroupKind::type); }

// By Reward::Type.
constexpr std::string_view mailRewardWords[] = {"wood",
                                                "stone",
                                                "iron",
                                                "food",
                                                "silver",
                                                "gold",
                                                "exp",
                                                "goods",
                                                "general",
                                                "power",
                                                "honor",
                                                "alliance_point",
                                                "chip",
                                                "diamond",
                                                "equip"};

static Reward mailRewardOf(std::string_view entry) {
    const auto parts = splitText(entry, ",");
    if (parts.size() < 3) return {Reward::kWood, 0, 0};
    if (const int item = toInt(parts[0])) return Reward::item(item, toLong(parts[2]));
    const auto word = std::ranges::find(mailRewardWords, parts[0]);
    return {word == std::end(mailRewardWords) ? Reward::kSilver : int(word - mailRewardWords), toInt(parts[1]), toLong(parts[2])};
}

Rewards mailRewardsOf(std::string_view text) {
    Rewards rewards;
    if (text.empty()) return rewards;
    for (std::string_view entry : splitText(text, "|")) rewards.push_back(mailRewardOf(entry));
    return rewards;
}

std::string mailRewardText(const Rewards& rewards) {
    std::string text;
    for (const Reward& reward : rewards)
        if (reward.type >= 0 && reward.type < int(std::size(mailRewardWords)))
            text += fmt::format("{}{},{},{}", text.empty() ? "" : "|", mailRewardWords[reward.type], reward.id, reward.count);
    return text;
}

std::string translationLanguage(const std::string& code) {
    return code == "zh-CN" || code == "zh_CN" || code == "zh-CHS" ? "zh-Hans" : code;
}

std::string translationSignature(const std::string& from, const std::string& to, const std::string& time) {
    return md5Hex(from + to + "nimb" + time + service::text("translationSalt"));
}
