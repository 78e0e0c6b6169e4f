#include "QJEquipmentCommand.h"

QJEquipmentCommand::QJEquipmentCommand(EquipmentMethod method) : CommandBase("user.equip") {
    putParam("method", int(method));
    withHint();
}

bool QJEquipmentCommand::handleRecieve(Dictionary* reply) {
    const Dictionary* params = reply->getDictionary("params");
    for (const char* key : {"method", "equipId"})
        if (params && params->has(key) && params->getString(key) != getData()->getString(key)) return false;
    if (!params) {
        callFail(NetResult::createWithFail(nullptr));
        return true;
    }
    return CommandBase::handleRecieve(reply);
}
