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

    public static Mesh CreateMesh()
    {
        List<Vector3> vertices = [];
        List<Vector2> uv = [];
        List<int> triangles = [];
        for (int row = 0; row <= Rows; row++)
        for (int column = 0; column <= Columns; column++)
        {
            var (height, radius) = MathF.SinCos(MathF.PI * ((float)row / Rows - 0.5f));
            var (x, z) = MathF.SinCos(2f * MathF.PI * column / Columns);
            vertices.Add(new(x * radius, height, z * radius));
            uv.Add(new((float)column / Columns, (float)row / Rows));
            if (row == Rows || column == Columns)
                continue;
            int corner = vertices.Count - 1;
            int upperCorner = corner + Columns + 1;
            triangles.AddRange([corner, upperCorner, corner + 1, corner + 1, upperCorner, upperCorner + 1]);
        }
        return new()
        {
            name = "Sky Sphere",
            vertices = [.. vertices],
            normals = [.. vertices.Select(vertex => -vertex)],
            uv = [.. uv],
            triangles = [.. triangles],
        };
    }
}
