#include "HeroInfo.h"
#include "records/GlobalData.h"
#include "engine/base/convert.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "records/fillRecord.h"

using H = HeroInfo;
constexpr Field<H> heroFields[] = {
    {"isPlayed", &H::isPlayed, isOne},
    {"heroId", &H::heroId},
    {"heroUid", &H::heroUid},
    {"heroCurrentExp", &H::heroCurrentExp},
    {"heroLvMaxExp", &H::heroLvMaxExp},
    {"heroLevel", &H::heroLevel},
    {"ownerUid", &H::ownerUid},
    {"captureTime", &H::captureTime},
    {"cdTime", &H::cdTime},
    {"thrashTime", &H::thrashTime},
    {"thrashNum", &H::thrashNum},
    {"killCD", &H::killTime},
    {"name", &H::name},
    {"userLevel", &H::userLevel},
    {"pic", &H::pic},
    {"picVer", &H::picVer},
    {"ownerName", &H::ownerName},
    {"ownerPoint", &H::ownerPoint},
    {"ownerPic", &H::ownerPic},
    {"ownerPicVer", &H::ownerPicVer},
    {"rotCD", &H::rotCD, [](const ValueObject& value) { return value.doubleValue(); }},
    {"killTime", &H::killNow},
    {"revivalCD", &H::revivalCD},
    {"revivalTime", &H::revivalTime},
    {"canKill", &H::canKill},
    {"quality", &H::quality},
    {"star", &H::star},
    {"power", &H::power},
};

static void addEffects(std::map<int, float>& effects, const Dictionary* dict) {
    if (!dict) return;
    for (auto& [number, value] : *dict)
        if (auto* object = dynamic_cast<ValueObject*>(value)) effects[toInt(number.view())] += float(object->doubleValue());
}

// Ability trees, worn equipment and cool-downs are filled by their own controllers.
void HeroInfo::update(const Dictionary& dict) {
    fillRecord(*this, heroFields, dict);
    heroState = HeroStateType(dict.getInt("heroState"));
    PlayerInfo& player = *GlobalData::shared()->playerInfo;
    bool own = heroUid == player.uid;
    if (own && isPlayed && heroId != "240030") player.playedHeroId = heroId;
    if (heroId.empty()) {
        isPlayed |= own;
        heroId = "240030";
    }
    if (own) {
        if (Array* skills = dict.getArray("heroSkills"); skills && skills->count()) {
            skillLevels.clear();
            eachDictionary(skills, [&](Dictionary& skill) {
                skillLevels[skill.getString("skillId")] = skill.getInt("skillLevel");
                if (skill.getInt("isNitiative") != 0) return;
                passiveEffects.clear();  // the table holds those of the last passive skill
                eachDictionary(skill.getArray("heroEffect"), [&](Dictionary& effects) { addEffects(passiveEffects, &effects); });
            });
        }
        allEffects.clear();
        addEffects(allEffects, dict.getDictionary("heroAllEffects"));
    }
    advanceItems.clear();
    if (Array* items = dict.getArray("usedQualityItems"))
        for (size_t i = 0; i < items->count(); ++i) advanceItems.push_back(items->getString(i));
    postNotification("HERO_INFO_UPDATE");
}
