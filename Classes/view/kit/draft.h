#pragma once
// What is typed into a field waits for the player: while its window is away, and through a new login.
//
//     keepDraft(m_input, "chat");
#include "commands/CommandBase.h"
#include "engine/base/convert.h"
#include "records/core/Drafts.h"

template <class Field> class DraftKeeper : public Node {  // a child of its field
public:
    DraftKeeper(Field* field, const std::string& place) : m_field(field), m_place(place) {}
    void onEnter() override {
        Node::onEnter();
        if (m_field->getText() != draftOf(m_place)) m_field->setText(draftOf(m_place));
    }
    void onExit() override {
        draftOf(m_place) = m_field->getText();
        Node::onExit();
    }

private:
    Field* m_field;
    std::string m_place;
};

template <class Field> void keepDraft(const CCSafeObject<Field>& field, const std::string& place) {
    field->addChild(autoreleased(new DraftKeeper<Field>(field, place)));
}

// The field empties at once. What is refused or lost comes back, before what was typed meanwhile.
template <class Field> void sendDraft(CommandBase* request, const CCSafeObject<Field>& field, const std::string& place) {
    const std::string text(trimmed(field->getText()));
    field->setText("");
    request->orElse([place, text] { draftOf(place).insert(0, text); });
    request->orElse(field, [field = field.get(), text] { field->setText(text + field->getText()); });
}
