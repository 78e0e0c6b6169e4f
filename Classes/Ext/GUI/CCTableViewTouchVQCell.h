#pragma once
// The base of rows that react to touches themselves, beside the list's own tap.
#include "Touchable.h"
#include "engine/ui/table_view.h"

class CCTableViewTouchVQCell : public Touchable<TableViewCell> {};

// For windows that list rows and don't care for their taps.
class DefaultTableViewDelegate : public TableViewDelegate {};
