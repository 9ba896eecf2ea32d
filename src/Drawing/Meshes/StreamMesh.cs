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
    const uint OwnVertices = 0;
    const uint OtherVertices = 1;
    const uint LastVertices = 2;

    readonly VertexLayout layout;
    readonly Mesh? rest;
    Part[] parts = new Part[1];
    MeshBlock vertices;
    MeshBlock lastVertices;
    MeshBlock indices;
    DrawElementsType indexType;
    int indexCount;
    long writtenFrame;
    uint vertexArray;
    VertexLayout? connectedRest;
    bool isConnected;

    /// <param name="rest">
    /// A mesh that provides the missing vertex channels, the triangles and the sub-meshes, or null. A skinned character only
    /// writes the channels that its bones change.
    /// </param>
    public StreamMesh(VertexLayout layout, Mesh? rest = null)
    {
        this.layout = layout;
        this.rest = rest;
        CoarserFrom = rest?.coarserFrom ?? 1f;
    }

    /// <summary>
    /// Gets the mesh with less detail. See <see cref="Mesh.coarser"/>. The distance factor is that of the underlying mesh.
    /// </summary>
    public StreamMesh? coarser
    {
        get => (StreamMesh?)Coarser;
        init => Coarser = value;
    }

    /// <summary>
    /// Gets a callback that is invoked before each draw. It can write the vertices then, so that invisible meshes cost nothing.
    /// </summary>
    public Action? drawing { get; init; }

    public int vertexCount { get; private set; }

    /// <summary>
    /// Gets whether each write contains the same vertices at new positions. Motion vectors then include the movement of the
    /// vertices since the previous frame.
    /// </summary>
    public bool keepsVertices { get; init; }

    public override int subMeshCount
    {
        get => rest?.subMeshCount ?? parts.Length;
        set
        {
            ArgumentOutOfRangeException.ThrowIfNegativeOrZero(value);
            Limits.SubMeshes.Check(value);
            CheckIndices();
            if (value == parts.Length)
                return;
            Array.Resize(ref parts, value);
            ShapeChanged();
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
            ShapeChanged();
        }
    }

    /// <summary>
    /// Returns the level of detail to draw into the current shadow map tile. The levels of a skinned character deform
    /// differently, so a sharp shadow of a coarser level would cause dark spots, for example on a skirt. Large characters use
    /// more detail.
    /// </summary>
    internal override MeshBase ShadowFormAt(float distance, float size, float coarseDistance) =>
        FormAt(MathF.Max(distance, Globals.ShadowTile.DistanceOfForms / MathF.Max(size, 1f)), coarseDistance);

    internal override bool HasMotion => KnowsLast || Coarser is { HasMotion: true };

    internal override long FramesAtRest => Math.Min(Device.FrameNumber - writtenFrame, Coarser?.FramesAtRest ?? long.MaxValue);

    bool KnowsLast => lastVertices.Buffer != 0 && writtenFrame == Device.FrameNumber;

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
            lastVertices = keepsVertices && count == vertexCount ? vertices : default;
        writtenFrame = Device.FrameNumber;
        MeshMemory.GiveBack(vertices);
        vertices = MeshMemory.Take(count * layout.Stride);
        vertexCount = count;
        isConnected = false;
        return vertices.Room<T>(count);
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
        CheckIndices();
        MeshMemory.GiveBack(indices);
        indices = MeshMemory.Take(count * Unsafe.SizeOf<T>());
        indexCount = count;
        isConnected = false;
        Array.Clear(parts);
        SetSubMesh(0, 0, count, topology);
        return indices.Room<T>(count);
    }

    /// <summary>Sets the index range of a sub-mesh.</summary>
    public void SetSubMesh(int subMesh, int first, int count, MeshTopology topology = MeshTopology.Triangles)
    {
        CheckIndices();
        if (first < 0 || count < 0 || first > indexCount - count)
            throw new ArgumentOutOfRangeException(
                nameof(count),
                $"{this}: {count} indices from index {first} on exceed the {indexCount} indices of the mesh."
            );
        int size = indexType == DrawElementsType.UnsignedShort ? sizeof(ushort) : sizeof(uint);
        parts[subMesh] = new(IndexRange.PrimitiveOf(topology), first * size, count);
    }

    internal override bool Bind(int subMesh, out IndexRange range)
    {
        range = default;
        drawing?.Invoke();
        if (vertexCount == 0)
            return false;
        if (rest is not null)
            range = rest.Exists() ? rest.Buffers.Range(subMesh) : default;
        else if ((uint)subMesh < (uint)parts.Length)
            range = new(parts[subMesh].Primitive, indexType, indices.Offset + parts[subMesh].Offset, parts[subMesh].Count);
        if (range.Count == 0)
            return false;
        if (!isConnected || rest?.Buffers.Layout != connectedRest || lastVertices.Buffer != 0 && !KnowsLast)
            Connect();
        Bindings.VertexArray(vertexArray);
        return true;
    }

    protected override void FreeNative()
    {
        MeshMemory.GiveBack(vertices);
        MeshMemory.GiveBack(indices);
        vertices = lastVertices = indices = default;
        vertexCount = 0;
        if (vertexArray != 0)
            Bindings.DeleteVertexArray(vertexArray);
        vertexArray = 0;
    }

    /// <summary>Binds the current vertex and index buffers to the vertex array.</summary>
    void Connect()
    {
        GL gl = Device.Gl;
        if (vertexArray == 0 || rest?.Buffers.Layout != connectedRest)
            ConnectChannels();
        gl.VertexArrayVertexBuffer(vertexArray, OwnVertices, vertices.Buffer, vertices.Offset, (uint)layout.Stride);
        if (!KnowsLast)
            lastVertices = default;
        if (keepsVertices)
        {
            MeshBlock last = KnowsLast ? lastVertices : vertices;
            gl.VertexArrayVertexBuffer(vertexArray, LastVertices, last.Buffer, last.Offset, (uint)layout.Stride);
        }
        if (rest is null)
            gl.VertexArrayElementBuffer(vertexArray, indices.Buffer);
        isConnected = true;
    }

    void ConnectChannels()
    {
        GL gl = Device.Gl;
        if (vertexArray == 0)
            vertexArray = gl.CreateVertexArray();
        VertexLayout.DisconnectAll(vertexArray);
        if (rest?.Buffers is { } buffers)
        {
            gl.VertexArrayVertexBuffer(vertexArray, OtherVertices, buffers.VertexBuffer, 0, (uint)buffers.Layout.Stride);
            gl.VertexArrayElementBuffer(vertexArray, buffers.IndexBuffer);
            connectedRest = buffers.Layout;
        }
        Channels(vertexArray);
        Bindings.VertexArray(vertexArray);
        Settle(vertexArray, vertices.Buffer);
    }

    internal override int Form => HashCode.Combine(layout.Form, rest?.Buffers.Layout.Form, keepsVertices);

    internal override Action<uint> Channels
    {
        get
        {
            var (own, other, last) = (layout, rest?.Buffers.Layout, keepsVertices ? layout : null);
            return vertexArray =>
            {
                other?.Connect(vertexArray, OtherVertices);
                own.Connect(vertexArray, OwnVertices);
                last?.ConnectLastPosition(vertexArray, LastVertices);
            };
        }
    }

    /// <summary>
    /// Forces the driver into its final mode for a vertex array, which must be bound. The software driver reads a vertex array
    /// differently after five changes, and would then compile the shaders again.
    /// </summary>
    internal static void Settle(uint vertexArray, uint buffer)
    {
        if (!Device.Driver.IsSoftware)
            return;
        const int Changes = 5;
        for (int i = 0; i < Changes; i++)
        {
            Device.Gl.VertexArrayVertexBuffer(vertexArray, OwnVertices, buffer, i, 4);
            Device.Gl.DrawArrays(PrimitiveType.Triangles, 0, 0);
        }
    }

    void CheckIndices()
    {
        if (rest is not null)
            throw new InvalidOperationException($"{this}: The sub-meshes and indices are defined by {rest}.");
    }

    readonly record struct Part(PrimitiveType Primitive, int Offset, int Count);
}
