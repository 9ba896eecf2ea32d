// Boxes of fog, and the pictures that make them patchy.
uniform int NumVisibleLocalVolumetricFog;
uniform sampler2D NoiseAtlas;
readonly buffer VolumeBounds { float boxes[]; }; // 12 numbers each: right, half the width, up, half the height, middle, half the length
readonly buffer VolumeData { float fogs[]; }; // 19 numbers each, as LocalFogAt reads them

vec3 BoxVector(int i) { return vec3(boxes[i], boxes[i + 1], boxes[i + 2]); }

// How much of a box's fog is left at a place that is beside its middle by as much, for half the size and the length of the fading.
float Within(float beside, float extent, float fading) { return clamp((extent - abs(beside)) / fading, 0.0, 1.0); }

// What a box adds at a place: rgb the light that it scatters, a all that it takes away, on a metre.
vec4 LocalFogAt(int i, vec3 position)
{
    int box = i * 12;
    int fog = i * 19;
    vec3 right = BoxVector(box);
    vec3 up = BoxVector(box + 4);
    vec3 away = position - BoxVector(box + 8);
    float height = boxes[box + 7];
    float share = Within(dot(away, right), boxes[box + 3], fogs[fog + 8])
        * Within(dot(away, cross(up, right)), boxes[box + 11], fogs[fog + 10])
        * Within(dot(away, up), height, height * fogs[fog + 8] / boxes[box + 3]);
    if (share <= 0.0)
        return vec4(0.0);
    if (floatBitsToInt(fogs[fog + 18]) == 1)
    {
        vec2 at = fract((position.xz - vec2(fogs[fog + 13], fogs[fog + 15])) * fogs[fog + 12]);
        vec4 place = vec4(fogs[fog + 4], fogs[fog + 5], fogs[fog + 6], fogs[fog + 7]);
        share *= mix(1.0, textureLod(NoiseAtlas, at * place.xy + place.zw, 0.0).r, fogs[fog + 16]) * fogs[fog + 17];
    }
    return vec4(fogs[fog], fogs[fog + 1], fogs[fog + 2], fogs[fog + 3]) * max(share, 0.0);
}
