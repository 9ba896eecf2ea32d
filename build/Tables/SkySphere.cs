using Engine;

namespace Tables;

/// <summary>
/// Creates the sphere of radius 1 on which skies are drawn. It is visible from the inside and has the texture coordinates of a
/// panorama.
/// </summary>
static class SkySphere
{
    const int Columns = 24;
    const int Rows = 12;

    public static Mesh Make()
    {
        List<Vector3> vertices = [];
        List<Vector2> uv = [];
        List<int> triangles = [];
        for (int row = 0; row <= Rows; row++)
        for (int column = 0; column <= Columns; column++)
        {
            var (up, level) = MathF.SinCos(MathF.PI * ((float)row / Rows - 0.5f));
            var (x, z) = MathF.SinCos(2f * MathF.PI * column / Columns);
            vertices.Add(new(x * level, up, z * level));
            uv.Add(new((float)column / Columns, (float)row / Rows));
            if (row == Rows || column == Columns)
                continue;
            int corner = vertices.Count - 1;
            int above = corner + Columns + 1;
            triangles.AddRange([corner, above, corner + 1, corner + 1, above, above + 1]);
        }
        return new()
        {
            name = "Sky Sphere",
            vertices = [.. vertices],
            normals = [.. vertices.Select(place => -place)],
            uv = [.. uv],
            triangles = [.. triangles],
        };
    }
}
