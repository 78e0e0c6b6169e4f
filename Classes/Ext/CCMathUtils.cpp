/*
 * Places grid cells on the field, measures angles and distances, and draws repeatable random
 * numbers. getRandom walks one counter round a fixed table and getRandomInt goes through it, so a
 * call to either uses up one entry. The counter runs on for the life of the process, so a result
 * depends on how many draws came before it.
 */
#include "CCMathUtils.h"
#include "engine/scene/director.h"

// The order is part of the result: changing, adding or removing an entry alters the draws that
// follow. The values lie above 0 and below 1.
static const float randomTable[200] = {
    0.264345f, 0.850785f, 0.138896f, 0.427164f, 0.353874f, 0.562798f, 0.949151f, 0.385279f, 0.378017f, 0.329568f, 0.056227f, 0.013966f,
    0.869674f, 0.805421f, 0.910804f, 0.002878f, 0.025618f, 0.321289f, 0.793516f, 0.686255f, 0.922881f, 0.900291f, 0.469789f, 0.511214f,
    0.113365f, 0.830024f, 0.060939f, 0.317868f, 0.444601f, 0.607112f, 0.277831f, 0.399998f, 0.186875f, 0.323306f, 0.512811f, 0.038965f,
    0.893333f, 0.858582f, 0.993851f, 0.571885f, 0.205455f, 0.438745f, 0.607010f, 0.458572f, 0.541519f, 0.311179f, 0.718792f, 0.344818f,
    0.677548f, 0.144400f, 0.294378f, 0.220211f, 0.225941f, 0.583242f, 0.884925f, 0.588429f, 0.524716f, 0.760179f, 0.396617f, 0.229976f,
    0.226296f, 0.966423f, 0.912415f, 0.595650f, 0.408873f, 0.802663f, 0.646438f, 0.708106f, 0.741116f, 0.757706f, 0.933584f, 0.471318f,
    0.636768f, 0.650498f, 0.562735f, 0.966211f, 0.240712f, 0.600475f, 0.042881f, 0.992566f, 0.968536f, 0.203460f, 0.887739f, 0.069883f,
    0.232464f, 0.955726f, 0.612958f, 0.938374f, 0.974216f, 0.774646f, 0.887051f, 0.250445f, 0.959834f, 0.086192f, 0.421636f, 0.422882f,
    0.162383f, 0.698284f, 0.022334f, 0.843867f, 0.546449f, 0.654041f, 0.835889f, 0.847912f, 0.915284f, 0.542330f, 0.495070f, 0.869203f,
    0.100397f, 0.944241f, 0.630114f, 0.258514f, 0.772573f, 0.441482f, 0.615626f, 0.206947f, 0.405837f, 0.327788f, 0.076286f, 0.846336f,
    0.558906f, 0.221326f, 0.940478f, 0.251112f, 0.349372f, 0.243724f, 0.113898f, 0.379298f, 0.195968f, 0.723760f, 0.475591f, 0.348100f,
    0.293465f, 0.759342f, 0.549137f, 0.005319f, 0.111349f, 0.234174f, 0.643830f, 0.399870f, 0.751449f, 0.652621f, 0.224303f, 0.767813f,
    0.047489f, 0.975146f, 0.320806f, 0.079479f, 0.733246f, 0.050587f, 0.406251f, 0.563217f, 0.107809f, 0.859266f, 0.050942f, 0.157376f,
    0.893987f, 0.075657f, 0.260405f, 0.934027f, 0.784551f, 0.884930f, 0.475536f, 0.114402f, 0.214297f, 0.583812f, 0.172381f, 0.742406f,
    0.100939f, 0.740061f, 0.568061f, 0.144596f, 0.423377f, 0.031264f, 0.371476f, 0.948248f, 0.455034f, 0.570911f, 0.652443f, 0.768059f,
    0.960477f, 0.935683f, 0.473996f, 0.053262f, 0.789894f, 0.048003f, 0.849133f, 0.163731f, 0.288822f, 0.180905f, 0.006382f, 0.115427f,
    0.788059f, 0.283114f, 0.675535f, 0.690606f, 0.386149f, 0.243948f, 0.001124f, 0.998935f,
};
// Stepped before it is read, so the first draw takes the second entry, 0.850785, and the very
// first entry comes with draw 200.
static int randCounter = 0;

Vec2 CCMathUtils::posOfCell(int x, int y) {
    // Upper limit for y, a whole number that depends on the window. At a height of 1280 it is 580:
    // row 168 lands at 578, while row 169 would be 584 and is held at 580.
    float highest = float(int(Director::getInstance()->getWinSize().height * 0.5f - 60));
    return {x * 12 + 640.f, std::min(y * 6 - 430.f, highest)};
}

float CCMathUtils::getRandom(float a, float b) {
    randCounter = (randCounter + 1) % int(std::size(randomTable));
    // Scales the entry to the range: getRandom(10, 20) as the first draw gives 10 + 10 * 0.850785,
    // about 18.5.
    return a + (b - a) * randomTable[randCounter];
}

// The added 1 gives b as wide a share as the other numbers: for 1 to 6, the entry 0.850785 gives
// 6.1 and so 6. The min catches a float sum rounded up to b + 1.
int CCMathUtils::getRandomInt(int a, int b) { return std::min(b, int(std::floor(getRandom(float(a), float(b) + 1)))); }

float CCMathUtils::getAngle(Vec2 from, Vec2 to) { return radians2degrees(point2radians(from, to)); }
// atan2 takes the signs of both differences, so all four quadrants are told apart: from (0, 0) to
// (0, 5) is a quarter turn, 90 in getAngle. Swapping the points turns the result by half a circle.
float CCMathUtils::point2radians(Vec2 from, Vec2 to) { return std::atan2(to.y - from.y, to.x - from.x); }
Vec2 CCMathUtils::pointAtCircle(Vec2 centre, float angle, float radius) {
    return {centre.x + std::cos(angle) * radius, centre.y + std::sin(angle) * radius};
}
float CCMathUtils::dist(Vec2 a, Vec2 b) { return std::hypot(b.x - a.x, b.y - a.y); }
