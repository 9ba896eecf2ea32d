using System.Runtime.CompilerServices;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>A mesh on the device: its vertices interleaved in one buffer, its indices in another.</summary>
sealed class MeshBuffers
{
    IndexRange[] ranges = [];

    public uint VertexArray { get; private set; }
    public uint VertexBuffer { get; private set; }
    public uint IndexBuffer { get; private set; }
    public VertexLayout Layout { get; private set; } = new();

    public IndexRange Range(int subMesh) => (uint)subMesh < (uint)ranges.Length ? ranges[subMesh] : default;

    public void Upload(VertexChannels channels, int vertexCount, List<SubMesh> subMeshes, IndexFormat format)
    {
        var gl = Device.Gl;
        if (VertexArray == 0)
        {
            VertexArray = gl.CreateVertexArray();
            VertexBuffer = gl.CreateBuffer();
            IndexBuffer = gl.CreateBuffer();
            gl.VertexArrayElementBuffer(VertexArray, IndexBuffer);
        }
        UploadVertices(channels, vertexCount);
        if (format == IndexFormat.UInt32 || vertexCount > ushort.MaxValue + 1)
            UploadIndices(subMeshes, DrawElementsType.UnsignedInt, static i => (uint)i);
        else
            UploadIndices(subMeshes, DrawElementsType.UnsignedShort, static i => (ushort)i);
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
        int stride = Layout.Stride / 4;
        var vertices = new float[stride * vertexCount];
        int offset = 0;
        for (int channel = 0; channel < VertexChannels.Count; channel++)
        {
            int components = channels.Components(channel);
            var values = channels.Values(channel);
            for (int i = 0; i < vertexCount && components > 0; i++)
                values.Slice(i * components, components).CopyTo(vertices.AsSpan(i * stride + offset));
            offset += components;
        }
        Device.Gl.NamedBufferData<float>(VertexBuffer, (nuint)vertices.Length * 4, vertices, GLEnum.StaticDraw);
        VertexLayout.DisconnectAll(VertexArray);
        Layout.Connect(VertexArray, 0);
        Device.Gl.VertexArrayVertexBuffer(VertexArray, 0, VertexBuffer, 0, (uint)Layout.Stride);
    }

    void UploadIndices<T>(List<SubMesh> subMeshes, DrawElementsType type, Func<int, T> convert)
        where T : unmanaged
    {
        int size = Unsafe.SizeOf<T>();
        var indices = new T[subMeshes.Sum(subMesh => subMesh.Count)];
        ranges = new IndexRange[subMeshes.Count];
        int at = 0;
        for (int i = 0; i < ranges.Length; i++)
        {
            var subMesh = subMeshes[i];
            ranges[i] = new(IndexRange.PrimitiveOf(subMesh.Topology), type, at * size, subMesh.Count);
            foreach (int index in subMesh.Indices)
                indices[at++] = convert(index);
        }
        Device.Gl.NamedBufferData<T>(IndexBuffer, (nuint)(indices.Length * size), indices, GLEnum.StaticDraw);
    }
}
