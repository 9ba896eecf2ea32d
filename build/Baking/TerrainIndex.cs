/*
 * Looks up upward-facing triangles by x and z. The constructor enters a triangle in each cell that
 * its bounds touch, so FindHighest reads a single cell, while FindInBounds reads a range of cells
 * and removes repeats. The cells do not change after construction, which lets WalkGrid query them
 * from a parallel loop.
 */
using Engine;

namespace Baking;

/// <summary>The terrain triangles that face upward, stored in a grid for fast searches by position.</summary>
sealed class TerrainIndex
{
    const float CellSize = 4f;

    readonly Dictionary<(int, int), List<Triangle>> cells = [];

    public TerrainIndex(IEnumerable<Triangle> triangles)
    {
        foreach (Triangle triangle in triangles.Where(triangle => triangle.Normal.y > 0f))
        foreach (var cell in GetCells(triangle.Min, triangle.Max))
        {
            if (!cells.TryGetValue(cell, out var cellTriangles))
                cells[cell] = cellTriangles = [];
            cellTriangles.Add(triangle);
        }
    }

    /// <summary>Returns the height and the normal of the highest terrain at a position, or null if there is none.</summary>
    public (float Height, Vector3 Normal)? FindHighest(float x, float z)
    {
        (float Height, Vector3 Normal)? highest = null;
        foreach (Triangle t in cells.GetValueOrDefault(GetCell(x, z)) ?? [])
        {
            Vector3 b = t.B - t.A,
                c = t.C - t.A;
            // Twice the signed area in x and z, negative for upward-facing triangles. Dividing by
            // it cancels the sign, so u and v are the weights of B and C.
            float area = b.x * c.z - b.z * c.x;
            float u = ((x - t.A.x) * c.z - (z - t.A.z) * c.x) / area;
            float v = ((z - t.A.z) * b.x - (x - t.A.x) * b.z) / area;
            // Accepts points slightly outside, so that rounding leaves no gap along a shared edge.
            const float Tolerance = -0.0001f;
            if (!(u >= Tolerance && v >= Tolerance && u + v <= 1f - Tolerance))
                continue;
            float height = t.A.y + b.y * u + c.y * v;
            if (highest is null || height > highest.Value.Height)
                highest = (height, t.Normal);
        }
        return highest;
    }

    /// <summary>
    /// Works by cell, so it can also return triangles that lie near the box without touching it.
    /// </summary>
    public IEnumerable<Triangle> FindInBounds(Vector3 min, Vector3 max) =>
        GetCells(min, max).SelectMany(cell => cells.GetValueOrDefault(cell) ?? []).Distinct();

    static IEnumerable<(int, int)> GetCells(Vector3 min, Vector3 max)
    {
        var (firstX, firstZ) = GetCell(min.x, min.z);
        var (lastX, lastZ) = GetCell(max.x, max.z);
        for (int z = firstZ; z <= lastZ; z++)
        for (int x = firstX; x <= lastX; x++)
            yield return (x, z);
    }

    /// <summary>
    /// Floor keeps negative positions apart: x = -1 gives cell -1, where a plain cast would give 0.
    /// </summary>
    static (int, int) GetCell(float x, float z) => ((int)MathF.Floor(x / CellSize), (int)MathF.Floor(z / CellSize));
}
