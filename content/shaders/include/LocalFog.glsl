// Fog in boxes, with noise textures that vary its density.
uniform int NumVisibleLocalVolumetricFog;
uniform sampler2D NoiseAtlas;
// 12 values per box: right vector, half width, up vector, half height, center, half length.
readonly buffer VolumeBounds { float boxes[]; };
readonly buffer VolumeData { float fogs[]; }; // 19 values per box, as read by LocalFogAt

vec3 BoxVector(int i) { return vec3(boxes[i], boxes[i + 1], boxes[i + 2]); }

// Returns the density along one axis, from the distance to the center, half the size of the box and the length of the fade-out.
float AxisDensity(float offset, float extent, float fadeLength) { return clamp((extent - abs(offset)) / fadeLength, 0.0, 1.0); }

// Returns the fog of a box at a position. rgb: the scattered light per meter, a: the extinction per meter.
vec4 LocalFogAt(int i, vec3 position)
{
    int box = i * 12;
    int fog = i * 19;
    vec3 right = BoxVector(box);
    vec3 up = BoxVector(box + 4);
    vec3 offset = position - BoxVector(box + 8);
    float height = boxes[box + 7];
    float density = AxisDensity(dot(offset, right), boxes[box + 3], fogs[fog + 8])
        * AxisDensity(dot(offset, cross(up, right)), boxes[box + 11], fogs[fog + 10])
        * AxisDensity(dot(offset, up), height, height * fogs[fog + 8] / boxes[box + 3]);
    if (density <= 0.0)
        return vec4(0.0);
    if (floatBitsToInt(fogs[fog + 18]) == 1)
    {
        vec2 uv = fract((position.xz - vec2(fogs[fog + 13], fogs[fog + 15])) * fogs[fog + 12]);
        vec4 atlasRect = vec4(fogs[fog + 4], fogs[fog + 5], fogs[fog + 6], fogs[fog + 7]);
        density *= mix(1.0, textureLod(NoiseAtlas, uv * atlasRect.xy + atlasRect.zw, 0.0).r, fogs[fog + 16]) * fogs[fog + 17];
    }
    return vec4(fogs[fog], fogs[fog + 1], fogs[fog + 2], fogs[fog + 3]) * max(density, 0.0);
}
