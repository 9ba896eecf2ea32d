namespace NimbraRenderer.RVT;

/// <summary>A square of the land's mesh. All lengths are in cells of the finest level, counted from the corner of the map.</summary>
/// <param name="Step">How far the corners of its cells are apart: 1, 2, 4, ...</param>
readonly record struct SurfacePiece(int X, int Z, int Size, int Step);
