using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine.UI;

/// <summary>
/// The mesh of an element while it is built: first by the element itself, then by the <see cref="MeshEffect"/>s on its object.
/// Three consecutive indices form a triangle.
/// </summary>
[ScriptApi]
public sealed class MeshBuilder
{
    readonly List<UIVertex> vertices = [];
    readonly List<int> indices = [];

    public int vertexCount => vertices.Count;

    public int indexCount => indices.Count;

    /// <summary>Gets all vertices, which can be changed in place. The span is invalid after vertices were added.</summary>
    [NoVAzaviz]
    public Span<UIVertex> Vertices => CollectionsMarshal.AsSpan(vertices);

    [NoVAzaviz]
    public ReadOnlySpan<int> Indices => CollectionsMarshal.AsSpan(indices);

    public void Clear()
    {
        vertices.Clear();
        indices.Clear();
    }

    public UIVertex GetVertex(int index) => vertices[index];

    public void SetVertex(int index, UIVertex vertex) => vertices[index] = vertex;

    public void AddVertex(UIVertex vertex) => vertices.Add(vertex);

    /// <summary>Adds a vertex with a color and texture coordinates.</summary>
    public void AddVertex(Vector3 position, Color color, Vector2 uv) =>
        vertices.Add(
            new()
            {
                position = position,
                color = color.ToRgba32(),
                uv0 = new(uv.x, uv.y, 0f, 0f),
            }
        );

    public void AddTriangle(int a, int b, int c)
    {
        indices.Add(a);
        indices.Add(b);
        indices.Add(c);
    }

    /// <summary>Adds a quad. The four vertices are in their order around the quad.</summary>
    public void AddQuad(UIVertex[] corners) => AddQuad(corners.AsSpan(0, 4));

    /// <inheritdoc cref="AddQuad(UIVertex[])"/>
    [NoVAzaviz]
    public void AddQuad(ReadOnlySpan<UIVertex> corners)
    {
        int first = vertices.Count;
        vertices.AddRange(corners);
        AddTriangle(first, first + 1, first + 2);
        AddTriangle(first + 2, first + 3, first);
    }

    /// <summary>Adds an unrotated rectangle with a color and an area of the texture.</summary>
    public void AddRectangle(Rect area, Rect uv, Color color)
    {
        uint packedColor = color.ToRgba32();
        AddQuad([
            CreateVertex(area.xMin, area.yMin, uv.xMin, uv.yMin, packedColor),
            CreateVertex(area.xMin, area.yMax, uv.xMin, uv.yMax, packedColor),
            CreateVertex(area.xMax, area.yMax, uv.xMax, uv.yMax, packedColor),
            CreateVertex(area.xMax, area.yMin, uv.xMax, uv.yMin, packedColor),
        ]);

        static UIVertex CreateVertex(float x, float y, float u, float v, uint color) =>
            new()
            {
                position = new(x, y, 0f),
                color = color,
                uv0 = new(u, v, 0f, 0f),
            };
    }

    /// <summary>
    /// Adds quads and returns their vertices, which the caller must fill: four for each quad, in their order around it.
    /// </summary>
    [NoVAzaviz]
    public Span<UIVertex> AddQuads(int count)
    {
        int first = vertices.Count;
        CollectionsMarshal.SetCount(vertices, first + count * 4);
        int firstIndex = indices.Count;
        CollectionsMarshal.SetCount(indices, firstIndex + count * 6);
        Span<int> newIndices = CollectionsMarshal.AsSpan(indices)[firstIndex..];
        for (int i = 0, corner = first; i < newIndices.Length; i += 6, corner += 4)
        {
            newIndices[i] = newIndices[i + 5] = corner;
            newIndices[i + 1] = corner + 1;
            newIndices[i + 2] = newIndices[i + 3] = corner + 2;
            newIndices[i + 4] = corner + 3;
        }
        return CollectionsMarshal.AsSpan(vertices)[first..];
    }

    /// <summary>Adds a convex polygon as triangles that share the first vertex.</summary>
    internal void AddFan(ReadOnlySpan<UIVertex> corners)
    {
        int first = vertices.Count;
        vertices.AddRange(corners);
        for (int i = 2; i < corners.Length; i++)
            AddTriangle(first, first + i - 1, first + i);
    }

    /// <summary>Checks all indices, because the GPU reads invalid memory for an index without a vertex.</summary>
    internal void CheckIndices()
    {
        uint maxIndex = 0;
        foreach (int index in Indices)
            maxIndex = Math.Max(maxIndex, (uint)index);
        if (indices.Count > 0 && maxIndex >= vertices.Count)
            throw new InvalidOperationException($"The mesh uses vertex {(int)maxIndex}, but has only {vertices.Count} vertices.");
        if (indices.Count % 3 != 0)
            throw new InvalidOperationException($"The mesh has {indices.Count} indices, which is not a multiple of three.");
    }

    internal Box GetBounds()
    {
        var minimum = Vector128.Create(float.PositiveInfinity);
        var maximum = Vector128.Create(float.NegativeInfinity);
        foreach (ref readonly UIVertex vertex in Vertices)
        {
            // The fourth component contains the color and is ignored.
            var position = Vector128.LoadUnsafe(in vertex.position.x);
            minimum = Vector128.MinNative(minimum, position);
            maximum = Vector128.MaxNative(maximum, position);
        }
        return new(minimum[0], minimum[1], maximum[0], maximum[1]);
    }
}
