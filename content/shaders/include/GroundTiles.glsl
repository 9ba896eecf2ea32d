// Terrain whose material is baked into tiles: see src/Ground. After this include, the shader defines its material in a
// function:
//     Ground BlendGround(vec2 position)   returns the terrain at a world position (x, z)
// It calls ReadGround for lighting and includes passes/GroundTile.glsl. Where no tile is loaded, ReadGround calls BlendGround.
// IN_TILES: the object is part of the baked terrain. Objects without this switch do not read tiles.
// RVT_GAPS: some tiles may be missing. With software rendering, checking for missing tiles is as slow as BlendGround.
// RVT_CLIPMAP: the page table only contains a window around the camera for each level except the coarsest.
@switches ENABLE_RVT RVT_GAPS RVT_CLIPMAP IN_TILES
@keywords SCENE_MACRO_MAP
#include "GroundOrigin.glsl"
#include "SharpGround.glsl"
#ifndef VERTEX
struct Ground
{
    vec3 albedo; // linear
    vec2 slope; // x and y of a normal whose z is 1
    float smoothness;
};

Ground BlendGround(vec2 position);

uniform usampler2D _PageTable;
uniform sampler2D _PhysicalTexture0; // the square root of the color
uniform sampler2D _PhysicalTexture1; // x and y of a normal map, smoothness
uniform vec4 _VTSizeUniform; // tile size with border, tile size, border (in texture coordinates); w: level 0 pages per side
uniform float _VTMaxLevel;
uniform vec4 _ClipMapUniform; // the level 0 page in the center of the windows; w: the number of pages per side of a window

// Returns the page table entry for a position in level 0 pages. The levels are stored one above the other, each with half the
// width of the previous one.
uint FindTile(vec2 page, float level)
{
    int size = int(_VTSizeUniform.w), l = int(level);
    if (RVT_CLIPMAP)
    {
        // Use the first window that contains the position. The coarsest level covers everything.
        ivec2 center = ivec2(_ClipMapUniform.xy);
        int windowSize = int(_ClipMapUniform.w), coarsest = int(_VTMaxLevel);
        ivec2 inWindow = ivec2(page) >> coarsest;
        for (; l < coarsest; l++)
        {
            ivec2 windowCell = (ivec2(page) >> l) - ((center + (1 << l >> 1) >> l) - windowSize / 2);
            if (min(windowCell.x, windowCell.y) >= 0 && max(windowCell.x, windowCell.y) < windowSize)
            {
                inWindow = windowCell;
                break;
            }
        }
        return texelFetch(_PageTable, ivec2(inWindow.x, windowSize * l + inWindow.y), 0).r;
    }
    ivec2 cell = ivec2(page) >> l;
    return texelFetch(_PageTable, ivec2(cell.x, 2 * size - (2 * size >> l) + cell.y), 0).r;
}

Ground ReadGround(vec2 position)
{
    if (ENABLE_RVT && IN_TILES)
    {
        vec2 page = (position - _VTOriginUniform.xy) * (_VTOriginUniform.z * _VTSizeUniform.w);
        page = clamp(page, vec2(0.0), vec2(_VTSizeUniform.w - 0.001));
        // Calculate how many level 0 texels the pixel covers.
        float texels = float(textureSize(_PhysicalTexture0, 0).x) * _VTSizeUniform.y;
        vec2 dx = dFdx(page) * texels, dy = dFdy(page) * texels;
        float level = 0.5 * log2(max(min(dot(dx, dx), dot(dy, dy)), 1.0));
        uint entry = FindTile(page, min(floor(level), _VTMaxLevel));
        if (!RVT_GAPS || entry != 0xFFFFu)
        {
            vec2 tile = vec2(entry >> 4 & 63u, entry >> 10);
            vec2 uv = tile * _VTSizeUniform.x + _VTSizeUniform.z + fract(page * exp2(-float(entry & 15u))) * _VTSizeUniform.y;
            vec3 root = textureLod(_PhysicalTexture0, uv, 0.0).rgb;
            vec3 shape = textureLod(_PhysicalTexture1, uv, 0.0).rgb;
            vec2 normal = shape.xy * 2.0 - 1.0;
            return Ground(root * root, normal * inversesqrt(max(1.0 - dot(normal, normal), 0.02)), shape.z);
        }
    }
    return BlendGround(position);
}

#ifdef SCENE_MACRO_MAP
uniform sampler2D _SceneMacroMap;
#endif

// Applies the scene's macro texture, which adds large lighter and darker patches.
vec3 ApplyMacroMap(vec3 albedo, vec2 position)
{
#ifdef SCENE_MACRO_MAP
    vec3 patches = texture(_SceneMacroMap, (position - g_SceneDimensions.xy) * g_SceneMacroMapParams.x).rgb * 2.0 - 1.0;
    albedo *= 1.0 + patches * g_SceneMacroMapParams.y;
#endif
    return albedo;
}
#endif
