#pragma once
// Fixed tables that several features read.
#include <map>
#include <string>

namespace analytics {
inline constexpr const char *kDefaultCategory = "System", *kNoScreen = "none", *kTimingSeparator = "@#$!~4r";
bool isKnownScreen(const std::string& name);
}

// Web payment channels in the order of their rows: channel code and label.
inline const std::map<int, std::string> webPaymentChannels = {{1, "paypal,PayPal"}, {2, "skrill,Skrill"}, {3, "paymaster,Paymaster"}};

// Buttons of the MOL payment view, in their order; an empty code hides the button. "psms" serves only some prices.
inline constexpr const char* molChannels[8] = {"dtachappy", "molpoints", "truemoney", "12call", "psms", "", "", ""};
inline constexpr const char* molSmsAmounts[] = {"10", "30", "50", "60", "90", "100", "150", "200", "300", "500"};
bool isMolSmsPrice(const std::string& priceText);  // by its last word
