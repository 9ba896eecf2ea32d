/*
 * Cuts each triangle of a mesh against the lines of a clip area and writes what remains as fans.
 * The lines are converted to mesh space once, so the vertices need no transformation. A line is a
 * vector (a, b, c), and a point is visible where a * x + b * y + c is zero or more. Each triangle
 * passes through the lines in turn, and the output of one cut is the input of the next.
 */
namespace Engine.UI;

/// <summary>Clips meshes along straight lines, so that shaders need no support for masks.</summary>
static class MeshClipper
{
    /// <summary>The maximum number of vertices of a clipped triangle. Each line adds at most one vertex.</summary>
    const int MaxVertices = 24;

    /// <summary>Writes the visible part of a mesh to another mesh.</summary>
    /// <param name="matrix">The matrix from the space of the mesh to the canvas.</param>
    public static void Clip(MeshBuilder mesh, in Matrix4x4 matrix, in ClipArea clip, MeshBuilder result)
    {
        // A triangle starts with 3 corners, so 21 lines can fill the 24 slots of a buffer but not
        // exceed them.
        Span<Vector3> lines = stackalloc Vector3[MaxVertices - 3];
        int count = GetLocalEdges(matrix, clip, lines);
        ReadOnlySpan<UIVertex> vertices = mesh.Vertices;
        ReadOnlySpan<int> indices = mesh.Indices;
        Span<UIVertex> corners = stackalloc UIVertex[MaxVertices];
        Span<UIVertex> buffer = stackalloc UIVertex[MaxVertices];
        // The result must be a different builder from the mesh, whose triangles are still to be
        // read.
        result.Clear();
        for (int i = 0; i < indices.Length; i += 3)
        {
            (corners[0], corners[1], corners[2]) = (vertices[indices[i]], vertices[indices[i + 1]], vertices[indices[i + 2]]);
            int vertexCount = 3;
            foreach (Vector3 line in lines[..count])
            {
                vertexCount = Clip(corners[..vertexCount], line, buffer);
                // Swapping the spans makes the new polygon the next input without copying. Both
                // have the same length, so either can hold any polygon.
                Span<UIVertex> clippedVertices = buffer;
                buffer = corners;
                corners = clippedVertices;
                if (vertexCount == 0)
                    break;
            }
            if (vertexCount >= 3)
                result.AddFan(corners[..vertexCount]);
        }
    }

    /// <summary>Converts the lines of a clip area to the space of the mesh and returns their number.</summary>
    static int GetLocalEdges(in Matrix4x4 matrix, in ClipArea clip, Span<Vector3> lines)
    {
        int count = 0;
        Box box = clip.Box;
        foreach (
            Vector3 line in (ReadOnlySpan<Vector3>)
                [new(1f, 0f, -box.Left), new(-1f, 0f, box.Right), new(0f, 1f, -box.Bottom), new(0f, -1f, box.Top)]
        )
            if (float.IsFinite(line.z))
                lines[count++] = ToLocal(line, matrix);
        foreach (Vector3 line in clip.Edges.AsSpan())
            if (count < lines.Length)
                lines[count++] = ToLocal(line, matrix);
        return count;
    }

    /// <summary>
    /// Multiplies the line by the transposed matrix. The z column is left out, so the result holds
    /// for vertices with z = 0.
    /// </summary>
    static Vector3 ToLocal(Vector3 line, in Matrix4x4 m) =>
        new(line.x * m.m00 + line.y * m.m10, line.x * m.m01 + line.y * m.m11, line.x * m.m03 + line.y * m.m13 + line.z);

    static int Clip(ReadOnlySpan<UIVertex> corners, Vector3 line, Span<UIVertex> result)
    {
        int count = 0;
        // Starting with the last corner includes the edge that closes the polygon. The corners
        // must not be empty.
        UIVertex previous = corners[^1];
        float previousSide = GetSignedDistance(previous, line);
        foreach (ref readonly UIVertex corner in corners)
        {
            float side = GetSignedDistance(corner, line);
            // The sides differ in sign here, so the divisor is not zero and the fraction stays
            // within 0 and 1. Distances 3 and -1 give 3 / 4.
            if (side >= 0f != previousSide >= 0f && count < result.Length)
                result[count++] = Interpolate(previous, corner, previousSide / (previousSide - side));
            if (side >= 0f && count < result.Length)
                result[count++] = corner;
            (previous, previousSide) = (corner, side);
        }
        return count;
    }

    static float GetSignedDistance(in UIVertex v, Vector3 line) => line.x * v.position.x + line.y * v.position.y + line.z;

    static UIVertex Interpolate(in UIVertex a, in UIVertex b, float t) =>
        new()
        {
            position = a.position + (b.position - a.position) * t,
            color = a.color == b.color ? a.color : Interpolate(a.color, b.color, t),
            uv0 = a.uv0 + (b.uv0 - a.uv0) * t,
            uv1 = a.uv1 + (b.uv1 - a.uv1) * t,
        };

    /// <summary>
    /// Mixes each byte separately, so that no channel carries into the next: 0 and 255 at 0.25 give
    /// 63.75, rounded to 64.
    /// </summary>
    static uint Interpolate(uint a, uint b, float t)
    {
        uint mixedColor = 0;
        for (int shift = 0; shift < 32; shift += 8)
        {
            float start = a >> shift & 255;
            float end = b >> shift & 255;
            mixedColor |= (uint)MathF.Round(start + (end - start) * t) << shift;
        }
        return mixedColor;
    }
}
