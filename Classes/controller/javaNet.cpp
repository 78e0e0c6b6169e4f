/*
 * Routes replies and logins to the controller of the connection in use, as chosen by use_kcp and
 * use_snc.
 */
#include "Ext/net/JavaNet.h"
#include "commands/LoginCommand.h"
#include "controller/NetController.h"
#include "controller/NetControllerAdvanced.h"
#include "controller/SimpleNetController.h"

void javaNet::onResponse(Dictionary* reply) {
    if (!use_kcp && !use_snc) NetController::shared()->handleRecieve(reply);
}

void javaNet::onAdvancedResponse(Dictionary* reply) { NetControllerAdvanced::shared()->handleRecieve(reply); }

// Acts when either flag is set, the reverse of onResponse, and takes the zone from NetController.
void javaNet::doLogin(Ref* login) {
    if (!use_kcp && !use_snc) return;
    if (auto* command = dynamic_cast<LoginCommand*>(login)) SimpleNetController::shared()->doLogin(command, NetController::shared()->getZone());
    login->release();
}
