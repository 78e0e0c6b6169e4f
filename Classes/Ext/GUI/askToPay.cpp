/*
 * Reads the price again once the player says yes: a rise asks anew, too little gold leads to the
 * store tips, and otherwise the payment runs.
 */
#include "askToPay.h"
#include "LayoutView.h"
#include "YesNoDialog.h"
#include "records/data.h"

void askToPay(Node* window, const PriceQuestion& question) {
    const int asked = question.price();
    question.ask(asked, live(window, [window, question, asked] {
                     const int gold = question.price();
                     // Asked at 100 and now 120, the box opens again with 120; now 80, it goes on,
                     // and the purse is checked against 80.
                     if (gold > asked) askToPay(window, question);
                     else if (gold > player().gold) YesNoDialog::gotoPayTips();
                     else question.pay();
                 }));
}

void askToPay(Node* window, const std::string& text, const std::string& caption, const std::function<int()>& price,
              const std::function<void()>& pay) {
    const auto ask = [text, caption](int gold, const std::function<void()>& yes) {
        YesNoDialog::showButtonAndGold(text, CallFunc::create(yes), caption.c_str(), gold);
    };
    askToPay(window, {price, ask, pay});
}
