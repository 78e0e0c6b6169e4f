#include "server/handlers.h"

namespace server {

void addEquipmentRules(Rules&) {}

}  // namespace server
