// The colour that a display wants for light from 0 to 1. Targets convert by themselves, unless the pipeline switches this on.
@switches _LINEAR_TO_SRGB_CONVERSION
#ifndef VERTEX
vec3 ForDisplay(vec3 light)
{
    if (!_LINEAR_TO_SRGB_CONVERSION)
        return light;
    return mix(light * 12.92, 1.055 * pow(light, vec3(1.0 / 2.4)) - 0.055, step(0.0031308, light));
}
#endif
