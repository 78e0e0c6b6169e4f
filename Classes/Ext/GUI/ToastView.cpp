#include "ToastView.h"
#include "uiHooks.h"

void ToastView::bindLayout(const Layout& layout) {
    using W = ToastView;
    static constexpr Binding<W> table[] = {BIND(m_detailName), BIND(m_detailLabel), BIND(m_detailTouch)};
    layout.bind(*this, table);
}

bool ToastView::init(const std::string& itemId, Node*) {
    if (!load("ToastView")) return false;
    setNameAndDes(uiHooks().itemName(itemId), uiHooks().itemDescription(itemId));
    setTouchEnabled(true);
    return true;
}

void ToastView::setNameAndDes(const std::string& name, const std::string& description) {
    m_detailName->setString(name);
    m_detailLabel->setString(description);
}
