namespace Engine.Rendering;

/// <summary>The global shader properties and keywords. They keep their values across passes, cameras and frames.</summary>
static class Globals
{
    static SharedBlock.Member?[] blockMembers = new SharedBlock.Member?[256];
    static GlobalUse[] uses = new GlobalUse[256];

    public static PropertySheet Values { get; } = new(isIndexed: true);
    public static KeywordSet Keywords { get; } = new();

    /// <summary>
    /// Gets a number that increases whenever a global value changes that a shader declares as a material property.
    /// </summary>
    public static int PropertyVersion { get; private set; }

    /// <summary>Gets a number that increases whenever a global value changes that a program reads as a plain uniform.</summary>
    public static int UniformVersion { get; private set; }

    public static void Set(int id, ValueKind kind, ReadOnlySpan<uint> value)
    {
        if (!Values.Set(id, kind, value))
            return;
        DrawState.Invalidate();
        if (id >= uses.Length)
            return;
        if ((uses[id] & GlobalUse.Property) != 0)
            PropertyVersion++;
        if ((uses[id] & GlobalUse.Uniform) != 0)
            UniformVersion++;
        for (var member = blockMembers[id]; member is not null; member = member.Next)
            member.Write(kind, value);
    }

    public static void Set<T>(int id, ValueKind kind, in T value)
        where T : unmanaged =>
        Set(id, kind, System.Runtime.InteropServices.MemoryMarshal.Cast<T, uint>(new ReadOnlySpan<T>(in value)));

    public static void SetResource(int id, ValueKind kind, object? resource, int mip = 0)
    {
        if (Values.Set(id, kind, resource, mip))
            DrawState.Invalidate();
    }

    /// <summary>
    /// Gets or sets the shadow map tile that is being drawn. For views other than those of lights, it has no planes.
    /// </summary>
    public static ShadowSplitData ShadowTile { get; set; }

    /// <summary>Sets the view and projection matrices for subsequent draws.</summary>
    public static void SetViewProjection(in Matrix4x4 view, in Matrix4x4 projection)
    {
        ShadowTile = default;
        Set(BuiltinProperties.ViewMatrix, ValueKind.Matrix, view);
        Set(BuiltinProperties.ProjectionMatrix, ValueKind.Matrix, projection);
        Set(BuiltinProperties.ViewProjectionMatrix, ValueKind.Matrix, projection * view);
        Set(BuiltinProperties.ViewPosition, ValueKind.Vector, new Vector4(GetViewPosition(view), 0f));
    }

    /// <summary>
    /// Returns the position of a view. The inverse matrix is inaccurate far from the world's origin, so the exact camera position
    /// is returned if the view is that of the camera.
    /// </summary>
    static Vector3 GetViewPosition(in Matrix4x4 view)
    {
        Vector3 cameraPosition = Values.Get<Vector3>(BuiltinProperties.CameraPosition);
        return view.MultiplyPoint3x4(cameraPosition) == Vector3.zero ? cameraPosition : view.inverse.GetColumn(3);
    }

    public static void SetKeyword(int keyword, bool isEnabled)
    {
        Keywords[keyword] = isEnabled;
        DrawState.Invalidate();
    }

    /// <summary>
    /// Registers a use of a global property. Changes of the property then increase <see cref="PropertyVersion"/> or
    /// <see cref="UniformVersion"/>.
    /// </summary>
    public static void AddUse(int id, GlobalUse use)
    {
        EnsureCapacity(id);
        uses[id] |= use;
    }

    public static void AddMember(int id, SharedBlock block, int offset, UniformLayout layout)
    {
        EnsureCapacity(id);
        blockMembers[id] = new(block, offset, layout, blockMembers[id]);
        if (Values.TryGet(id, out var kind, out var value))
            blockMembers[id]!.Write(kind, value);
    }

    static void EnsureCapacity(int id)
    {
        if (id < uses.Length)
            return;
        Array.Resize(ref uses, Math.Max(id + 1, uses.Length * 2));
        Array.Resize(ref blockMembers, uses.Length);
    }
}

[Flags]
enum GlobalUse : byte
{
    Property = 1,
    Uniform = 2,
}
