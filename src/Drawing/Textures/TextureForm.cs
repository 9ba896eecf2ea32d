namespace Engine.Rendering;

/// <summary>What drivers compile programs for anew, of the textures that these read and draw to.</summary>
readonly record struct TextureForm(
    TextureDimension Dimension,
    GraphicsFormat Format,
    bool HasLevels = false,
    bool IsOddWide = false,
    bool IsOddHigh = false,
    int Samples = 1
)
{
    /// <summary>A small texture of this form.</summary>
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
