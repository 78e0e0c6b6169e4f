#pragma once

class PopupBaseView;

// Back to the panel before it, whatever lies on top. After `closeSelf` that one would go on waiting, with nothing shown.
void closePanel(PopupBaseView* panel);
