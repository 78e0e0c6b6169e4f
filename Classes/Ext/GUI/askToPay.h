#pragma once
// A question that names a price in gold. What is paid is what was asked: a price that has risen meanwhile is asked for anew, and who lacks
// the gold is led to the store. `pay` runs only while the window lives.
#include <functional>
#include <string>

class Node;

struct PriceQuestion {
    std::function<int()> price;                                           // as it is now
    std::function<void(int gold, const std::function<void()>& yes)> ask;  // opens the box
    std::function<void()> pay;
};
void askToPay(Node* window, const PriceQuestion& question);

// In the usual box; the caption stands above the price.
void askToPay(Node* window, const std::string& text, const std::string& caption, const std::function<int()>& price,
              const std::function<void()>& pay);
