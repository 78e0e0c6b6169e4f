#include "GeneralInfo.h"
#include "records/fillRecord.h"

constexpr Field<GeneralInfo> generalFields[] = {
    {"att", &GeneralInfo::att},
    {"color", &GeneralInfo::color},
    {"defence", &GeneralInfo::defence},
    {"exp", &GeneralInfo::exp},
    {"generalId", &GeneralInfo::generalId},
    {"hp", &GeneralInfo::hp},
    {"level", &GeneralInfo::level},
    {"maxExp", &GeneralInfo::maxExp},
    {"maxForces", &GeneralInfo::maxForces},
    {"num", &GeneralInfo::num},
    {"pos", &GeneralInfo::pos},
    {"rank", &GeneralInfo::rank},
    {"status", &GeneralInfo::status},
    {"uuid", &GeneralInfo::uuid},
};

GeneralInfo* GeneralInfo::create(const Dictionary& dict) {
    auto* general = autoreleased(new GeneralInfo());
    fillRecord(*general, generalFields, dict);
    return general;
}
