/*
 * Reads the state of the prayers from a dictionary and works out how many free ones are left.
 */
#include "SacrificeInfo.h"
#include "Ext/utils/dailyReset.h"
#include "records/data.h"
#include "records/fillRecord.h"

using S = SacrificeInfo;
constexpr Field<S> prayerFields[] = {SAME_NAMES(S, wood, food, iron, silver, steel, freeFromItem, prayCountFree, prayCountMax, prayCount)};

void SacrificeInfo::parse(const Dictionary& dict) {
    fillRecord(*this, prayerFields, dict);
    freeFromItem = std::max(0, freeFromItem);
    dayEnds = nextDailyReset();
    // Divided as a double first: the milliseconds of a present date don't fit an int.
    ct = int(dict.getDouble("ct") / 1000);
    goldWood = dict.getInt("goldwood");
    goldFood = dict.getInt("goldfood");
    goldIron = dict.getInt("goldiron");
    goldSilver = dict.getInt("goldsilver");
    goldSteel = dict.getInt("goldsteel");
    isFirstFree = dict.getBool("isFirstFree");
    steelClosed = dict.getInt("isSteelOpen") == 0;
    urlRecieve = dict.getString("urlRecieve");
    shared = true;
}

int SacrificeInfo::getPrayCount() const { return data().getTimeStamp() < dayEnds ? prayCount : 0; }

// With 3 free a day, 1 made and 2 from items it is 2 + 2 = 4. With 5 made, the surplus doesn't eat
// into the items: 2 stay.
int SacrificeInfo::getLeftFreeCount() const {
    int left = prayCountFree - getPrayCount();
    return left >= 0 ? left + freeFromItem : freeFromItem > 0 ? freeFromItem : -1;
}
