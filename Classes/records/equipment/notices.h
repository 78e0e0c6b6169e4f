#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char forgingOver[] = "equip.create.end";  // Bool: it failed
constexpr char pieceForged[] = "equip.new";         // String: the uuid
constexpr char forgedAtOnce[] = "equip.instant.create.end";
constexpr char piecePutOn[] = "equip.puton.msg";       // String: the uuid; none for a set
constexpr char pieceTakenOff[] = "equip.takeoff.msg";  // likewise
constexpr char wearingOver[] = "equip.close.view";     // whatever came of it
constexpr char pieceScrapped[] = "msg.destroy.equipment";
constexpr char piecesMerged[] = "msg.mate.crt.end";
constexpr char forgingCancelled[] = "equip.cancel";
constexpr char materialMade[] = "MATERIAL_CREATE_END";
constexpr char materialSlotBought[] = "BUY_MATERIAL_QUEUE_CELL_OK";
}
