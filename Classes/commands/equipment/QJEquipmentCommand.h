#pragma once
// All requests about equipment and its materials have one name; their "method" tells them apart, and the server repeats it.
#include "commands/CommandBase.h"
#include "records/equipment/equipmentMethods.h"

class QJEquipmentCommand : public CommandBase {
public:
    explicit QJEquipmentCommand(EquipmentMethod method);
    bool handleRecieve(Dictionary* reply) override;  // one that names another method or piece is another request's
};
