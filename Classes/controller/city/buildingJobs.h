#pragma once
// The work of a building's own queue, as the city sees it: camps, the trap factory, the institute, the forge and their like.

int runningJob(int buildingType);   // the queue whose job ends first, finished ones too; QUEUE_NONE: there is none
int finishedJob(int buildingType);  // the queue that waits to be collected

// For a tap on the bubble or on the building, and for the training window. False: nothing was ready.
bool collectTraining(int buildId, bool inGuide = false);

void takeBackCollection(const class QueueInfo& job);  // it failed: the job waits again
