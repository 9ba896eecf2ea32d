namespace Engine.Rendering;

/// <summary>
/// Names what is drawn to, copied or bound as a texture: a texture (whole, or one mip, face or slice of it), the
/// camera's target, what is bound now, the global texture of a property id, or nothing. The default value is the empty
/// identifier, the one made from property id 0.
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

    /// <summary>As a slice: all faces and slices at once.</summary>
    public const int AllSlices = -1;

    internal readonly Texture? Texture;
    internal readonly int Property;
    internal readonly Kind Type;
    public readonly int Mip;

    /// <summary>A face of a cube, a slice of an array or of a 3D texture.</summary>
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

    /// <summary>The texture that the current camera draws to: its own target texture or the picture for the window.</summary>
    public static RenderTargetId CameraTarget => new(Kind.CameraTarget);

    /// <summary>Whatever is bound when the command runs.</summary>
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
