#include "Ext/net/JavaNet.h"
#include "NetController.h"
#include "NetControllerAdvanced.h"
#include "SimpleNetController.h"
#include "commands/net/LoginCommand.h"

void javaNet::onResponse(Dictionary* reply) {
    if (!use_kcp && !use_snc) net().handleRecieve(reply);
}

void javaNet::onAdvancedResponse(Dictionary* reply) { NetControllerAdvanced::shared()->handleRecieve(reply); }

void javaNet::doLogin(Ref* login) {
    if (!use_kcp && !use_snc) return;
    if (auto* command = dynamic_cast<LoginCommand*>(login)) SimpleNetController::shared()->doLogin(command, net().getZone());
    login->release();
}
