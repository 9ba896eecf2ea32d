using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// Submits all mesh draws to OpenGL. The data of objects and instances is written to mapped buffers, so that a draw takes a
/// single call for any number of instances.
/// </summary>
static unsafe class MeshDraws
{
    static uint emptyVertexArray;

    /// <summary>
    /// Adds objects, which draws of this frame refer to by index. <paramref name="first"/> is the index of the first one. The
    /// caller must write the span once, in order, and not read it.
    /// </summary>
    public static Span<ObjectData> AddObjects(int count, out int first) => Streams.Objects.Add(count, out first);

    /// <summary>
    /// Adds the matrix that an object had in the previous frame, for <see cref="ObjectData.PreviousMatrixIndex"/>.
    /// </summary>
    public static uint AddPreviousMatrix(in Matrix4x4 matrix)
    {
        Streams.PreviousMatrices.Add(1, out int index)[0] = matrix;
        return (uint)index;
    }

    /// <summary>Adds instances. The caller must write the object index of each.</summary>
    public static Span<int> AddInstances(int count, out int first) => Streams.Instances.Add(count, out first);

    /// <summary>Adds an object with a transform and default values. Returns its index.</summary>
    public static int AddObject(in Matrix4x4 model)
    {
        if (model.Equals(Matrix4x4.identity))
            return 0;
        Streams.Objects.Add(1, out int index)[0] = Streams.Objects.Neutral with { ObjectToWorld = model };
        return index;
    }

    /// <summary>Adds instances that all refer to the same object. Returns the index of the first instance.</summary>
    public static int AddInstancesOf(int objectIndex, int count)
    {
        if (objectIndex == 0 && count == 1)
            return 0;
        Streams.Instances.Add(count, out int first).Fill(objectIndex);
        return first;
    }

    /// <summary>Returns whether a matrix mirrors objects, which reverses the winding order of their triangles.</summary>
    public static bool IsMirrored(in Matrix4x4 m) =>
        m.m00 * (m.m11 * m.m22 - m.m12 * m.m21)
            - m.m01 * (m.m10 * m.m22 - m.m12 * m.m20)
            + m.m02 * (m.m10 * m.m21 - m.m11 * m.m20)
        < 0f;

    /// <summary>
    /// Draws instances from <paramref name="first"/> on. Consecutive draws with the same material and pass do not change any
    /// state.
    /// </summary>
    /// <param name="isMirrored">
    /// Whether the objects' matrices reverse the winding order of triangles. See <see cref="IsMirrored"/>.
    /// </param>
    /// <param name="canSkip">Whether the draw may be skipped while the driver is not ready for it.</param>
    /// <returns>False if the draw was skipped.</returns>
    public static bool Draw(
        MeshBase mesh,
        int subMesh,
        Material material,
        int pass,
        int first,
        int count,
        MaterialPropertyBlock? properties = null,
        bool isMirrored = false,
        bool canSkip = false
    )
    {
        if (count <= 0 || !mesh.Bind(subMesh, out IndexRange range))
            return true;
        var block = properties is { isEmpty: false } ? properties.Values : null;
        if (!DrawState.Apply(material, pass, block, mesh, canSkip))
            return false;
        DrawBatch.PrepareDraw();
        StateCache.SetMirrored(isMirrored);
        FrameStatistics.PendingDraws++;
        FrameStatistics.PendingPrimitives += (long)range.Count / 3 * count;
        for (int end = first + count; first < end; first += count)
        {
            count = DrawnObjects.Bind(first, end - first);
            Device.Gl.DrawElementsInstancedBaseInstance(
                range.Primitive,
                (uint)range.Count,
                range.Type,
                (void*)range.Offset,
                (uint)count,
                (uint)first
            );
        }
        SubmissionScheduler.OnDraw();
        return true;
    }

    /// <summary>Draws vertices without a mesh. The shader generates them from the vertex index.</summary>
    public static void DrawVertices(
        MeshTopology topology,
        int vertexCount,
        Material material,
        int pass,
        int first,
        int count,
        MaterialPropertyBlock? properties
    )
    {
        if (count <= 0 || vertexCount <= 0)
            return;
        if (emptyVertexArray == 0)
            emptyVertexArray = Device.Gl.CreateVertexArray();
        Bindings.BindVertexArray(emptyVertexArray);
        var block = properties is { isEmpty: false } ? properties.Values : null;
        if (!DrawState.Apply(material, pass, block, mesh: null, canSkip: false))
            return;
        DrawBatch.PrepareDraw();
        StateCache.SetMirrored(false);
        FrameStatistics.PendingDraws++;
        FrameStatistics.PendingPrimitives += (long)vertexCount / 3 * count;
        PrimitiveType primitive = IndexRange.GetPrimitiveType(topology);
        for (int end = first + count; first < end; first += count)
        {
            count = DrawnObjects.Bind(first, end - first);
            Device.Gl.DrawArraysInstancedBaseInstance(primitive, 0, (uint)vertexCount, (uint)count, (uint)first);
        }
        SubmissionScheduler.OnDraw();
    }
}
