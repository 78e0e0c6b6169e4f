#include "namedRewards.h"
#include "engine/base/convert.h"

Rewards namedRewardsOf(std::string_view text) {
    constexpr std::pair<std::string_view, int> kinds[] = {{"chip", Reward::kChip},
                                                          {"diamond", Reward::kDiamond},
                                                          {"food", Reward::kFood},
                                                          {"general", Reward::kGeneral},
                                                          {"gold", Reward::kGold},
                                                          {"iron", Reward::kIron},
                                                          {"money", Reward::kSilver},
                                                          {"stone", Reward::kStone},
                                                          {"wood", Reward::kWood}};
    Rewards rewards;
    for (std::string_view entry : splitText(text, "|")) {
        const auto parts = splitText(entry, ",");
        const auto* kind = std::ranges::find(kinds, parts[0], &std::pair<std::string_view, int>::first);
        if (parts.size() > 2 && kind != std::end(kinds)) rewards.push_back({kind->second, toInt(parts[1]), toLong(parts[2])});
    }
    return rewards;
}
