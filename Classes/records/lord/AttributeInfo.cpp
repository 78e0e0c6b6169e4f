/*
 * Fills one bonus from a record: a table of fields copies the plain values, and three flags are
 * derived from words found inside two of the record's texts.
 */
#include "AttributeInfo.h"
#include "records/fillRecord.h"

using A = AttributeInfo;
constexpr Field<A> attributeFields[] = {
    SAME_NAMES(A, id, profile, area, type, order, effect, show, buff, name, icon, description),
    {"mail_order", &A::mailOrder},
    {"battle_type_visible", &A::battleTypeVisible},
    {"arms_type", &A::armsType},
    {"max", &A::max},
};

void AttributeInfo::initInfo(const Dictionary& record) {
    if (!record.has("id")) return;
    fillRecord(*this, attributeFields, record);
    // Matches part of a text, so one that holds both "attack" and "defend" sets both flags.
    const auto says = [&](const char* key, const char* word) { return record.getString(key).find(word) != std::string::npos; };
    inMail = says("where", "mail");
    isAttack = says("attack_defend", "attack");
    isDefend = says("attack_defend", "defend");
}
