/*
 * Looks up an item's name and description, shows them on the loaded panel and then listens for the
 * tap that removes it.
 */
#include "ToastView.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/utilHooks.h"
#include "engine/base/convert.h"
#include "uiHooks.h"

void ToastView::bindLayout(const Layout& layout) { BIND_MEMBERS(m_detailName, m_detailLabel, m_detailTouch); }

bool ToastView::init(const std::string& itemId, Node*) {
    if (!load("ToastView")) return false;
    // An id without facts gets default ItemFacts, so the panel still opens.
    setNameAndDes(uiHooks().itemName(itemId), lang(utilHooks().item(toInt(itemId)).value_or(ItemFacts()).descriptionKey));
    setTouchEnabled(true);
    return true;
}

void ToastView::setNameAndDes(const std::string& name, const std::string& description) {
    m_detailName->setString(name);
    m_detailLabel->setString(description);
}
