#include "server/handlers.h"

namespace server {

void addPaymentRules(Rules&) {}

}  // namespace server
