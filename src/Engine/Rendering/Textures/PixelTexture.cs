/*
 * Keeps every level and slice of a texture in one byte array and copies that array to the device.
 * Reset sizes the array, SetPixels and SetRaw write through the span that Texels cuts from it, and
 * Upload, reached from Apply or from the first Use, sends it level by level. Levels lie largest
 * first, each with its slices one after another; Reset, Texels and Upload all walk this layout and
 * must change together.
 */
using Engine.Rendering;

namespace Engine;

/// <summary>
/// A texture whose texels the program writes. They stay in the program's memory until <see cref="Apply"/> brings them to
/// the device; a texture that is drawn with before is brought there as it is.
/// </summary>
public abstract class PixelTexture : Texture
{
    byte[]? texels;

    private protected PixelTexture(TextureDimension dimension, int width, int height, int slices, GraphicsFormat format, int mips)
    {
        // Has to precede Reset, whose size sum asks SlicesAt, which depends on the dimension.
        this.dimension = dimension;
        Reset(width, height, slices, format, mips);
    }

    /// <summary>Depth of a 3D texture, faces of a cube.</summary>
    private protected int Slices { get; private set; }

    /// <summary>False once the copy that the program can read was dropped.</summary>
    public bool isReadable => texels is not null;

    /// <summary>Brings the texels to the device.</summary>
    /// <param name="updateMipmaps">Makes the smaller levels from the largest; otherwise they go as they were set.</param>
    /// <param name="makeNoLongerReadable">Drops the program's copy.</param>
    public void Apply(bool updateMipmaps = true, bool makeNoLongerReadable = false)
    {
        MainThread.Check();
        // Compressed formats get no generated levels; theirs are sent as they were set.
        Upload(updateMipmaps && !FormatInfo.Of(graphicsFormat).Compressed);
        // Dropped only after the upload, which reads the array. Later calls of Texels or Apply
        // throw.
        if (makeNoLongerReadable)
            texels = null;
    }

    internal override uint Use()
    {
        // A handle of 0 means that nothing is on the device yet. Later changes to the texels reach
        // it only through Apply.
        if (Handle == 0)
            Upload(generateMips: false);
        return Handle;
    }

    /// <summary>One slice of one level.</summary>
    internal Span<byte> Texels(int mip, int slice = 0)
    {
        if (texels is null)
            throw new InvalidOperationException($"{this}: the texels are on the device only");
        ArgumentOutOfRangeException.ThrowIfGreaterThanOrEqual((uint)mip, (uint)mipmapCount, nameof(mip));
        ArgumentOutOfRangeException.ThrowIfGreaterThanOrEqual((uint)slice, (uint)SlicesAt(mip), nameof(slice));
        // Skips the larger levels with all their slices. In a cube whose faces take 64 bytes at
        // level 0 and 16 at level 1, level 1 of face 2 starts at 64 * 6 + 16 * 2 = 416.
        int offset = 0;
        for (int i = 0; i < mip; i++)
            offset += SliceBytes(i) * SlicesAt(i);
        return texels.AsSpan(offset + SliceBytes(mip) * slice, SliceBytes(mip));
    }

    /// <summary>
    /// The checks come before any change, so a rejected size or format leaves the texture as it
    /// was.
    /// </summary>
    private protected void Reset(int width, int height, int slices, GraphicsFormat format, int mips)
    {
        ArgumentOutOfRangeException.ThrowIfNegativeOrZero(width);
        ArgumentOutOfRangeException.ThrowIfNegativeOrZero(height);
        ArgumentOutOfRangeException.ThrowIfNegativeOrZero(slices);
        if (!FormatInfo.Of(format).Known || FormatInfo.Of(format).HasDepth)
            throw new ArgumentException($"{format} is no format for pictures", nameof(format));
        FreeNative();
        (this.width, this.height, Slices) = (width, height, slices);
        graphicsFormat = format;
        mipmapCount = mips;
        int bytes = 0;
        for (int i = 0; i < mips; i++)
            bytes += SliceBytes(i) * SlicesAt(i);
        // The new array is all zeros, so a level that nobody sets is uploaded as zero bytes.
        texels = new byte[bytes];
    }

    private protected void SetPixels(ReadOnlySpan<Color> colors, int mip, int slice)
    {
        var target = Texels(mip, slice);
        var codec = PixelCodec.Of(graphicsFormat);
        // The colours must fill the slice exactly; a partial write is refused before any texel
        // changes.
        if (colors.Length * codec.Bytes != target.Length)
            throw new ArgumentException($"{this}: {colors.Length} colours for {target.Length / codec.Bytes} texels");
        for (int i = 0; i < colors.Length; i++)
            codec.Write(target[(i * codec.Bytes)..], colors[i]);
    }

    private protected void SetRaw(ReadOnlySpan<byte> data, int mip, int slice)
    {
        var target = Texels(mip, slice);
        if (data.Length != target.Length)
            throw new ArgumentException($"{this}: {data.Length} bytes for a level of {target.Length}");
        data.CopyTo(target);
    }

    /// <summary>
    /// Halves per level, rounding down but never below 1: a width of 5 gives 5, 2, 1.
    /// </summary>
    private protected int WidthAt(int mip) => Math.Max(width >> mip, 1);

    private protected int HeightAt(int mip) => Math.Max(height >> mip, 1);

    /// <summary>
    /// Only a 3D texture loses slices with each level: a depth of 8 is 2 at level 2, while a cube
    /// keeps its 6 faces.
    /// </summary>
    int SlicesAt(int mip) => dimension == TextureDimension.Tex3D ? Math.Max(Slices >> mip, 1) : Slices;

    int SliceBytes(int mip) => FormatInfo.Of(graphicsFormat).SizeOf(WidthAt(mip), HeightAt(mip));

    void Upload(bool generateMips)
    {
        if (texels is null)
            throw new InvalidOperationException($"{this}: the texels are on the device only");
        if (Handle == 0)
            Handle = TextureStorage.Create(dimension, graphicsFormat, width, height, Slices, mipmapCount);
        int offset = 0;
        // When the device makes the smaller levels, only level 0 is sent, and whatever was set in
        // the others is ignored.
        for (int mip = 0; mip < (generateMips ? 1 : mipmapCount); mip++)
        {
            int bytes = SliceBytes(mip) * SlicesAt(mip);
            TextureStorage.Write(
                Handle,
                dimension,
                graphicsFormat,
                mip,
                default,
                (WidthAt(mip), HeightAt(mip), SlicesAt(mip)),
                texels.AsSpan(offset, bytes)
            );
            offset += bytes;
        }
        if (generateMips && mipmapCount > 1)
            Device.Gl.GenerateTextureMipmap(Handle);
        updateCount++;
    }
}
