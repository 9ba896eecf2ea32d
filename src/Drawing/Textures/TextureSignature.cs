namespace Engine.Rendering;

/// <summary>The properties of textures that influence how drivers compile shaders which read them or draw to them.</summary>
readonly record struct TextureSignature(
    TextureDimension Dimension,
    GraphicsFormat Format,
    bool HasMips = false,
    bool HasNonPow2Width = false,
    bool HasNonPow2Height = false,
    int Samples = 1
)
{
    /// <summary>Creates a small OpenGL texture with these properties.</summary>
    public uint CreateTexture() =>
        TextureStorage.Create(
            Dimension,
            Format,
            HasNonPow2Width ? 3 : 4,
            HasNonPow2Height ? 3 : 4,
            Dimension is TextureDimension.Cube or TextureDimension.CubeArray ? 6 : 1,
            HasMips ? 2 : 1,
            Samples
        );
}
