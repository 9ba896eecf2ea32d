namespace Engine.Rendering;

/// <summary>
/// The properties and keywords that all shaders share. They last until they are set again, across passes, cameras and
/// frames.
/// </summary>
static class Globals
{
    static SharedBlock.Member?[] members = new SharedBlock.Member?[256];
    static GlobalUse[] uses = new GlobalUse[256];

    public static PropertySheet Values { get; } = new(large: true);
    public static KeywordSet Keywords { get; } = new();

    /// <summary>Changes with every value that some shader declares as a property of its materials.</summary>
    public static int PropertyVersion { get; private set; }

    /// <summary>Changes with every number that some program fetches one by one.</summary>
    public static int UniformVersion { get; private set; }

    public static void Set(int id, ValueKind kind, ReadOnlySpan<uint> value)
    {
        if (!Values.Set(id, kind, value))
            return;
        DrawState.Disturb();
        if (id >= uses.Length)
            return;
        if ((uses[id] & GlobalUse.Property) != 0)
            PropertyVersion++;
        if ((uses[id] & GlobalUse.Uniform) != 0)
            UniformVersion++;
        for (var member = members[id]; member is not null; member = member.Next)
            member.Write(kind, value);
    }

    public static void Set<T>(int id, ValueKind kind, in T value)
        where T : unmanaged =>
        Set(id, kind, System.Runtime.InteropServices.MemoryMarshal.Cast<T, uint>(new ReadOnlySpan<T>(in value)));

    public static void SetResource(int id, ValueKind kind, object? resource, int mip = 0)
    {
        if (Values.Set(id, kind, resource, mip))
            DrawState.Disturb();
    }

    /// <summary>What is to be drawn where the view is that of a light; without planes anywhere else.</summary>
    public static ShadowSplitData ShadowTile { get; set; }

    /// <summary>What vertices go through.</summary>
    public static void SetViewProjection(in Matrix4x4 view, in Matrix4x4 projection)
    {
        ShadowTile = default;
        Set(BuiltinProperties.ViewMatrix, ValueKind.Matrix, view);
        Set(BuiltinProperties.ProjectionMatrix, ValueKind.Matrix, projection);
        Set(BuiltinProperties.ViewProjectionMatrix, ValueKind.Matrix, projection * view);
        Set(BuiltinProperties.Eye, ValueKind.Vector, new Vector4(EyeOf(view), 0f));
    }

    /// <summary>
    /// Where a view looks from. Its matrix tells that exactly only near the middle of the world: where it is the camera's, the camera's own
    /// place counts.
    /// </summary>
    static Vector3 EyeOf(in Matrix4x4 view)
    {
        Vector3 camera = Values.Get<Vector3>(BuiltinProperties.CameraPosition);
        return view.MultiplyPoint3x4(camera) == Vector3.zero ? camera : view.inverse.GetColumn(3);
    }

    public static void SetKeyword(int keyword, bool on)
    {
        Keywords[keyword] = on;
        DrawState.Disturb();
    }

    /// <summary>From now on, changes of the global count in the version of that use.</summary>
    public static void Watch(int id, GlobalUse use)
    {
        Reach(id);
        uses[id] |= use;
    }

    public static void AddMember(int id, SharedBlock block, int offset, UniformShape shape)
    {
        Reach(id);
        members[id] = new(block, offset, shape, members[id]);
        if (Values.TryGet(id, out var kind, out var value))
            members[id]!.Write(kind, value);
    }

    static void Reach(int id)
    {
        if (id < uses.Length)
            return;
        Array.Resize(ref uses, Math.Max(id + 1, uses.Length * 2));
        Array.Resize(ref members, uses.Length);
    }
}

[Flags]
enum GlobalUse : byte
{
    Property = 1,
    Uniform = 2,
}
