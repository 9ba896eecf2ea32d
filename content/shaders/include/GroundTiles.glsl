// Ground that is blended once, in tiles, and then read: src/Ground. After this a shader says what its ground is like,
//     Ground BlendGround(vec2 place)   at a place in the world: x and z
// asks ReadGround for it wherever it is lit, and includes passes/GroundTile.glsl. Where there is no tile yet, the ground is blended.
// Only what has the keyword IN_TILES reads them: ground that its map knows.
// Beside ENABLE_RVT, RVT_GAPS says that there may be such places; where the processor draws, looking out for them costs as much as blending.
// RVT_CLIPMAP: of each level but the coarsest the page table has only a window around the camera.
@switches ENABLE_RVT RVT_GAPS RVT_CLIPMAP IN_TILES
@keywords SCENE_MACRO_MAP
#include "GroundOrigin.glsl"
#include "SharpGround.glsl"
#ifndef VERTEX
struct Ground
{
    vec3 albedo; // linear
    vec2 slope; // x and y of a normal map, when z is 1
    float smoothness;
};

Ground BlendGround(vec2 place);

uniform usampler2D _PageTable;
uniform sampler2D _PhysicalTexture0; // square root of the colour
uniform sampler2D _PhysicalTexture1; // x and y of a normal map, smoothness
uniform vec4 _VTSizeUniform; // parts of the textures: a tile with its border, without it, the border; pages of level 0 along a side
uniform float _VTMaxLevel;
uniform vec4 _ClipMapUniform; // the page of level 0 that the windows are around; w: how many pages they have along a side

// What the page table says about a place in pages of level 0. Its levels lie above one another, each half as wide as the last.
uint FindTile(vec2 page, float level)
{
    int size = int(_VTSizeUniform.w), l = int(level);
    if (RVT_CLIPMAP)
    {
        // The first window that has the place, and at last the whole.
        ivec2 middle = ivec2(_ClipMapUniform.xy);
        int side = int(_ClipMapUniform.w), most = int(_VTMaxLevel);
        ivec2 inWindow = ivec2(page) >> most;
        for (; l < most; l++)
        {
            ivec2 from = (ivec2(page) >> l) - ((middle + (1 << l >> 1) >> l) - side / 2);
            if (min(from.x, from.y) >= 0 && max(from.x, from.y) < side)
            {
                inWindow = from;
                break;
            }
        }
        return texelFetch(_PageTable, ivec2(inWindow.x, side * l + inWindow.y), 0).r;
    }
    ivec2 cell = ivec2(page) >> l;
    return texelFetch(_PageTable, ivec2(cell.x, 2 * size - (2 * size >> l) + cell.y), 0).r;
}

Ground ReadGround(vec2 place)
{
    if (ENABLE_RVT && IN_TILES)
    {
        vec2 page = (place - _VTOriginUniform.xy) * (_VTOriginUniform.z * _VTSizeUniform.w);
        page = clamp(page, vec2(0.0), vec2(_VTSizeUniform.w - 0.001));
        // As many texels of level 0 as a pixel shows.
        float texels = float(textureSize(_PhysicalTexture0, 0).x) * _VTSizeUniform.y;
        vec2 across = dFdx(page) * texels, along = dFdy(page) * texels;
        float level = 0.5 * log2(max(min(dot(across, across), dot(along, along)), 1.0));
        uint found = FindTile(page, min(floor(level), _VTMaxLevel));
        if (!RVT_GAPS || found != 0xFFFFu)
        {
            vec2 tile = vec2(found >> 4 & 63u, found >> 10);
            vec2 at = tile * _VTSizeUniform.x + _VTSizeUniform.z + fract(page * exp2(-float(found & 15u))) * _VTSizeUniform.y;
            vec3 root = textureLod(_PhysicalTexture0, at, 0.0).rgb;
            vec3 shape = textureLod(_PhysicalTexture1, at, 0.0).rgb;
            vec2 normal = shape.xy * 2.0 - 1.0;
            return Ground(root * root, normal * inversesqrt(max(1.0 - dot(normal, normal), 0.02)), shape.z);
        }
    }
    return BlendGround(place);
}

#ifdef SCENE_MACRO_MAP
uniform sampler2D _SceneMacroMap;
#endif

// The colour with the patches, lighter and darker than the rest, that a scene can have on its whole land.
vec3 WithPatches(vec3 albedo, vec2 place)
{
#ifdef SCENE_MACRO_MAP
    vec3 patches = texture(_SceneMacroMap, (place - g_SceneDimensions.xy) * g_SceneMacroMapParams.x).rgb * 2.0 - 1.0;
    albedo *= 1.0 + patches * g_SceneMacroMapParams.y;
#endif
    return albedo;
}
#endif
