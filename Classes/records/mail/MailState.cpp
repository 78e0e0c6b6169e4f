#include "MailState.h"
#include "records/fillRecord.h"

constexpr Field<MailCountObj> mailCountFields[] = {
    SAME_NAMES(MailCountObj, saveR, sysR, upR, perR, saveT, sysT, perT, studioT, studioR, fightT, fightR, modT, modR, total),
};
void MailCountObj::fill(const Dictionary& dict) { fillRecord(*this, mailCountFields, dict); }

int& MailCountObj::unreadIn(int folder) { return *std::array{&perR, &sysR, &saveR, &studioR, &fightR, &modR}.at(folder); }
int& MailCountObj::totalIn(int folder) { return *std::array{&perT, &sysT, &saveT, &studioT, &fightT, &modT}.at(folder); }
