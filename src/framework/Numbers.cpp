#include <framework/Numbers.h>

float snapTo(float value, float increment)
{
    const float rest = std::fmod(value, increment);
    return rest / increment >= 0.5f ? value + (increment - rest) : value - rest;
}
