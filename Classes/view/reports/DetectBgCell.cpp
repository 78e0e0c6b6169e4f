#include "DetectBgCell.h"
#include "view/mail/ReportColumn.h"

bool DetectBgCell::init(const std::string& title, const std::string&) {
    if (!load("DetectMailView")) return false;
    setTitle(title);
    return true;
}

void DetectBgCell::setTitle(const std::string& title, const std::string& left, const std::string& right) {
    m_title->setString(title);
    m_title1->setString(left);
    m_title2->setString(right);
}

void DetectBgCell::setBgHeight(float height) {
    if (height <= getContentSize().height) return;
    setContentSize({kWidth, height});
    m_bg->setContentSize({kWidth, height});
    m_barNode->setPositionY(height - m_barNode->getContentSize().height);
    m_rowNode->setPositionY(height);
}

void DetectBgCell::addRow(Node* row, float gap) {
    const float top = getContentSize().height + gap;
    const float height = hang(m_rowNode, row, kWidth / 2, -top);
    setBgHeight(top + height);
}

void DetectBgCell::addPair(Node* left, Node* right, float gap) {
    const float top = getContentSize().height + gap;
    float height = hang(m_rowNode, left, right ? kWidth / 4 : kWidth / 2, -top);
    if (right) height = std::max(height, hang(m_rowNode, right, kWidth * 3 / 4, -top));
    setBgHeight(top + height);
}
