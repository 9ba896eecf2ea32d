// The light grid: the view is divided into cells of 64 x 64 pixels and 8 depth slices, which get longer with the distance.
// The lights of each cell, the most important first, are in two buffers:
//     readonly buffer NumCulledLightsGrid { uint cellLights[]; };
//     readonly buffer CulledLightDataGrid { uint culledLights[]; };
// The first buffer contains two values per cell: the number of lights, and the index of the first one in the second buffer. The
// second buffer contains indices of lights in Lights.glsl.
uniform vec4 LightGridZParams; // scale and offset of the distance within the logarithm, and the scale of the logarithm
uniform vec4 CulledGridSize;
uniform int LightGridPixelSizeShift;

// Returns the distance at which a slice starts. The first slice starts at the camera, and the last one has no end.
float SliceStart(uint slice) { return (exp2(float(slice) / LightGridZParams.z) - LightGridZParams.y) / LightGridZParams.x; }

uint CellAt(uvec3 cell) { return (cell.z * uint(CulledGridSize.y) + cell.y) * uint(CulledGridSize.x) + cell.x; }

// Returns the cell of a pixel at a view distance.
uint CellAt(vec2 pixel, float distance)
{
    float slice = log2(max(distance * LightGridZParams.x + LightGridZParams.y, 1.0)) * LightGridZParams.z;
    return CellAt(uvec3(uvec2(pixel) >> LightGridPixelSizeShift, min(uint(slice), uint(CulledGridSize.z) - 1u)));
}
