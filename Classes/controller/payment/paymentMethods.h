#pragma once
// The billing's methods in the app's Java part; the publisher's stands with the rest in Ext/javaMethods.h.
#include "Ext/javaMethods.h"

namespace java::payment {
inline constexpr const char* kClass = "org/ostrel/VQ/Payment";
inline constexpr JavaMethod callBuyGold{kClass, "callBuyGold", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)V"};
inline constexpr JavaMethod callPayInit{kClass, "callPayInit", "()V"};
inline constexpr JavaMethod consume{kClass, "onConsumeCallback", "(Ljava/lang/String;I)V"};
inline constexpr JavaMethod consumeAtPlatform{platform::kClass, "onConsumeCallback", "(Ljava/lang/String;I)V"};
inline constexpr JavaMethod payPal{platform::kClass, "payPal", "(Ljava/lang/String;Ljava/lang/String;)V"};
inline constexpr JavaMethod queryHistoryPurchase{platform::kClass, "queryHistoryPurchase", "()V"};
inline constexpr JavaMethod mycardPay{"com/brannock/of/pay/PayMycard", "doPay", "(Ljava/lang/String;)V", true};
inline constexpr JavaMethod genericPay{
    "org/ostrel/VQ/Pay", "doPay", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)V"};
}
