// Cells of the view, and which lamps reach into each: 64 by 64 pixels in 8 slices that get longer with the distance. Whoever reads the
// grid finds the lamps of a cell, the weightiest first, as
//     readonly buffer NumCulledLightsGrid { uint lampsOfCells[]; };   how many, and where they begin, by turns
//     readonly buffer CulledLightDataGrid { uint culledLamps[]; };    their numbers in the lists of Lights.glsl
uniform vec4 LightGridZParams; // scale and offset of the distance within the logarithm, scale of that
uniform vec4 CulledGridSize;
uniform int LightGridPixelSizeShift;

// The distance at which a slice begins. The first one reaches to the eye, the last one has no end.
float StartOfSlice(uint slice) { return (exp2(float(slice) / LightGridZParams.z) - LightGridZParams.y) / LightGridZParams.x; }

uint CellAt(uvec3 cell) { return (cell.z * uint(CulledGridSize.y) + cell.y) * uint(CulledGridSize.x) + cell.x; }

// The cell of a pixel at a distance along the camera's view.
uint CellAt(vec2 pixel, float distance)
{
    float slice = log2(max(distance * LightGridZParams.x + LightGridZParams.y, 1.0)) * LightGridZParams.z;
    return CellAt(uvec3(uvec2(pixel) >> LightGridPixelSizeShift, min(uint(slice), uint(CulledGridSize.z) - 1u)));
}
