#pragma once
// How many to dismiss, of soldiers, traps or wounded: a window's piece `amountbar` with its button.
#include "commands/troops/ArmyCommands.h"
#include "unitParts.h"

class Dismissal {
public:
    void make(Node* window, ControlButton* button) {
        m_window = window;
        makePicker(m_picker, window, [button](int count) { button->setEnabled(count > 0); });
        button->setEnabled(false);
    }
    void setMost(int count) { m_picker.setRange(0, count); }

    // `agreed` runs before the request goes.
    void ask(const char* questionKey, const std::string& unitId, const char* command, std::function<void()> agreed = [] {}) {
        if (m_picker.amount() < 1) return;
        confirm(lang(questionKey), live(m_window, [=, this] {
                    const int count = m_picker.amount();  // it may have fallen meanwhile
                    m_picker.setAmount(0);
                    agreed();
                    if (count > 0) (new fireandcomman(unitId, count, command))->sendAndRelease();
                }));
    }

private:
    Node* m_window = nullptr;
    AmountPicker m_picker;
};
