/*
 * Looks up the fixed way that troops take from a building site to the parade ground. Each row
 * lists just the points of its own stretch, and toParade() adds the two that all ways share.
 */
#include "cityPaths.h"
#include "engine/base/find.h"
#include <map>

// All ways end on the road that leads past the Headquarters to the parade ground.
static CityPath toParade(CityPath points) {
    // Site 6 thus gets three points: (2484, 2346), (1291, 1750) and (700, 2046).
    points.insert(points.end(), {{1291, 1750}, {700, 2046}});
    return points;
}

const CityPath* cityPath(int site) {
    // Built at the first call and kept until the program ends, so a returned pointer stays valid.
    static const std::map<int, CityPath> paths = {
        {6, toParade({{2484, 2346}})},
        {7, toParade({{2457, 2230}, {2355, 2281}})},
        {8, toParade({{2930, 2128}, {2791, 2060}, {2349, 1841}, {1910, 2055}})},
        {9, toParade({{2936, 1988}, {2791, 2060}, {2349, 1841}, {1910, 2055}})},
        {10, toParade({{2688, 2009}, {2349, 1841}, {1910, 2055}})},
        {11, toParade({{2453, 1891}, {2349, 1841}, {1910, 2055}})},
        {12, toParade({{2219, 1774}, {2349, 1841}, {1910, 2055}})},
        {13, toParade({{1950, 1750}, {1616, 1915}})},
        {14, toParade({{1723, 1862}, {1616, 1915}})},
        {15, toParade({{1489, 1980}, {1616, 1915}})},
        {16, toParade({{2014, 2111}})},
        {52, toParade({{2250, 2229}})},
        {53, toParade({{2389, 2553}, {2644, 2426}})},
        {54, toParade({{2627, 2434}, {2644, 2426}})},
        {55, toParade({{2864, 2316}, {2644, 2426}})},
    };
    return findIn(paths, site);
}
