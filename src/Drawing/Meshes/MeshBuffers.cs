using System.Runtime.CompilerServices;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>A mesh on the device: its vertices interleaved in one buffer, its indices in another.</summary>
sealed class MeshBuffers
{
    uint vertexBuffer;
    uint indexBuffer;
    IndexRange[] ranges = [];

    public uint VertexArray { get; private set; }

    public IndexRange Range(int subMesh) => (uint)subMesh < (uint)ranges.Length ? ranges[subMesh] : default;

    public void Upload(VertexChannels channels, int vertexCount, List<SubMesh> subMeshes, IndexFormat format)
    {
        var gl = Device.Gl;
        if (VertexArray == 0)
        {
            VertexArray = gl.CreateVertexArray();
            vertexBuffer = gl.CreateBuffer();
            indexBuffer = gl.CreateBuffer();
            gl.VertexArrayElementBuffer(VertexArray, indexBuffer);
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
        Bindings.DeleteBuffer(vertexBuffer);
        Bindings.DeleteBuffer(indexBuffer);
        VertexArray = vertexBuffer = indexBuffer = 0;
        ranges = [];
    }

    void UploadVertices(VertexChannels channels, int vertexCount)
    {
        var gl = Device.Gl;
        int stride = 0;
        for (int channel = 0; channel < VertexChannels.Count; channel++)
            stride += channels.Components(channel);
        var vertices = new float[stride * vertexCount];
        int offset = 0;
        for (int channel = 0; channel < VertexChannels.Count; channel++)
        {
            int components = channels.Components(channel);
            if (components == 0)
            {
                gl.DisableVertexArrayAttrib(VertexArray, (uint)channel);
                continue;
            }
            var values = channels.Values(channel);
            for (int i = 0; i < vertexCount; i++)
                values.Slice(i * components, components).CopyTo(vertices.AsSpan(i * stride + offset));
            gl.EnableVertexArrayAttrib(VertexArray, (uint)channel);
            gl.VertexArrayAttribBinding(VertexArray, (uint)channel, 0);
            if (channel == VertexChannels.BoneIndices)
                gl.VertexArrayAttribIFormat(
                    VertexArray,
                    (uint)channel,
                    components,
                    VertexAttribIType.UnsignedInt,
                    (uint)offset * 4
                );
            else
                gl.VertexArrayAttribFormat(
                    VertexArray,
                    (uint)channel,
                    components,
                    VertexAttribType.Float,
                    false,
                    (uint)offset * 4
                );
            offset += components;
        }
        gl.NamedBufferData<float>(vertexBuffer, (nuint)vertices.Length * 4, vertices, GLEnum.StaticDraw);
        gl.VertexArrayVertexBuffer(VertexArray, 0, vertexBuffer, 0, (uint)stride * 4);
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
        Device.Gl.NamedBufferData<T>(indexBuffer, (nuint)(indices.Length * size), indices, GLEnum.StaticDraw);
    }
}
