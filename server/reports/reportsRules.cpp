#include "reports.h"

namespace server {

void addReportRules(Rules& rules) { addReportSamples(rules); }

}  // namespace server
