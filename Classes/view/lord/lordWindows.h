#pragma once
// Windows that only the commander's own open.
class PopupBaseView;

PopupBaseView* makeNumbersView(int mode);  // 0 what he has done, 1 where his power comes from
PopupBaseView* openPhotoSources();         // for a portrait
PopupBaseView* makePropertyView();         // his bonuses
