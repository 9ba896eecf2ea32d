namespace Engine.UI;

/// <summary>Clips meshes along straight lines, so that shaders need no support for masks.</summary>
static class MeshClipper
{
    /// <summary>The maximum number of vertices of a clipped triangle. Each line adds at most one vertex.</summary>
    const int MostCorners = 24;

    /// <summary>Writes the visible part of a mesh to another mesh.</summary>
    /// <param name="place">The matrix from the space of the mesh to the canvas.</param>
    public static void Cut(MeshBuilder mesh, in Matrix4x4 place, in Clip clip, MeshBuilder result)
    {
        Span<Vector3> lines = stackalloc Vector3[MostCorners - 3];
        int count = LinesInside(place, clip, lines);
        ReadOnlySpan<UIVertex> vertices = mesh.Vertices;
        ReadOnlySpan<int> indices = mesh.Indices;
        Span<UIVertex> corners = stackalloc UIVertex[MostCorners];
        Span<UIVertex> spare = stackalloc UIVertex[MostCorners];
        result.Clear();
        for (int i = 0; i < indices.Length; i += 3)
        {
            (corners[0], corners[1], corners[2]) = (vertices[indices[i]], vertices[indices[i + 1]], vertices[indices[i + 2]]);
            int left = 3;
            foreach (Vector3 line in lines[..count])
            {
                left = Cut(corners[..left], line, spare);
                Span<UIVertex> cut = spare;
                spare = corners;
                corners = cut;
                if (left == 0)
                    break;
            }
            if (left >= 3)
                result.AddFan(corners[..left]);
        }
    }

    /// <summary>Converts the lines of a clip area to the space of the mesh and returns their number.</summary>
    static int LinesInside(in Matrix4x4 place, in Clip clip, Span<Vector3> lines)
    {
        int count = 0;
        Box box = clip.Box;
        foreach (
            Vector3 line in (ReadOnlySpan<Vector3>)
                [new(1f, 0f, -box.Left), new(-1f, 0f, box.Right), new(0f, 1f, -box.Bottom), new(0f, -1f, box.Top)]
        )
            if (float.IsFinite(line.z))
                lines[count++] = Inside(line, place);
        foreach (Vector3 line in clip.Lines.AsSpan())
            if (count < lines.Length)
                lines[count++] = Inside(line, place);
        return count;
    }

    static Vector3 Inside(Vector3 line, in Matrix4x4 m) =>
        new(line.x * m.m00 + line.y * m.m10, line.x * m.m01 + line.y * m.m11, line.x * m.m03 + line.y * m.m13 + line.z);

    static int Cut(ReadOnlySpan<UIVertex> corners, Vector3 line, Span<UIVertex> result)
    {
        int count = 0;
        UIVertex before = corners[^1];
        float beforeSide = Side(before, line);
        foreach (ref readonly UIVertex corner in corners)
        {
            float side = Side(corner, line);
            if (side >= 0f != beforeSide >= 0f && count < result.Length)
                result[count++] = Between(before, corner, beforeSide / (beforeSide - side));
            if (side >= 0f && count < result.Length)
                result[count++] = corner;
            (before, beforeSide) = (corner, side);
        }
        return count;
    }

    static float Side(in UIVertex v, Vector3 line) => line.x * v.position.x + line.y * v.position.y + line.z;

    static UIVertex Between(in UIVertex a, in UIVertex b, float t) =>
        new()
        {
            position = a.position + (b.position - a.position) * t,
            color = a.color == b.color ? a.color : Between(a.color, b.color, t),
            uv0 = a.uv0 + (b.uv0 - a.uv0) * t,
            uv1 = a.uv1 + (b.uv1 - a.uv1) * t,
        };

    static uint Between(uint a, uint b, float t)
    {
        uint mixed = 0;
        for (int shift = 0; shift < 32; shift += 8)
        {
            float from = a >> shift & 255;
            float to = b >> shift & 255;
            mixed |= (uint)MathF.Round(from + (to - from) * t) << shift;
        }
        return mixed;
    }
}
