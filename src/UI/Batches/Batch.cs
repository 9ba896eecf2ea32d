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

    static readonly int texture = Shader.PropertyToID("_MainTex");
    static readonly int stencilTested = Shader.PropertyToID("_Stencil");
    static readonly int stencilRead = Shader.PropertyToID("_StencilReadMask");
    static readonly int stencilWritten = Shader.PropertyToID("_StencilWriteMask");

    readonly StreamMesh mesh = new(layout) { name = "UI" };
    readonly List<DrawnPart> parts = [];
    BatchKey key;
    bool isOld;

    public Batch() => Placed = new(mesh);

    public PlacedMesh Placed { get; }

    /// <summary>Gets or sets the index among the batches of the canvas.</summary>
    public int Order { get; set; }

    public ref readonly BatchKey Key => ref key;

    public MeshBase Mesh => mesh;

    /// <summary>Marks the mesh as outdated because one of its parts has changed.</summary>
    public void NoteChange() => isOld = true;

    /// <summary>Sets the parts of the batch and the state with which they are drawn.</summary>
    public void Take(List<DrawnPart> wanted, in BatchKey wantedKey)
    {
        if (key != wantedKey || Placed.properties.isEmpty)
            SetKey(wantedKey);
        if (CollectionsMarshal.AsSpan(wanted).SequenceEqual(CollectionsMarshal.AsSpan(parts)))
            return;
        LetGo();
        parts.AddRange(wanted);
        isOld = true;
    }

    /// <summary>Gets whether the parts have grown so much that they should be divided into several batches.</summary>
    public bool IsOverfull
    {
        get
        {
            if (!isOld || parts.Count < 2)
                return false;
            int count = 0;
            foreach (DrawnPart part in CollectionsMarshal.AsSpan(parts))
                count += part.Mesh.vertexCount;
            return count > 4 * BatchPlan.MostVertices;
        }
    }

    /// <summary>Rewrites the mesh if one of the parts has changed.</summary>
    public void Update()
    {
        if (!isOld)
            return;
        isOld = false;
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
            WriteVertices(part.Mesh.Vertices, part.Place, part.Shade, vertices[first..]);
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
        Placed.Hide();
        LetGo();
    }

    public void Destroy()
    {
        Release();
        Object.Destroy(mesh);
    }

    /// <summary>Removes all parts. A part that becomes visible again must know that it is in no batch.</summary>
    void LetGo()
    {
        foreach (DrawnPart part in parts)
            if (part.Batch == this)
                part.Batch = null;
        parts.Clear();
    }

    void SetKey(in BatchKey wanted)
    {
        key = wanted;
        MaterialPropertyBlock values = Placed.properties;
        values.Clear();
        if (key.Texture.Exists() && key.IsWhole)
            values.SetWholeTexture(texture, key.Texture);
        else if (key.Texture.Exists())
            values.SetTexture(texture, key.Texture);
        StencilUse use = key.Stencil;
        values.SetInt(stencilTested, use.Tested | use.Set);
        values.SetInt(stencilRead, use.Tested);
        values.SetInt(stencilWritten, use.Set | use.Cleared);
    }

    static void WriteVertices(ReadOnlySpan<UIVertex> from, in Matrix4x4 place, Color shade, Span<UIVertex> to)
    {
        Vector128<float> x = Column(place, 0),
            y = Column(place, 1),
            z = Column(place, 2),
            origin = Column(place, 3);
        bool isPlain = shade.Equals(Color.white);
        ref UIVertex target = ref MemoryMarshal.GetReference(to[..from.Length]);
        foreach (ref readonly UIVertex vertex in from)
        {
            uint color = isPlain ? vertex.color : Shaded(vertex.color, shade);
            Vector128<float> at = origin + x * vertex.position.x + y * vertex.position.y + z * vertex.position.z;
            // The color directly follows the position in memory, so both are written together.
            at = at.AsUInt32().WithElement(3, color).AsSingle();
            Unsafe.WriteUnaligned(ref Unsafe.As<UIVertex, byte>(ref target), at);
            (target.uv0, target.uv1) = (vertex.uv0, vertex.uv1);
            target = ref Unsafe.Add(ref target, 1);
        }
    }

    static Vector128<float> Column(in Matrix4x4 m, int column) => Unsafe.BitCast<Vector4, Vector128<float>>(m.GetColumn(column));

    static uint Shaded(uint color, in Color shade) =>
        Channel(color, shade.r)
        | Channel(color >> 8, shade.g) << 8
        | Channel(color >> 16, shade.b) << 16
        | Channel(color >> 24, shade.a) << 24;

    static uint Channel(uint value, float part) => (uint)MathF.Min(MathF.Round((value & 0xFF) * part), 255f);

    void WriteIndices(Span<ushort> to)
    {
        int first = 0;
        foreach (DrawnPart part in CollectionsMarshal.AsSpan(parts))
        {
            ReadOnlySpan<int> from = part.Mesh.Indices;
            int i = 0;
            for (var shift = Vector128.Create(first); i + Vector128<ushort>.Count <= from.Length; i += Vector128<ushort>.Count)
                Vector128
                    .Narrow(
                        (Vector128.Create(from[i..]) + shift).AsUInt32(),
                        (Vector128.Create(from[(i + Vector128<int>.Count)..]) + shift).AsUInt32()
                    )
                    .CopyTo(to[i..]);
            for (; i < from.Length; i++)
                to[i] = (ushort)(from[i] + first);
            first += part.Mesh.vertexCount;
            to = to[i..];
        }
    }

    void WriteIndices(Span<int> to)
    {
        int first = 0;
        foreach (DrawnPart part in CollectionsMarshal.AsSpan(parts))
        {
            foreach (int index in part.Mesh.Indices)
            {
                to[0] = index + first;
                to = to[1..];
            }
            first += part.Mesh.vertexCount;
        }
    }
}
