namespace Engine.Rendering;

/// <summary>The properties of textures that influence how drivers compile shaders which read them or draw to them.</summary>
readonly record struct TextureForm(
    TextureDimension Dimension,
    GraphicsFormat Format,
    bool HasLevels = false,
    bool IsOddWide = false,
    bool IsOddHigh = false,
    int Samples = 1
)
{
    /// <summary>Creates a small OpenGL texture with these properties.</summary>
    public uint Make() =>
        TextureStorage.Create(
            Dimension,
            Format,
            IsOddWide ? 3 : 4,
            IsOddHigh ? 3 : 4,
            Dimension is TextureDimension.Cube or TextureDimension.CubeArray ? 6 : 1,
            HasLevels ? 2 : 1,
            Samples
        );
}
