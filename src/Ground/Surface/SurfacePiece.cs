namespace NimbraRenderer.RVT;

/// <summary>
/// A square part of the terrain mesh. All lengths are in cells of the finest level, relative to the corner of the map.
/// </summary>
/// <param name="Step">The size of its cells: 1, 2, 4 and so on.</param>
readonly record struct SurfacePiece(int X, int Z, int Size, int Step);
