#include "closePanel.h"
#include "Ext/GUI/PopupViewController.h"

void closePanel(PopupBaseView* panel) {
    PopupViewController* windows = PopupViewController::getInstance();
    while (panel->isRunning() && windows->getCurrentPopupView() && !windows->getCurrentPopupView()->getInFlag() && !windows->isAnimating())
        windows->removeLastPopupView();  // a question of its own
    if (windows->getCurrentPopupView() == panel) windows->goBackPopupView();
    else panel->closeSelf();
}
