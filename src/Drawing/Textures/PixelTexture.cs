using Engine.Rendering;

namespace Engine;

/// <summary>
/// The base class for textures whose texels are set by the CPU. Changes stay in main memory until <see cref="Apply"/> uploads
/// them. A texture that was never uploaded is uploaded when it is first drawn.
/// </summary>
[ScriptApi]
public abstract class PixelTexture : Texture, IOwnForm
{
    byte[]? texels;

    // The task that decodes an image file in the background.
    Task<byte[]>? filling;
    bool generateMips;

    // Whether the copy in main memory is deleted after the upload. It is read back from the GPU if it is needed again.
    bool dropsCopy;

    private protected PixelTexture(TextureDimension dimension, int width, int height, int slices, GraphicsFormat format, int mips)
    {
        this.dimension = dimension;
        Reset(width, height, slices, format, mips);
    }

    /// <summary>Gets the depth of a 3D texture or the number of cubemap faces.</summary>
    private protected int Slices { get; private set; }

    /// <summary>
    /// Gets whether scripts can read the texels. It is false after <see cref="Apply"/> was called with makeNoLongerReadable.
    /// </summary>
    public bool isReadable { get; private set; } = true;

    /// <summary>
    /// Gets whether the image file was damaged or incomplete. The value is valid after the texture has been uploaded.
    /// </summary>
    [NoVAzaviz]
    public bool isDamaged { get; internal set; }

    /// <summary>Uploads the texels to the GPU.</summary>
    /// <param name="updateMipmaps">
    /// Whether to generate the smaller mip levels from the largest one. Otherwise they are uploaded as they were set.
    /// </param>
    /// <param name="makeNoLongerReadable">Whether to delete the copy in main memory permanently.</param>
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
    /// Replaces a region of the largest mip level of a 2D texture with data in the texture's own format. Only this region is
    /// uploaded.
    /// </summary>
    private protected void SetPart(RectInt part, ReadOnlySpan<byte> data)
    {
        MainThread.Check();
        int bytes = FormatInfo.Of(graphicsFormat).BlockBytes;
        int row = part.width * bytes;
        if (part.x < 0 || part.y < 0 || part.xMax > width || part.yMax > height || data.Length != row * part.height)
            throw new ArgumentException($"{this}: {data.Length} bytes do not match the size of the region {part}.", nameof(part));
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
    /// Sets the texels that were loaded from a file: either all mip levels, or only the largest one, from which the others are
    /// generated. The copy in main memory is deleted after the upload.
    /// </summary>
    internal void SetStored(ReadOnlySpan<byte> data)
    {
        generateMips = data.Length < AllTexels.Length;
        if (generateMips ? data.Length != Texels(0).Length * Slices : data.Length != AllTexels.Length)
            throw new InvalidDataException(
                $"{this}: The file contains {data.Length} bytes of texels, which does not match its size and format."
            );
        data.CopyTo(texels);
        dropsCopy = true;
    }

    /// <summary>
    /// Fills the largest mip level of a 2D texture with four bytes per texel on another thread, which also generates the smaller
    /// levels.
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

    /// <summary>Gets all slices of all mip levels, starting with the largest level.</summary>
    internal Span<byte> AllTexels => texels ??= filling?.Result ?? Fetch();

    /// <summary>Returns the texels of one slice of a mip level.</summary>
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
            throw new ArgumentException($"The format {format} is not supported for textures.", nameof(format));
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
            throw new ArgumentException(
                $"{this}: Expected {target.Length / codec.Bytes} colors, one for each texel, but got {colors.Length}."
            );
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
            throw new ArgumentException($"{this}: Expected {target.Length} bytes for the mip level, but got {data.Length}.");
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
                    $"The texture is too large for the GPU: its size is {width} x {height}, but the maximum is {DeviceLimits.MaxTextureSize} x {DeviceLimits.MaxTextureSize}.",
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
            throw new InvalidOperationException($"{this} is not readable, because its copy in main memory was deleted.");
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
