using Engine.Rendering;

namespace Engine;

/// <summary>
/// A texture whose texels the program writes. They stay in the program's memory until <see cref="Apply"/> brings them to
/// the device; a texture that is drawn with before is brought there as it is.
/// </summary>
[ScriptApi]
public abstract class PixelTexture : Texture, IOwnForm
{
    byte[]? texels;

    // Other threads make the texels of files ready, until somebody needs them.
    Task<byte[]>? filling;
    bool generateMips;

    // The copy lies on the device alone, and is fetched back should somebody ask.
    bool dropsCopy;

    private protected PixelTexture(TextureDimension dimension, int width, int height, int slices, GraphicsFormat format, int mips)
    {
        this.dimension = dimension;
        Reset(width, height, slices, format, mips);
    }

    /// <summary>Depth of a 3D texture, faces of a cube.</summary>
    private protected int Slices { get; private set; }

    /// <summary>False once the texture was told that nobody will read it.</summary>
    public bool isReadable { get; private set; } = true;

    /// <summary>The file had only a part of the picture, or none. That is known once the texture is on the device.</summary>
    [NoVAzaviz]
    public bool isDamaged { get; internal set; }

    /// <summary>Brings the texels to the device.</summary>
    /// <param name="updateMipmaps">Makes the smaller levels from the largest; otherwise they go as they were set.</param>
    /// <param name="makeNoLongerReadable">Drops the program's copy for good.</param>
    public void Apply(bool updateMipmaps = true, bool makeNoLongerReadable = false)
    {
        MainThread.Check();
        generateMips = updateMipmaps;
        Upload();
        if (!makeNoLongerReadable)
            return;
        isReadable = false;
        texels = null;
    }

    /// <summary>
    /// Replaces a part of the largest level of a flat picture by bytes in the texture's own format. On the device, too, nothing
    /// else is written.
    /// </summary>
    private protected void SetPart(RectInt part, ReadOnlySpan<byte> data)
    {
        MainThread.Check();
        int bytes = FormatInfo.Of(graphicsFormat).BlockBytes;
        int row = part.width * bytes;
        if (part.x < 0 || part.y < 0 || part.xMax > width || part.yMax > height || data.Length != row * part.height)
            throw new ArgumentException($"{this}: {data.Length} bytes do not fill {part}", nameof(part));
        if (isReadable)
        {
            var target = Texels(0);
            for (int y = 0; y < part.height; y++)
                data.Slice(y * row, row).CopyTo(target[(((part.y + y) * width + part.x) * bytes)..]);
        }
        if (Handle == 0)
            return;
        var size = (part.width, part.height, 1);
        TextureStorage.Write(Handle, dimension, graphicsFormat, 0, (part.x, part.y, 0), size, data);
        updateCount++;
    }

    internal override uint Use()
    {
        if (Handle == 0)
            Upload();
        ShaderWrites.Settle(ShaderWrite);
        return Handle;
    }

    /// <summary>
    /// Takes over what a file held: all levels, or the largest one, of which the others are made. The program's copy goes
    /// with the first use.
    /// </summary>
    internal void SetStored(ReadOnlySpan<byte> data)
    {
        generateMips = data.Length < AllTexels.Length;
        if (generateMips ? data.Length != Texels(0).Length * Slices : data.Length != AllTexels.Length)
            throw new InvalidDataException($"{this}: {data.Length} bytes of texels");
        data.CopyTo(texels);
        dropsCopy = true;
    }

    /// <summary>
    /// Has another thread fill in the largest level of a flat picture of four bytes a texel, and make the others of it, while this one
    /// goes on.
    /// </summary>
    internal void SetStored(Action<byte[]> fill)
    {
        byte[] target = texels!;
        var (w, h, hasLevels, isEncoded) = (width, height, mipmapCount > 1, graphicsFormat is GraphicsFormat.R8G8B8A8_SRGB);
        texels = null;
        generateMips = false;
        dropsCopy = true;
        filling = Task.Run(() =>
        {
            fill(target);
            if (hasLevels)
                SmallerLevels.Make(target, w, h, isEncoded);
            return target;
        });
    }

    /// <summary>All slices of all levels, the largest level first.</summary>
    internal Span<byte> AllTexels => texels ??= filling?.Result ?? Fetch();

    /// <summary>One slice of one level.</summary>
    internal Span<byte> Texels(int mip, int slice = 0)
    {
        ArgumentOutOfRangeException.ThrowIfGreaterThanOrEqual((uint)mip, (uint)mipmapCount, nameof(mip));
        ArgumentOutOfRangeException.ThrowIfGreaterThanOrEqual((uint)slice, (uint)SlicesAt(mip), nameof(slice));
        int offset = 0;
        for (int i = 0; i < mip; i++)
            offset += LevelBytes(i);
        return AllTexels.Slice(offset + SliceBytes(mip) * slice, SliceBytes(mip));
    }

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
        texels = new byte[AllBytes];
        isReadable = true;
        dropsCopy = false;
        filling = null;
    }

    private protected void SetPixels(ReadOnlySpan<Color> colors, int mip, int slice)
    {
        var target = Texels(mip, slice);
        var codec = PixelCodec.Of(graphicsFormat);
        if (colors.Length * codec.Bytes != target.Length)
            throw new ArgumentException($"{this}: {colors.Length} colours for {target.Length / codec.Bytes} texels");
        for (int i = 0; i < colors.Length; i++)
            codec.Write(target[(i * codec.Bytes)..], colors[i]);
    }

    private protected void GetPixels(Span<Color> colors, int mip, int slice)
    {
        var source = Texels(mip, slice);
        var codec = PixelCodec.Of(graphicsFormat);
        for (int i = 0; i < colors.Length; i++)
            colors[i] = codec.Read(source[(i * codec.Bytes)..]);
    }

    private protected void SetRaw(ReadOnlySpan<byte> data, int mip, int slice)
    {
        var target = Texels(mip, slice);
        if (data.Length != target.Length)
            throw new ArgumentException($"{this}: {data.Length} bytes for a level of {target.Length}");
        data.CopyTo(target);
    }

    private protected int WidthAt(int mip) => Math.Max(width >> mip, 1);

    private protected int HeightAt(int mip) => Math.Max(height >> mip, 1);

    int SlicesAt(int mip) => dimension == TextureDimension.Tex3D ? Math.Max(Slices >> mip, 1) : Slices;

    int SliceBytes(int mip) => FormatInfo.Of(graphicsFormat).SizeOf(WidthAt(mip), HeightAt(mip));

    byte[] IOwnForm.Write() => TextureFile.Write(this);

    Object IOwnForm.Copy() => TextureFile.Load(name, TextureFile.Write(this), GetType())!;

    int LevelBytes(int mip) => SliceBytes(mip) * SlicesAt(mip);

    int AllBytes => Enumerable.Range(0, mipmapCount).Sum(LevelBytes);

    void Upload()
    {
        var all = AllTexels;
        if (Handle == 0)
        {
            if (Math.Max(width, height) > DeviceLimits.MaxTextureSize)
                Debug.LogError(
                    $"{width} x {height} texels are too many: this device shows {DeviceLimits.MaxTextureSize} a side",
                    this
                );
            Handle = TextureStorage.Create(dimension, graphicsFormat, width, height, Slices, mipmapCount);
        }
        bool generate = generateMips && mipmapCount > 1 && !FormatInfo.Of(graphicsFormat).Compressed;
        for (int mip = 0; mip < (generate ? 1 : mipmapCount); mip++)
        {
            var size = (WidthAt(mip), HeightAt(mip), SlicesAt(mip));
            TextureStorage.Write(Handle, dimension, graphicsFormat, mip, default, size, all[..LevelBytes(mip)]);
            all = all[LevelBytes(mip)..];
        }
        if (generate)
            TextureLevels.Generate(Handle);
        updateCount++;
        filling = null;
        if (dropsCopy)
            texels = null;
    }

    byte[] Fetch()
    {
        if (!isReadable || Handle == 0)
            throw new InvalidOperationException($"{this} is not readable any more");
        dropsCopy = false;
        var fetched = new byte[AllBytes];
        var rest = fetched.AsSpan();
        for (int mip = 0; mip < mipmapCount; mip++)
        {
            var size = (WidthAt(mip), HeightAt(mip), SlicesAt(mip));
            TextureStorage.Read(Handle, graphicsFormat, mip, default, size, rest[..LevelBytes(mip)]);
            rest = rest[LevelBytes(mip)..];
        }
        return fetched;
    }
}
