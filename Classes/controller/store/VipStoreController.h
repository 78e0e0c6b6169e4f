#pragma once
// The VIP store's goods and level, as the last answer to "vip.store" told them. `notice::vipStoreChanged` follows each.
#include "commands/CommandBase.h"
#include <map>

struct VipItem {
    std::string id;
    int price = 0, itemId = 0, count = 0;
    int currency = 5;  // gold; 10: store points
    int hot_price = 0, isGray = 0, purchaseLimit = 0;
};

class VipStoreController {
public:
    static VipStoreController* getInstance();

    void initVipStore(const Dictionary& params);
    void upgradeVipStore(const Dictionary& params);
    void endBuy(const Dictionary& params);
    int leftToday(const VipItem& item) const;
    CommandBase* itemBuy(int goodsId);  // the request, on its way; null for no id

    std::vector<VipItem> goods, greyGoods;
    std::map<std::string, int> lockGoods;  // bought today, by goods id
    int storeLevel = 0;

    // --- for features to come; nobody uses these yet
    const VipItem* getItemInfoByGoodsId(const std::string& id) const;  // null: none
};
inline VipStoreController& vipStore() { return *VipStoreController::getInstance(); }

class VipStoreCommand : public CommandBase {
public:
    explicit VipStoreCommand(const std::string& method, const std::string& goodsId = "");
    void onReply(const Dictionary& params) override;

private:
    std::string m_method;
};
