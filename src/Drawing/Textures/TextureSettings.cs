namespace Engine;

[ScriptApi]
public enum FilterMode
{
    Point = 0,
    Bilinear = 1,
    Trilinear = 2,
}

[ScriptApi]
public enum TextureWrapMode
{
    Repeat = 0,
    Clamp = 1,
    Mirror = 2,
    MirrorOnce = 3,
}

[ScriptApi]
public enum TextureDimension
{
    None = 0,
    Any = 1,
    Tex2D = 2,
    Tex3D = 3,
    Cube = 4,
    Tex2DArray = 5,
    CubeArray = 6,
}

[ScriptApi]
public enum CubemapFace
{
    PositiveX = 0,
    NegativeX = 1,
    PositiveY = 2,
    NegativeY = 3,
    PositiveZ = 4,
    NegativeZ = 5,
}

/// <summary>Specifies how shaders with comparison read a depth texture.</summary>
public enum ShadowSamplingMode
{
    None = 0,
    CompareDepths = 1,
    RawDepth = 2,
}

/// <summary>Specifies the attachments that a tile-based GPU does not have to store. The value has no effect.</summary>
[Flags]
public enum RenderTextureMemoryless
{
    None = 0,
    Color = 1,
    Depth = 2,
    MSAA = 4,
}
