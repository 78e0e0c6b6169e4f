#include "states.h"
#include "trade.h"

namespace server {

void addItemRules(Rules& rules) {
    addStateRules(rules);
    addUseRules(rules);
}

}  // namespace server
