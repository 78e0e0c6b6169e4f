#pragma once
// The store of the highest VIP level, and the preview that opens or raises it.

class PopupBaseView;

enum class VipStorePreview { belowTopLevel = 1, locked, upgrade };

void enterVipStore();  // or what stands before it
PopupBaseView* openVipStore();
PopupBaseView* openVipStorePreview(VipStorePreview mode);  // null: an upgrade at the highest level
