#pragma once
// The windows of the city's districts. `other`: the player tapped another than the one that is next.
class PopupBaseView;

PopupBaseView* openZone(bool other);
PopupBaseView* openZoneTroops();  // who holds it
enum class ZoneTip { kBefore = 1, kAfter = 2, kWorld = 3 };
PopupBaseView* openZoneTip(ZoneTip kind, bool other);
PopupBaseView* openZoneAttack();    // with soldiers: the older way
PopupBaseView* openZoneUnlocked();  // what the last block has brought
PopupBaseView* openZoneResult();    // soldiers come back
PopupBaseView* openMorePower();     // what trains more of them
PopupBaseView* openCollectTip();
