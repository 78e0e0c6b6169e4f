#include "MailState.h"
#include "records/fillRecord.h"

constexpr Field<MailCountObj> mailCountFields[] = {
    {"saveR", &MailCountObj::saveR},
    {"sysR", &MailCountObj::sysR},
    {"upR", &MailCountObj::upR},
    {"perR", &MailCountObj::perR},
    {"saveT", &MailCountObj::saveT},
    {"sysT", &MailCountObj::sysT},
    {"perT", &MailCountObj::perT},
    {"studioT", &MailCountObj::studioT},
    {"studioR", &MailCountObj::studioR},
    {"fightT", &MailCountObj::fightT},
    {"fightR", &MailCountObj::fightR},
    {"modT", &MailCountObj::modT},
    {"modR", &MailCountObj::modR},
    {"total", &MailCountObj::total},
};
void MailCountObj::fill(const Dictionary& dict) { fillRecord(*this, mailCountFields, dict); }

int& MailCountObj::unreadIn(int folder) { return *std::array{&perR, &sysR, &saveR, &studioR, &fightR, &modR}.at(folder); }
int& MailCountObj::totalIn(int folder) { return *std::array{&perT, &sysT, &saveT, &studioT, &fightT, &modT}.at(folder); }
