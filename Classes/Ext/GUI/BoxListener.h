#pragma once
#include "engine/ui/edit_box.h"

// Hears a field, for as long as it lives.
class BoxListener : private EditBoxDelegate {
public:
    using Heard = std::function<void()>;
    BoxListener() = default;
    BoxListener(const BoxListener&) = delete;
    ~BoxListener() override;
    void listen(EditBox* box, int mostLetters, Heard changed, Heard ended = {}, Heard begun = {});  // 0: any number of letters
    // A number that stands in the field: a tap empties it, and whoever types nothing keeps it.
    void listenForNumber(EditBox* box, int mostDigits, Heard ended = {}, Heard changed = {});

private:
    void editBoxEditingDidBegin(EditBox*) override;
    void editBoxTextChanged(EditBox*, const std::string&) override;
    void editBoxReturn(EditBox*) override;
    CCSafeObject<EditBox> m_box;
    Heard m_changed, m_ended, m_begun;
};
