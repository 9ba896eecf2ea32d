using System.Runtime.CompilerServices;
using Engine.Rendering;
using Silk.NET.OpenGL;

namespace Engine;

/// <summary>
/// A mesh that the CPU writes directly to GPU memory, in a custom vertex layout. Use it for geometry that changes often, such as
/// UI, particles, trails, lines and skinned characters. Unchanged data is kept without cost. The code that writes the vertices
/// must also set <see cref="bounds"/>.
/// </summary>
public sealed class StreamMesh : MeshBase
{
    // The vertex buffer bindings of the vertex array.
    const uint OwnBinding = 0;
    const uint BaseBinding = 1;
    const uint PreviousBinding = 2;

    readonly VertexLayout layout;
    readonly Mesh? baseMesh;
    SubMeshRange[] subMeshRanges = new SubMeshRange[1];
    MeshBlock vertices;
    MeshBlock previousVertices;
    MeshBlock indices;
    DrawElementsType indexType;
    int indexCount;
    long writtenFrame;
    uint vertexArray;
    VertexLayout? connectedBaseLayout;
    bool isConnected;

    /// <param name="baseMesh">
    /// A mesh that provides the missing vertex channels, the triangles and the sub-meshes, or null. A skinned character only
    /// writes the channels that its bones change.
    /// </param>
    public StreamMesh(VertexLayout layout, Mesh? baseMesh = null)
    {
        this.layout = layout;
        this.baseMesh = baseMesh;
        CoarserFrom = baseMesh?.coarserFrom ?? 1f;
    }

    /// <summary>
    /// Gets the mesh with less detail. See <see cref="Mesh.coarser"/>. The distance factor is that of the base mesh.
    /// </summary>
    public StreamMesh? coarser
    {
        get => (StreamMesh?)Coarser;
        init => Coarser = value;
    }

    /// <summary>
    /// Gets a callback that is invoked before each draw. It can write the vertices then, so that invisible meshes cost nothing.
    /// </summary>
    public Action? beforeDraw { get; init; }

    public int vertexCount { get; private set; }

    /// <summary>
    /// Gets whether each write contains the same vertices at new positions. Motion vectors then include the movement of the
    /// vertices since the previous frame.
    /// </summary>
    public bool keepsVertices { get; init; }

    public override int subMeshCount
    {
        get => baseMesh?.subMeshCount ?? subMeshRanges.Length;
        set
        {
            ArgumentOutOfRangeException.ThrowIfNegativeOrZero(value);
            Limits.SubMeshes.Check(value);
            CheckHasOwnIndices();
            if (value == subMeshRanges.Length)
                return;
            Array.Resize(ref subMeshRanges, value);
            MarkShapeChanged();
        }
    }

    public override Bounds bounds
    {
        get;
        set
        {
            if (value.center.Equals(field.center) && value.extents.Equals(field.extents))
                return;
            field = value;
            MarkShapeChanged();
        }
    }

    /// <summary>
    /// Returns the level of detail to draw into the current shadow map tile. The levels of a skinned character deform
    /// differently, so a sharp shadow of a coarser level would cause dark spots, for example on a skirt. Large characters use
    /// more detail.
    /// </summary>
    internal override MeshBase GetShadowLod(float distance, float size, float coarseDistance) =>
        GetLod(MathF.Max(distance, Globals.ShadowTile.LodDistance / MathF.Max(size, 1f)), coarseDistance);

    internal override bool HasMotion => HasPreviousVertices || Coarser is { HasMotion: true };

    internal override long FramesSinceMotion =>
        Math.Min(Device.FrameNumber - writtenFrame, Coarser?.FramesSinceMotion ?? long.MaxValue);

    bool HasPreviousVertices => previousVertices.Buffer != 0 && writtenFrame == Device.FrameNumber;

    /// <summary>
    /// Returns memory for all vertices. The record type must match the layout. Write the vertices in order before the mesh is
    /// drawn and do not read them, because the memory may be on the GPU. Other threads can help to write them.
    /// </summary>
    public Span<T> WriteVertices<T>(int count)
        where T : unmanaged
    {
        if (Unsafe.SizeOf<T>() != layout.Stride)
            throw new ArgumentException(
                $"{typeof(T)} has {Unsafe.SizeOf<T>()} bytes, but a vertex in the layout has {layout.Stride}."
            );
        MainThread.Check();
        if (writtenFrame != Device.FrameNumber)
            // The old block is not reused until the GPU has finished this frame, so it can still be read.
            previousVertices = keepsVertices && count == vertexCount ? vertices : default;
        writtenFrame = Device.FrameNumber;
        MeshMemory.Release(vertices);
        vertices = MeshMemory.Allocate(count * layout.Stride);
        vertexCount = count;
        isConnected = false;
        return vertices.AsSpan<T>(count);
    }

    /// <summary>
    /// Returns memory for all indices, which are of type <see cref="ushort"/> or <see cref="uint"/>. They all belong to the first
    /// sub-mesh until <see cref="SetSubMesh"/> is called.
    /// </summary>
    public Span<T> WriteIndices<T>(int count, MeshTopology topology = MeshTopology.Triangles)
        where T : unmanaged
    {
        indexType =
            typeof(T) == typeof(ushort) ? DrawElementsType.UnsignedShort
            : typeof(T) == typeof(uint) ? DrawElementsType.UnsignedInt
            : throw new ArgumentException($"Indices cannot have the type {typeof(T)}.");
        MainThread.Check();
        CheckHasOwnIndices();
        MeshMemory.Release(indices);
        indices = MeshMemory.Allocate(count * Unsafe.SizeOf<T>());
        indexCount = count;
        isConnected = false;
        Array.Clear(subMeshRanges);
        SetSubMesh(0, 0, count, topology);
        return indices.AsSpan<T>(count);
    }

    /// <summary>Sets the index range of a sub-mesh.</summary>
    public void SetSubMesh(int subMesh, int first, int count, MeshTopology topology = MeshTopology.Triangles)
    {
        CheckHasOwnIndices();
        if (first < 0 || count < 0 || first > indexCount - count)
            throw new ArgumentOutOfRangeException(
                nameof(count),
                $"{this}: {count} indices from index {first} on exceed the {indexCount} indices of the mesh."
            );
        int size = indexType == DrawElementsType.UnsignedShort ? sizeof(ushort) : sizeof(uint);
        subMeshRanges[subMesh] = new(IndexRange.GetPrimitiveType(topology), first * size, count);
    }

    internal override bool Bind(int subMesh, out IndexRange range)
    {
        range = default;
        beforeDraw?.Invoke();
        if (vertexCount == 0)
            return false;
        if (baseMesh is not null)
            range = baseMesh.Exists() ? baseMesh.Buffers.GetRange(subMesh) : default;
        else if ((uint)subMesh < (uint)subMeshRanges.Length)
            range = new(
                subMeshRanges[subMesh].Primitive,
                indexType,
                indices.Offset + subMeshRanges[subMesh].Offset,
                subMeshRanges[subMesh].Count
            );
        if (range.Count == 0)
            return false;
        if (
            !isConnected
            || baseMesh?.Buffers.Layout != connectedBaseLayout
            || previousVertices.Buffer != 0 && !HasPreviousVertices
        )
            BindBuffers();
        Bindings.BindVertexArray(vertexArray);
        return true;
    }

    protected override void FreeNative()
    {
        MeshMemory.Release(vertices);
        MeshMemory.Release(indices);
        vertices = previousVertices = indices = default;
        vertexCount = 0;
        if (vertexArray != 0)
            Bindings.DeleteVertexArray(vertexArray);
        vertexArray = 0;
    }

    /// <summary>Binds the current vertex and index buffers to the vertex array.</summary>
    void BindBuffers()
    {
        GL gl = Device.Gl;
        if (vertexArray == 0 || baseMesh?.Buffers.Layout != connectedBaseLayout)
            ConfigureAttributes();
        gl.VertexArrayVertexBuffer(vertexArray, OwnBinding, vertices.Buffer, vertices.Offset, (uint)layout.Stride);
        if (!HasPreviousVertices)
            previousVertices = default;
        if (keepsVertices)
        {
            MeshBlock previousBlock = HasPreviousVertices ? previousVertices : vertices;
            gl.VertexArrayVertexBuffer(
                vertexArray,
                PreviousBinding,
                previousBlock.Buffer,
                previousBlock.Offset,
                (uint)layout.Stride
            );
        }
        if (baseMesh is null)
            gl.VertexArrayElementBuffer(vertexArray, indices.Buffer);
        isConnected = true;
    }

    void ConfigureAttributes()
    {
        GL gl = Device.Gl;
        if (vertexArray == 0)
            vertexArray = gl.CreateVertexArray();
        VertexLayout.DisconnectAll(vertexArray);
        if (baseMesh?.Buffers is { } buffers)
        {
            gl.VertexArrayVertexBuffer(vertexArray, BaseBinding, buffers.VertexBuffer, 0, (uint)buffers.Layout.Stride);
            gl.VertexArrayElementBuffer(vertexArray, buffers.IndexBuffer);
            connectedBaseLayout = buffers.Layout;
        }
        AttributeSetup(vertexArray);
        Bindings.BindVertexArray(vertexArray);
        ForceFinalMode(vertexArray, vertices.Buffer);
    }

    internal override int FormatHash => HashCode.Combine(layout.LayoutHash, baseMesh?.Buffers.Layout.LayoutHash, keepsVertices);

    internal override Action<uint> AttributeSetup
    {
        get
        {
            var (ownLayout, baseLayout, previousLayout) = (layout, baseMesh?.Buffers.Layout, keepsVertices ? layout : null);
            return vertexArray =>
            {
                baseLayout?.Connect(vertexArray, BaseBinding);
                ownLayout.Connect(vertexArray, OwnBinding);
                previousLayout?.ConnectPreviousPosition(vertexArray, PreviousBinding);
            };
        }
    }

    /// <summary>
    /// Forces the driver into its final mode for a vertex array, which must be bound. The software driver reads a vertex array
    /// differently after five changes, and would then compile the shaders again.
    /// </summary>
    internal static void ForceFinalMode(uint vertexArray, uint buffer)
    {
        if (!Device.Driver.IsSoftware)
            return;
        const int RequiredChanges = 5;
        for (int i = 0; i < RequiredChanges; i++)
        {
            Device.Gl.VertexArrayVertexBuffer(vertexArray, OwnBinding, buffer, i, 4);
            Device.Gl.DrawArrays(PrimitiveType.Triangles, 0, 0);
        }
    }

    void CheckHasOwnIndices()
    {
        if (baseMesh is not null)
            throw new InvalidOperationException($"{this}: The sub-meshes and indices are defined by {baseMesh}.");
    }

    readonly record struct SubMeshRange(PrimitiveType Primitive, int Offset, int Count);
}
