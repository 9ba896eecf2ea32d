namespace Engine.Rendering;

/// <summary>
/// Identifies a target for drawing, copying or binding: a texture or one mip level, face or slice of it, the camera's target, the
/// current target, the global texture of a property ID, or nothing. The default value is the identifier of property ID 0.
/// </summary>
public readonly struct RenderTargetId : IEquatable<RenderTargetId>
{
    internal enum Kind : byte
    {
        Property,
        Texture,
        CameraTarget,
        Current,
        None,
    }

    /// <summary>The slice index that selects all faces or slices.</summary>
    public const int AllSlices = -1;

    internal readonly Texture? Texture;
    internal readonly int Property;
    internal readonly Kind Type;
    public readonly int Mip;

    /// <summary>The face of a cubemap, or the slice of an array or of a 3D texture.</summary>
    public readonly int Slice;

    public RenderTargetId(Texture? texture, int mip = 0, int slice = 0)
    {
        Type = texture is null ? Kind.None : Kind.Texture;
        Texture = texture;
        Mip = mip;
        Slice = slice;
    }

    public RenderTargetId(int propertyId) => Property = propertyId;

    RenderTargetId(Kind type) => Type = type;

    internal RenderTargetId(Kind type, Texture? texture, int property, int mip, int slice)
    {
        Type = type;
        Texture = texture;
        Property = property;
        Mip = mip;
        Slice = slice;
    }

    /// <summary>
    /// Gets the identifier of the texture that the current camera renders to: its target texture, or the texture for the window.
    /// </summary>
    public static RenderTargetId CameraTarget => new(Kind.CameraTarget);

    /// <summary>Gets the identifier of the target that is bound when the command is executed.</summary>
    public static RenderTargetId Current => new(Kind.Current);
    public static RenderTargetId None => new(Kind.None);

    public static implicit operator RenderTargetId(Texture? texture) => new(texture);

    public bool Equals(RenderTargetId other) =>
        Type == other.Type
        && ReferenceEquals(Texture, other.Texture)
        && Property == other.Property
        && Mip == other.Mip
        && Slice == other.Slice;

    public override bool Equals(object? other) => other is RenderTargetId id && Equals(id);

    public override int GetHashCode() => HashCode.Combine(Type, Texture, Property, Mip, Slice);

    public static bool operator ==(RenderTargetId a, RenderTargetId b) => a.Equals(b);

    public static bool operator !=(RenderTargetId a, RenderTargetId b) => !a.Equals(b);
}
