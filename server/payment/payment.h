#pragma once
// Packages for real money: what is on sale, orders, and the one function that credits a purchase. A package is a dictionary as clients
// are told of it ("id", "type", "gold_doller", "dollar", "product_id", "item"...), from the group "exchange" or from a feature. A purchase
// comes as a signed receipt. The client has it consumed only after the answer, so one that was cut off comes again, and is credited once.
#include "server/handlers.h"

namespace server {

// What a feature adds to the selling. Any member may be null.
struct PackageRow {
    Dictionary* (*find)(Player& lord, const std::string& idOrProduct) = nullptr;  // one that the store doesn't list; null: not its own
    const char* (*refuse)(Player& lord, const Dictionary& package) = nullptr;     // before an order is made: the key of why not
    void (*credited)(Player& lord, const Dictionary& package, Dictionary& result) = nullptr;  // may add to what the buyer is told
};
void addPackageRow(const PackageRow& row);  // where the feature adds its rules

Dictionary* findPackage(Player& lord, const std::string& idOrProduct);         // also one that has ended; null: none
const char* whyNotSold(Player& lord, const Dictionary* package);               // null: it may be ordered
int localPrice(const Player& lord, const Dictionary& package);                 // in the money of his store channel; 0: it has no own
Id makeOrder(Player& lord, const Dictionary& package, const Id& unpaid = "");  // or renews one that is still `unpaid`
Dictionary* packageOfOrder(Player& lord, const Id& order);                     // as it was promised, if that is known; null: none of his
bool isOrderPaid(const Player& lord, const Id& order);

// Gives what the package holds, also when its offer has ended meanwhile, and answers the result that clients read. Each `orderId` counts
// once: again it answers status 2. With a `receiver` the goods are his.
Dictionary* credit(Player& buyer, const Dictionary& package, const std::string& orderId, Player* receiver = nullptr);
void pushCredit(Player& buyer, Dictionary* result);  // "push.pay", where the buyer asked nothing

// --- between the files of this folder
const std::vector<PackageRow>& addedPackageRows();
Array* packagesOnSale(Player& lord);
void markBought(Player& lord, const Dictionary& package);
void addPackageRules(Rules& rules);
void addBillingRules(Rules& rules);
void addMonthCardRules(Rules& rules);
void addFreshRechargeRules(Rules& rules);

}  // namespace server
