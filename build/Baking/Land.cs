/*
 * Looks up terrain by x and z without scanning all triangles. The constructor files each
 * upward-facing triangle under the grid squares that its bounding box touches. At then tests the
 * triangles of one square, and Around merges those of several.
 */
using Engine;

namespace Baking;

/// <summary>The terrain triangles that face upward, stored in a grid for fast searches by position.</summary>
sealed class Land
{
    const float Square = 4f;

    readonly Dictionary<(int, int), List<Triangle>> squares = [];

    public Land(IEnumerable<Triangle> triangles)
    {
        foreach (Triangle triangle in triangles.Where(triangle => triangle.Normal.y > 0f))
        foreach (var square in SquaresOf(triangle.Min, triangle.Max))
        {
            if (!squares.TryGetValue(square, out var known))
                squares[square] = known = [];
            known.Add(triangle);
        }
    }

    /// <summary>Returns the height and the normal of the highest terrain at a position, or null if there is none.</summary>
    public (float Height, Vector3 Normal)? At(float x, float z)
    {
        (float Height, Vector3 Normal)? highest = null;
        foreach (Triangle t in squares.GetValueOrDefault(SquareOf(x, z)) ?? [])
        {
            Vector3 b = t.B - t.A,
                c = t.C - t.A;
            float area = b.x * c.z - b.z * c.x;
            // The weights of B and C. With b = (0, 4) and c = (4, 0) in x and z, area is -16, and
            // the point (1, 2) from A gives u = 0.5 and v = 0.25.
            float u = ((x - t.A.x) * c.z - (z - t.A.z) * c.x) / area;
            float v = ((z - t.A.z) * b.x - (x - t.A.x) * b.z) / area;
            // Tolerates rounding, so that a point on a shared edge is not missed by both
            // triangles.
            const float Seam = -0.0001f;
            if (!(u >= Seam && v >= Seam && u + v <= 1f - Seam))
                continue;
            float height = t.A.y + b.y * u + c.y * v;
            if (highest is null || height > highest.Value.Height)
                highest = (height, t.Normal);
        }
        return highest;
    }

    /// <summary>
    /// Whole squares are returned, so triangles may lie outside the box. Distinct drops repeats
    /// from neighbouring squares.
    /// </summary>
    public IEnumerable<Triangle> Around(Vector3 min, Vector3 max) =>
        SquaresOf(min, max).SelectMany(square => squares.GetValueOrDefault(square) ?? []).Distinct();

    static IEnumerable<(int, int)> SquaresOf(Vector3 min, Vector3 max)
    {
        var (firstX, firstZ) = SquareOf(min.x, min.z);
        var (lastX, lastZ) = SquareOf(max.x, max.z);
        for (int z = firstZ; z <= lastZ; z++)
        for (int x = firstX; x <= lastX; x++)
            yield return (x, z);
    }

    /// <summary>
    /// Rounds down because a cast alone would put x = -1 into square 0 instead of -1.
    /// </summary>
    static (int, int) SquareOf(float x, float z) => ((int)MathF.Floor(x / Square), (int)MathF.Floor(z / Square));
}
