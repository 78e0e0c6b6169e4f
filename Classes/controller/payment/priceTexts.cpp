// Prices in the stores' own currencies.
#include "Ext/shorthands.h"
#include "PayController.h"
#include "engine/base/convert.h"
#include <cmath>

std::string PayController::getPriceCNY(const std::string& dollar) {
    constexpr std::pair<double, int> yuan[] = {
        {0.99, 6},
        {4.99, 30},
        {9.99, 68},
        {19.99, 128},
        {24.99, 163},
        {49.99, 328},
        {99.99, 648},
        {999.99, 6498},
    };
    for (auto [dollars, price] : yuan)
        if (std::abs(dollars - toDouble(dollar)) < 1e-6) return std::to_string(price);
    return fmt::format("{:.0f}", std::ceil(toDouble(dollar) * 6.5));
}

// Only a last mark with one or two digits behind it is decimal; the others part thousands.
PriceParts PriceParts::of(const std::string& text) {
    constexpr const char* kDigits = "0123456789";
    const size_t first = text.find_first_of(kDigits), last = text.find_last_of(kDigits);
    if (first == text.npos) return {text, "", 0};
    const size_t mark = text.find_last_of(",.", last);
    std::string number;
    for (size_t i = first; i <= last; ++i)
        if (std::isdigit(uint8_t(text[i]))) number += text[i];
        else if (i == mark && last - mark <= 2) number += '.';
    return {text.substr(0, first), text.substr(last + 1), toDouble(number)};
}

// Products that the store doesn't list are priced by the rate of this one.
constexpr const char* kReferenceProduct = "zuanshi_1";
constexpr double kReferenceDollars = 4.99;

static void readReferencePrice(const std::string& text) {
    const PriceParts price = PriceParts::of(text);
    if (price.amount <= 0) return;
    const bool isBehind = price.before.empty();
    settings().setStringForKey("gp_price_symbole", std::string(trimmed(isBehind ? price.after : price.before)));
    settings().setDoubleForKey("gp_price_exchange_rate", float(price.amount / kReferenceDollars));
    settings().setBoolForKey("gp_price_symbole_back", isBehind);
}

void PayController::readPriceList(const std::string& prices) {
    if (prices.empty()) {
        for (int i = 1; i <= 6; ++i) settings().setStringForKey("zuanshi_" + std::to_string(i), "");
        for (const char* key : {"gp_price_symbole", "gp_currency_code"}) settings().setStringForKey(key, "");
        settings().setDoubleForKey("gp_price_exchange_rate", 0);
    }
    const auto parts = splitText(prices, "|");
    if (parts.size() == 2) settings().setStringForKey("gp_currency_code", std::string(parts[0]));
    for (std::string_view entry : splitText(parts.size() == 2 ? parts[1] : prices, ";")) {
        const auto pair = splitText(entry, ":");
        if (pair.size() < 2) continue;
        settings().setStringForKey(std::string(pair[0]), std::string(pair[1]));
        if (pair[0] == kReferenceProduct) readReferencePrice(std::string(pair[1]));
    }
    settings().flush();
}
