using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// The one road of every mesh to the device. Per-object data and the list of which object each instance is lie in
/// buffers that the program writes straight into; a draw then costs one call for any number of instances.
/// </summary>
static unsafe class MeshDraws
{
    static uint noVertices;

    /// <summary>
    /// Room for objects that draws of this frame refer to by their number, <paramref name="first"/> for the first. To be
    /// written once, front to back, and not read.
    /// </summary>
    public static Span<ObjectData> AddObjects(int count, out int first) => Streams.Objects.Add(count, out first);

    /// <summary>Where an object stood in the last frame, for <see cref="ObjectData.Previous"/>.</summary>
    public static uint AddPreviousMatrix(in Matrix4x4 matrix)
    {
        Streams.PreviousMatrices.Add(1, out int number)[0] = matrix;
        return (uint)number;
    }

    /// <summary>Room for a list of object numbers: one entry an instance of the draws that follow.</summary>
    public static Span<int> AddInstances(int count, out int first) => Streams.Instances.Add(count, out first);

    /// <summary>An object with a place and nothing else.</summary>
    public static int AddObject(in Matrix4x4 model)
    {
        if (model.Equals(Matrix4x4.identity))
            return 0;
        Streams.Objects.Add(1, out int number)[0] = Streams.Objects.Neutral with { ObjectToWorld = model };
        return number;
    }

    /// <summary>Instances of one and the same object.</summary>
    public static int AddSame(int number, int count)
    {
        if (number == 0 && count == 1)
            return 0;
        Streams.Instances.Add(count, out int first).Fill(number);
        return first;
    }

    /// <summary>True for a matrix that turns triangles inside out.</summary>
    public static bool Mirrors(in Matrix4x4 m) =>
        m.m00 * (m.m11 * m.m22 - m.m12 * m.m21)
            - m.m01 * (m.m10 * m.m22 - m.m12 * m.m20)
            + m.m02 * (m.m10 * m.m21 - m.m11 * m.m20)
        < 0f;

    /// <summary>
    /// Draws instances <paramref name="first"/> and on. Consecutive draws with the same material and pass cost no state
    /// change.
    /// </summary>
    /// <param name="mirrored">The objects' matrices turn triangles inside out: an odd number of negative scales.</param>
    /// <param name="canBeMissing">The picture is whole without it, until the driver is ready.</param>
    /// <returns>False when it has been left out for that.</returns>
    public static bool Draw(
        MeshBase mesh,
        int subMesh,
        Material material,
        int pass,
        int first,
        int count,
        MaterialPropertyBlock? properties = null,
        bool mirrored = false,
        bool canBeMissing = false
    )
    {
        if (count <= 0 || !mesh.Bind(subMesh, out IndexRange range))
            return true;
        var block = properties is { isEmpty: false } ? properties.Values : null;
        if (!DrawState.Apply(material, pass, block, mesh, canBeMissing))
            return false;
        DrawBatch.PrepareDraw();
        StateCache.Mirror(mirrored);
        FrameStatistics.Draws++;
        FrameStatistics.Primitives += (long)range.Count / 3 * count;
        for (int end = first + count; first < end; first += count)
        {
            count = DrawnObjects.Show(first, end - first);
            Device.Gl.DrawElementsInstancedBaseInstance(
                range.Primitive,
                (uint)range.Count,
                range.Type,
                (void*)range.Offset,
                (uint)count,
                (uint)first
            );
        }
        EarlyStart.NoteDraw();
        return true;
    }

    /// <summary>The same for vertices without a mesh, which the shader makes from their number.</summary>
    public static void DrawVertices(
        MeshTopology topology,
        int vertices,
        Material material,
        int pass,
        int first,
        int count,
        MaterialPropertyBlock? properties
    )
    {
        if (count <= 0 || vertices <= 0)
            return;
        if (noVertices == 0)
            noVertices = Device.Gl.CreateVertexArray();
        Bindings.VertexArray(noVertices);
        var block = properties is { isEmpty: false } ? properties.Values : null;
        if (!DrawState.Apply(material, pass, block, mesh: null, canBeMissing: false))
            return;
        DrawBatch.PrepareDraw();
        StateCache.Mirror(false);
        FrameStatistics.Draws++;
        FrameStatistics.Primitives += (long)vertices / 3 * count;
        PrimitiveType primitive = IndexRange.PrimitiveOf(topology);
        for (int end = first + count; first < end; first += count)
        {
            count = DrawnObjects.Show(first, end - first);
            Device.Gl.DrawArraysInstancedBaseInstance(primitive, 0, (uint)vertices, (uint)count, (uint)first);
        }
        EarlyStart.NoteDraw();
    }
}
