using System.Runtime.CompilerServices;
using Engine.Rendering;
using Silk.NET.OpenGL;

namespace Engine;

/// <summary>
/// A mesh that the program writes straight into the device's memory, in a layout of its choice: for what looks different
/// from frame to frame, such as UI, particles, trails, lines and skinned figures. What is not written again stays and costs
/// nothing. Its size is told by who writes it.
/// </summary>
public sealed class StreamMesh : MeshBase
{
    // The buffers that the vertex array reads from.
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
    /// Gives the channels that the layout lacks, the triangles and the parts, all of which stay: a skinned figure writes only
    /// what its bones move.
    /// </param>
    public StreamMesh(VertexLayout layout, Mesh? rest = null)
    {
        this.layout = layout;
        this.rest = rest;
        CoarserFrom = rest?.coarserFrom ?? 1f;
    }

    /// <summary>The same as <see cref="Mesh.coarser"/>. Its distance is that of the mesh that gives the rest.</summary>
    public StreamMesh? coarser
    {
        get => (StreamMesh?)Coarser;
        init => Coarser = value;
    }

    /// <summary>Called whenever the mesh is about to be drawn: whoever writes only what is seen can do it then.</summary>
    public Action? drawing { get; init; }

    public int vertexCount { get; private set; }

    /// <summary>
    /// Each vertex is the same one as before, only elsewhere. What is drawn for motion vectors then knows where it was in the
    /// last frame.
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
    /// The forms of a figure bend in different places: a skirt would have dark spots from the shadow of a coarser one, unless that is
    /// coarse itself. The shadow of a giant shows more of its form.
    /// </summary>
    internal override MeshBase ShadowFormAt(float distance, float size, float coarseDistance) =>
        FormAt(MathF.Max(distance, Globals.ShadowTile.DistanceOfForms / MathF.Max(size, 1f)), coarseDistance);

    internal override bool HasMotion => KnowsLast || Coarser is { HasMotion: true };

    internal override long FramesAtRest => Math.Min(Device.FrameNumber - writtenFrame, Coarser?.FramesAtRest ?? long.MaxValue);

    bool KnowsLast => lastVertices.Buffer != 0 && writtenFrame == Device.FrameNumber;

    /// <summary>
    /// Room for all vertices anew, as records that lie as the layout says. It is to be written front to back before the mesh
    /// is drawn, and never read: the memory may belong to the device. Other threads may help to fill it.
    /// </summary>
    public Span<T> WriteVertices<T>(int count)
        where T : unmanaged
    {
        if (Unsafe.SizeOf<T>() != layout.Stride)
            throw new ArgumentException($"{typeof(T)} has {Unsafe.SizeOf<T>()} bytes, the layout {layout.Stride}");
        MainThread.Check();
        if (writtenFrame != Device.FrameNumber)
            // The block rests until the device is done with this frame, in which it can still be read.
            lastVertices = keepsVertices && count == vertexCount ? vertices : default;
        writtenFrame = Device.FrameNumber;
        MeshMemory.GiveBack(vertices);
        vertices = MeshMemory.Take(count * layout.Stride);
        vertexCount = count;
        isConnected = false;
        return vertices.Room<T>(count);
    }

    /// <summary>
    /// Room for all indices anew, <see cref="ushort"/> or <see cref="uint"/>, to be filled like the vertices. They make the
    /// first part; the others are empty until <see cref="SetSubMesh"/>.
    /// </summary>
    public Span<T> WriteIndices<T>(int count, MeshTopology topology = MeshTopology.Triangles)
        where T : unmanaged
    {
        indexType =
            typeof(T) == typeof(ushort) ? DrawElementsType.UnsignedShort
            : typeof(T) == typeof(uint) ? DrawElementsType.UnsignedInt
            : throw new ArgumentException($"indices cannot be of the type {typeof(T)}");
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

    /// <summary>Gives a part its indices: so many from the first on.</summary>
    public void SetSubMesh(int subMesh, int first, int count, MeshTopology topology = MeshTopology.Triangles)
    {
        CheckIndices();
        if (first < 0 || count < 0 || first > indexCount - count)
            throw new ArgumentOutOfRangeException(nameof(count), $"{this}: {count} indices from {first} on, of {indexCount}");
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

    /// <summary>Tells the device where the vertices lie now.</summary>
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
    /// When a vertex array has changed five times, the driver reads it in another way, for which it compiles the shaders once more. Here
    /// that happens before anything is drawn. The vertex array has to be bound.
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
            throw new InvalidOperationException($"{this}: the parts are those of {rest}");
    }

    readonly record struct Part(PrimitiveType Primitive, int Offset, int Count);
}
