// How the builders' windows plug in.
#include "AcceleratePropsView.h"
#include "Ext/GUI/WindowKit.h"
#include "HireWorkerView.h"
#include "controller/Features.h"
#include "controller/queue/QueueController.h"

constexpr WindowRow windows[] = {
    {"AccelerateFreeTips", [] { return asDialog(AccelerateFreeTips::create()); }},
    {"AcceleratePropsView",
     [] {
         const int qid = queues().getMinTimeQidByType(queueTypes::kBuilding);
         return asPanel(AcceleratePropsView::create(AcceleratePropsView::kBuilding, -1, qid));
     }},
    {"HireWorkerView", [] { return asDialog(HireWorkerView::create(nullptr)); }},
};

void registerQueueWindows() { features::add(windows); }
