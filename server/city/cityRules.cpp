#include "server/city/city.h"
#include "server/handlers.h"

namespace server {

extern const std::span<const HandlerRow> cityHandlers, defenceHandlers;
extern const std::span<const StartRow> cityStart;
extern const std::span<const InitRow> cityInit, defenceInit;

void addCityRules(Rules& rules) {
    rules.add(cityHandlers);
    rules.add(defenceHandlers);
    rules.add(cityStart);
    rules.add(cityInit);
    rules.add(defenceInit);
    rules.add(SampleRow{growCity});
}

}  // namespace server
