using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine.UI;

/// <summary>
/// A GPU mesh that contains several elements, which are drawn with one draw call. It is rewritten only when one of the elements
/// changes.
/// </summary>
sealed class Batch
{
    static readonly VertexLayout layout = new(
        (VertexChannel.Position, GraphicsFormat.R32G32B32_SFloat),
        (VertexChannel.Color, GraphicsFormat.R8G8B8A8_UNorm),
        (VertexChannel.UV0, GraphicsFormat.R32G32B32A32_SFloat),
        (VertexChannel.UV1, GraphicsFormat.R32G32B32A32_SFloat)
    );

    static readonly int textureProperty = Shader.PropertyToID("_MainTex");
    static readonly int stencilReference = Shader.PropertyToID("_Stencil");
    static readonly int stencilReadMask = Shader.PropertyToID("_StencilReadMask");
    static readonly int stencilWriteMask = Shader.PropertyToID("_StencilWriteMask");

    readonly StreamMesh mesh = new(layout) { name = "UI" };
    readonly List<DrawnPart> parts = [];
    BatchKey key;
    bool isOutdated;

    public Batch() => Renderer = new(mesh);

    public AttachedMesh Renderer { get; }

    /// <summary>Gets or sets the index among the batches of the canvas.</summary>
    public int Order { get; set; }

    public ref readonly BatchKey Key => ref key;

    public MeshBase Mesh => mesh;

    /// <summary>Marks the mesh as outdated because one of its parts has changed.</summary>
    public void MarkChanged() => isOutdated = true;

    /// <summary>Sets the parts of the batch and the state with which they are drawn.</summary>
    public void SetParts(List<DrawnPart> newParts, in BatchKey newKey)
    {
        if (key != newKey || Renderer.properties.isEmpty)
            SetKey(newKey);
        if (CollectionsMarshal.AsSpan(newParts).SequenceEqual(CollectionsMarshal.AsSpan(parts)))
            return;
        RemoveParts();
        parts.AddRange(newParts);
        isOutdated = true;
    }

    /// <summary>Gets whether the parts have grown so much that they should be divided into several batches.</summary>
    public bool IsTooLarge
    {
        get
        {
            if (!isOutdated || parts.Count < 2)
                return false;
            int count = 0;
            foreach (DrawnPart part in CollectionsMarshal.AsSpan(parts))
                count += part.Mesh.vertexCount;
            return count > 4 * BatchPlan.MaxVertices;
        }
    }

    /// <summary>Rewrites the mesh if one of the parts has changed.</summary>
    public void Update()
    {
        if (!isOutdated)
            return;
        isOutdated = false;
        int vertexCount = 0,
            indexCount = 0;
        foreach (DrawnPart part in CollectionsMarshal.AsSpan(parts))
        {
            vertexCount += part.Mesh.vertexCount;
            indexCount += part.Mesh.indexCount;
        }
        Span<UIVertex> vertices = mesh.WriteVertices<UIVertex>(vertexCount);
        int first = 0;
        foreach (DrawnPart part in CollectionsMarshal.AsSpan(parts))
        {
            WriteVertices(part.Mesh.Vertices, part.LocalToCanvas, part.Tint, vertices[first..]);
            first += part.Mesh.vertexCount;
            part.Batch = this;
        }
        // 16-bit indices are sufficient, except for a very long text.
        if (vertexCount <= ushort.MaxValue + 1)
            WriteIndices(mesh.WriteIndices<ushort>(indexCount));
        else
            WriteIndices(MemoryMarshal.Cast<uint, int>(mesh.WriteIndices<uint>(indexCount)));
    }

    public void SetBounds(in Bounds bounds) => mesh.bounds = bounds;

    /// <summary>Hides the batch and removes its parts. The batch can then be reused.</summary>
    public void Release()
    {
        Renderer.Hide();
        RemoveParts();
    }

    public void Destroy()
    {
        Release();
        Object.Destroy(mesh);
    }

    /// <summary>Removes all parts. A part that becomes visible again must know that it is in no batch.</summary>
    void RemoveParts()
    {
        foreach (DrawnPart part in parts)
            if (part.Batch == this)
                part.Batch = null;
        parts.Clear();
    }

    void SetKey(in BatchKey newKey)
    {
        key = newKey;
        MaterialPropertyBlock properties = Renderer.properties;
        properties.Clear();
        if (key.Texture.Exists() && key.IsWholeTexture)
            properties.SetClampedTexture(textureProperty, key.Texture);
        else if (key.Texture.Exists())
            properties.SetTexture(textureProperty, key.Texture);
        StencilUse stencil = key.Stencil;
        properties.SetInt(stencilReference, stencil.TestedBits | stencil.SetBit);
        properties.SetInt(stencilReadMask, stencil.TestedBits);
        properties.SetInt(stencilWriteMask, stencil.SetBit | stencil.ClearedBit);
    }

    static void WriteVertices(ReadOnlySpan<UIVertex> source, in Matrix4x4 matrix, Color tint, Span<UIVertex> destination)
    {
        Vector128<float> x = GetColumn(matrix, 0),
            y = GetColumn(matrix, 1),
            z = GetColumn(matrix, 2),
            origin = GetColumn(matrix, 3);
        bool isUntinted = tint.Equals(Color.white);
        ref UIVertex target = ref MemoryMarshal.GetReference(destination[..source.Length]);
        foreach (ref readonly UIVertex vertex in source)
        {
            uint color = isUntinted ? vertex.color : Multiply(vertex.color, tint);
            Vector128<float> position = origin + x * vertex.position.x + y * vertex.position.y + z * vertex.position.z;
            // The color directly follows the position in memory, so both are written together.
            position = position.AsUInt32().WithElement(3, color).AsSingle();
            Unsafe.WriteUnaligned(ref Unsafe.As<UIVertex, byte>(ref target), position);
            (target.uv0, target.uv1) = (vertex.uv0, vertex.uv1);
            target = ref Unsafe.Add(ref target, 1);
        }
    }

    static Vector128<float> GetColumn(in Matrix4x4 m, int column) =>
        Unsafe.BitCast<Vector4, Vector128<float>>(m.GetColumn(column));

    static uint Multiply(uint color, in Color tint) =>
        MultiplyChannel(color, tint.r)
        | MultiplyChannel(color >> 8, tint.g) << 8
        | MultiplyChannel(color >> 16, tint.b) << 16
        | MultiplyChannel(color >> 24, tint.a) << 24;

    static uint MultiplyChannel(uint value, float factor) => (uint)MathF.Min(MathF.Round((value & 0xFF) * factor), 255f);

    void WriteIndices(Span<ushort> destination)
    {
        int first = 0;
        foreach (DrawnPart part in CollectionsMarshal.AsSpan(parts))
        {
            ReadOnlySpan<int> source = part.Mesh.Indices;
            int i = 0;
            for (var offset = Vector128.Create(first); i + Vector128<ushort>.Count <= source.Length; i += Vector128<ushort>.Count)
                Vector128
                    .Narrow(
                        (Vector128.Create(source[i..]) + offset).AsUInt32(),
                        (Vector128.Create(source[(i + Vector128<int>.Count)..]) + offset).AsUInt32()
                    )
                    .CopyTo(destination[i..]);
            for (; i < source.Length; i++)
                destination[i] = (ushort)(source[i] + first);
            first += part.Mesh.vertexCount;
            destination = destination[i..];
        }
    }

    void WriteIndices(Span<int> destination)
    {
        int first = 0;
        foreach (DrawnPart part in CollectionsMarshal.AsSpan(parts))
        {
            foreach (int index in part.Mesh.Indices)
            {
                destination[0] = index + first;
                destination = destination[1..];
            }
            first += part.Mesh.vertexCount;
        }
    }
}
