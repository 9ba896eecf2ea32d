namespace NimbraRenderer.RVT;

/// <summary>
/// A square part of the terrain mesh. All lengths are in cells of the finest level, relative to the corner of the map.
/// </summary>
/// <param name="CellSize">The size of the cells in this part: 1, 2, 4 and so on.</param>
readonly record struct SurfacePart(int X, int Z, int Size, int CellSize);
