/*
 * Packs the separate channel arrays and sub-mesh indices of a mesh into one interleaved vertex
 * buffer and one index buffer, both attached to one vertex array. Upload creates the OpenGL
 * objects if there are none, then replaces the vertices and the indices. GetRange afterwards tells
 * draw code which part of the index buffer belongs to a sub-mesh. Free deletes the objects and
 * empties the ranges, and a later Upload creates new ones.
 */
using System.Buffers;
using System.Runtime.InteropServices;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>The GPU buffers of a mesh: one with interleaved vertices and one with indices.</summary>
sealed class MeshBuffers
{
    IndexRange[] ranges = [];

    public uint VertexArray { get; private set; }
    public uint VertexBuffer { get; private set; }
    public uint IndexBuffer { get; private set; }
    /// <summary>
    /// Each upload assigns a new instance, even for unchanged channels. StreamMesh.Bind compares
    /// the reference to notice that it must configure its attributes again.
    /// </summary>
    public VertexLayout Layout { get; private set; } = new();

    /// <summary>
    /// The unsigned comparison also rejects negative numbers. The default range has Count 0, which
    /// StreamMesh.Bind takes as nothing to draw.
    /// </summary>
    public IndexRange GetRange(int subMesh) => (uint)subMesh < (uint)ranges.Length ? ranges[subMesh] : default;

    public void Upload(VertexChannels channels, int vertexCount, List<SubMesh> subMeshes, IndexFormat format)
    {
        GL gl = Device.Gl;
        if (VertexArray == 0)
        {
            VertexArray = gl.CreateVertexArray();
            VertexBuffer = gl.CreateBuffer();
            IndexBuffer = gl.CreateBuffer();
            gl.VertexArrayElementBuffer(VertexArray, IndexBuffer);
        }
        UploadVertices(channels, vertexCount);
        // 16-bit indices end at 65535, enough for 65536 vertices. Larger meshes get 32-bit indices
        // whatever the format says.
        UploadIndices(subMeshes, format == IndexFormat.UInt32 || vertexCount > ushort.MaxValue + 1);
    }

    public void Free()
    {
        if (VertexArray == 0)
            return;
        Bindings.DeleteVertexArray(VertexArray);
        Bindings.DeleteBuffer(VertexBuffer);
        Bindings.DeleteBuffer(IndexBuffer);
        VertexArray = VertexBuffer = IndexBuffer = 0;
        ranges = [];
    }

    void UploadVertices(VertexChannels channels, int vertexCount)
    {
        Layout = new(channels);
        int stride = Layout.Stride / sizeof(float);
        int length = stride * vertexCount;
        float[] vertices = ArrayPool<float>.Shared.Rent(length);
        int offset = 0;
        for (int channel = 0; channel < VertexChannels.Count; channel++)
        {
            int components = channels.GetComponentCount(channel);
            if (components == 0)
                continue;
            // With 3 position, 3 normal and 2 UV components, the stride is 8 and the channels
            // start at 0, 3 and 6.
            Interleave(channels.GetValues(channel), components, vertices.AsSpan(offset, length - offset), stride);
            offset += components;
        }
        // The rented array can be longer than requested, so the size comes from length. OpenGL
        // copies the data during the call, so the array can then be returned.
        Device.Gl.NamedBufferData<float>(VertexBuffer, (nuint)length * sizeof(float), vertices, GLEnum.StaticDraw);
        ArrayPool<float>.Shared.Return(vertices);
        // Channels that only an earlier upload had would otherwise stay enabled.
        VertexLayout.DisconnectAll(VertexArray);
        Layout.Connect(VertexArray, 0);
        Device.Gl.VertexArrayVertexBuffer(VertexArray, 0, VertexBuffer, 0, (uint)Layout.Stride);
    }

    static void Interleave(ReadOnlySpan<float> values, int components, Span<float> vertices, int stride)
    {
        for (int sourceIndex = 0, targetIndex = 0; sourceIndex < values.Length; sourceIndex += components, targetIndex += stride)
        for (int i = 0; i < components; i++)
            vertices[targetIndex + i] = values[sourceIndex + i];
    }

    void UploadIndices(List<SubMesh> subMeshes, bool usesUInt32)
    {
        int size = usesUInt32 ? sizeof(int) : sizeof(ushort);
        ranges = new IndexRange[subMeshes.Count];
        int length = 0;
        for (int i = 0; i < ranges.Length; i++)
        {
            DrawElementsType type = usesUInt32 ? DrawElementsType.UnsignedInt : DrawElementsType.UnsignedShort;
            ranges[i] = new(IndexRange.GetPrimitiveType(subMeshes[i].Topology), type, length, subMeshes[i].Count);
            // Offsets count bytes: 16-bit sub-meshes of 6 and 3 indices start at 0 and 12, and
            // length ends at 18.
            length += subMeshes[i].Count * size;
        }
        byte[] indices = ArrayPool<byte>.Shared.Rent(length);
        for (int i = 0; i < ranges.Length; i++)
        {
            var source = subMeshes[i].Indices;
            var target = indices.AsSpan(ranges[i].Offset);
            if (usesUInt32)
                MemoryMarshal.AsBytes(source).CopyTo(target);
            else
                ConvertToUInt16(source, MemoryMarshal.Cast<byte, ushort>(target));
        }
        Device.Gl.NamedBufferData<byte>(IndexBuffer, (nuint)length, indices, GLEnum.StaticDraw);
        ArrayPool<byte>.Shared.Return(indices);
    }

    static void ConvertToUInt16(ReadOnlySpan<int> source, Span<ushort> target)
    {
        for (int i = 0; i < source.Length; i++)
            target[i] = (ushort)source[i];
    }
}
