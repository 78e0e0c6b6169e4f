/*
 * Passes an edit box's events on to callbacks, and takes itself off the box when it is destroyed.
 */
#include "BoxListener.h"

BoxListener::~BoxListener() {
    if (m_box) m_box->setDelegate(nullptr);
}

void BoxListener::listen(EditBox* box, int mostLetters, Heard changed, Heard ended, Heard begun) {
    m_box = box;
    m_changed = std::move(changed);
    m_ended = std::move(ended);
    m_begun = std::move(begun);
    box->setMaxLength(mostLetters);
    box->setDelegate(this);
}

void BoxListener::listenForNumber(EditBox* box, int mostDigits, Heard ended, Heard changed) {
    // With 25 in the field, a tap makes it the placeholder and clears the text; if nothing is
    // typed, `settle` puts 25 back before `ended` runs, so that callback finds the number in the
    // field.
    const auto empty = [box] {
        box->setPlaceHolder(box->getText());
        box->setText("");
    };
    const auto settle = [box, ended = std::move(ended)] {
        if (box->getText().empty()) box->setText(box->getPlaceHolder());
        if (ended) ended();
    };
    box->setInputMode(InputMode::numeric);
    listen(box, mostDigits, std::move(changed), settle, empty);
}

void BoxListener::editBoxEditingDidBegin(EditBox*) {
    if (m_begun) m_begun();
}

void BoxListener::editBoxTextChanged(EditBox*, const std::string&) {
    if (m_changed) m_changed();
}

void BoxListener::editBoxReturn(EditBox*) {
    if (m_ended) m_ended();
}
