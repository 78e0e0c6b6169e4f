#include "server/handlers.h"

namespace server {

void addReportRules(Rules&) {}

}  // namespace server
