#include <framework/Collections.h>

std::vector<int> oscillate(int count, int center)
{
    std::vector<int> indices{center};
    for (int distance = 1; center + distance < count || center - distance >= 0; ++distance) {
        if (center + distance < count)
            indices.push_back(center + distance);
        if (center - distance >= 0)
            indices.push_back(center - distance);
    }
    return indices;
}
