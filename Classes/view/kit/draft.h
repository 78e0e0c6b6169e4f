#pragma once
// What is typed into a field waits for the player: while its window is away, and through a new login.
//
//     keepDraft(m_input, "chat");
#include "Ext/GUI/OnScreen.h"
#include "commands/CommandBase.h"
#include "engine/base/convert.h"
#include "engine/base/values.h"
#include "records/chat/notices.h"
#include "records/core/Drafts.h"

template <class Field> class DraftKeeper : public Node {  // a child of its field
public:
    DraftKeeper(Field* field, const std::string& place, std::function<void()> heard) : m_field(field), m_place(place) {
        m_observers.on(notice::ownWordsHeard, [this, heard = std::move(heard)](String* words) {
            if (trimmed(m_field->getText()) != words->str()) return;
            m_field->setText("");
            if (heard) heard();
        });
    }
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
    Observers m_observers{this};
};

// `heard`: it stood there because an answer was lost, and has gone now that the server tells of it.
template <class Field> void keepDraft(const CCSafeObject<Field>& field, const std::string& place, std::function<void()> heard = nullptr) {
    field->addChild(autoreleased(new DraftKeeper<Field>(field, place, std::move(heard))));
}

// The field empties at once. What is refused or lost comes back, before what was typed meanwhile.
template <class Field> void sendDraft(CommandBase* request, const CCSafeObject<Field>& field, const std::string& place) {
    const std::string text(trimmed(field->getText()));
    field->setText("");
    request->orElse([place, text, sentAt = data().getTimeStamp()] { returnDraft(place, text, sentAt); });
    request->orElse(field, [field = field.get(), text] { field->setText(text + field->getText()); });
}
