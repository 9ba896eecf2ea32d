using Engine.Rendering;

namespace Engine;

/// <summary>
/// The base class for textures whose texels are set by the CPU. Changes stay in main memory until <see cref="Apply"/> uploads
/// them. A texture that was never uploaded is uploaded when it is first drawn.
/// </summary>
[ScriptApi]
public abstract class PixelTexture : Texture, ICustomFileFormat
{
    byte[]? texels;

    // The task that decodes an image file in the background.
    Task<byte[]>? decodeTask;
    bool generatesMips;

    // Whether the copy in main memory is deleted after the upload. It is read back from the GPU if it is needed again.
    bool discardsCopy;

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
    /// Whether to generate the smaller mip levels from the largest one. Otherwise, and for compressed formats, they are
    /// uploaded as they were set.
    /// </param>
    /// <param name="makeNoLongerReadable">Whether to delete the copy in main memory permanently.</param>
    public void Apply(bool updateMipmaps = true, bool makeNoLongerReadable = false)
    {
        MainThread.Check();
        generatesMips = updateMipmaps;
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
    private protected void SetRegion(RectInt region, ReadOnlySpan<byte> data)
    {
        MainThread.Check();
        int texelSize = FormatInfo.Get(graphicsFormat).BlockBytes;
        int rowSize = region.width * texelSize;
        if (region.x < 0 || region.y < 0 || region.xMax > width || region.yMax > height || data.Length != rowSize * region.height)
            throw new ArgumentException(
                $"{this}: {data.Length} bytes do not match the size of the region {region}.",
                nameof(region)
            );
        if (isReadable)
        {
            var target = GetTexels(0);
            for (int y = 0; y < region.height; y++)
                data.Slice(y * rowSize, rowSize).CopyTo(target[(((region.y + y) * width + region.x) * texelSize)..]);
        }
        if (Handle == 0)
            return;
        var size = (region.width, region.height, 1);
        TextureStorage.Write(Handle, dimension, graphicsFormat, 0, (region.x, region.y, 0), size, data);
        updateCount++;
    }

    internal override uint Use()
    {
        if (Handle == 0)
            Upload();
        ShaderWrites.AddBarrierAfter(LastShaderWrite);
        return Handle;
    }

    /// <summary>
    /// Sets the texels that were loaded from a file: either all mip levels, or only the largest one, from which the others are
    /// generated. The copy in main memory is deleted after the upload.
    /// </summary>
    internal void SetLoadedData(ReadOnlySpan<byte> data)
    {
        generatesMips = data.Length < AllTexels.Length;
        if (generatesMips ? data.Length != GetTexels(0).Length * Slices : data.Length != AllTexels.Length)
            throw new InvalidDataException(
                $"{this}: The file contains {data.Length} bytes of texels, which does not match its size and format."
            );
        data.CopyTo(texels);
        discardsCopy = true;
    }

    /// <summary>
    /// Fills the largest mip level of a 2D texture with four bytes per texel on another thread, which also generates the smaller
    /// levels.
    /// </summary>
    internal void SetLoadedData(Action<byte[]> fill)
    {
        byte[] target = texels!;
        var (w, h, hasMips, isEncoded) = (width, height, mipmapCount > 1, graphicsFormat is GraphicsFormat.R8G8B8A8_SRGB);
        texels = null;
        generatesMips = false;
        discardsCopy = true;
        decodeTask = Task.Run(() =>
        {
            fill(target);
            if (hasMips)
                CpuMipGenerator.Generate(target, w, h, isEncoded);
            return target;
        });
    }

    /// <summary>Gets all slices of all mip levels, starting with the largest level.</summary>
    internal Span<byte> AllTexels => texels ??= decodeTask?.Result ?? ReadBack();

    /// <summary>Returns the texels of one slice of a mip level.</summary>
    internal Span<byte> GetTexels(int mip, int slice = 0)
    {
        ArgumentOutOfRangeException.ThrowIfGreaterThanOrEqual((uint)mip, (uint)mipmapCount, nameof(mip));
        ArgumentOutOfRangeException.ThrowIfGreaterThanOrEqual((uint)slice, (uint)SlicesAt(mip), nameof(slice));
        int offset = 0;
        for (int i = 0; i < mip; i++)
            offset += GetLevelSize(i);
        return AllTexels.Slice(offset + GetSliceSize(mip) * slice, GetSliceSize(mip));
    }

    private protected void Reset(int width, int height, int slices, GraphicsFormat format, int mips)
    {
        ArgumentOutOfRangeException.ThrowIfNegativeOrZero(width);
        ArgumentOutOfRangeException.ThrowIfNegativeOrZero(height);
        ArgumentOutOfRangeException.ThrowIfNegativeOrZero(slices);
        if (!FormatInfo.Get(format).IsKnown || FormatInfo.Get(format).HasDepth)
            throw new ArgumentException($"The format {format} is not supported for textures.", nameof(format));
        FreeNative();
        (this.width, this.height, Slices) = (width, height, slices);
        graphicsFormat = format;
        mipmapCount = mips;
        texels = new byte[TotalSize];
        isReadable = true;
        discardsCopy = false;
        decodeTask = null;
    }

    private protected void SetPixels(ReadOnlySpan<Color> colors, int mip, int slice)
    {
        var target = GetTexels(mip, slice);
        var codec = PixelCodec.For(graphicsFormat);
        if (colors.Length * codec.TexelSize != target.Length)
            throw new ArgumentException(
                $"{this}: Expected {target.Length / codec.TexelSize} colors, one for each texel, but got {colors.Length}."
            );
        for (int i = 0; i < colors.Length; i++)
            codec.Write(target[(i * codec.TexelSize)..], colors[i]);
    }

    private protected void GetPixels(Span<Color> colors, int mip, int slice)
    {
        var source = GetTexels(mip, slice);
        var codec = PixelCodec.For(graphicsFormat);
        for (int i = 0; i < colors.Length; i++)
            colors[i] = codec.Read(source[(i * codec.TexelSize)..]);
    }

    private protected void SetRawData(ReadOnlySpan<byte> data, int mip, int slice)
    {
        var target = GetTexels(mip, slice);
        if (data.Length != target.Length)
            throw new ArgumentException($"{this}: Expected {target.Length} bytes for the mip level, but got {data.Length}.");
        data.CopyTo(target);
    }

    private protected int WidthAt(int mip) => Math.Max(width >> mip, 1);

    private protected int HeightAt(int mip) => Math.Max(height >> mip, 1);

    int SlicesAt(int mip) => dimension == TextureDimension.Tex3D ? Math.Max(Slices >> mip, 1) : Slices;

    int GetSliceSize(int mip) => FormatInfo.Get(graphicsFormat).GetSize(WidthAt(mip), HeightAt(mip));

    byte[] ICustomFileFormat.Write() => TextureFile.Write(this);

    Object ICustomFileFormat.Copy() => TextureFile.Load(name, TextureFile.Write(this), GetType())!;

    int GetLevelSize(int mip) => GetSliceSize(mip) * SlicesAt(mip);

    int TotalSize => Enumerable.Range(0, mipmapCount).Sum(GetLevelSize);

    void Upload()
    {
        var remaining = AllTexels;
        if (Handle == 0)
        {
            if (Math.Max(width, height) > DeviceLimits.MaxTextureSize)
                Debug.LogError(
                    $"The texture is too large for the GPU: its size is {width} x {height}, but the maximum is {DeviceLimits.MaxTextureSize} x {DeviceLimits.MaxTextureSize}.",
                    this
                );
            Handle = TextureStorage.Create(dimension, graphicsFormat, width, height, Slices, mipmapCount);
        }
        bool mustGenerate = generatesMips && mipmapCount > 1 && !FormatInfo.Get(graphicsFormat).IsCompressed;
        for (int mip = 0; mip < (mustGenerate ? 1 : mipmapCount); mip++)
        {
            var size = (WidthAt(mip), HeightAt(mip), SlicesAt(mip));
            TextureStorage.Write(Handle, dimension, graphicsFormat, mip, default, size, remaining[..GetLevelSize(mip)]);
            remaining = remaining[GetLevelSize(mip)..];
        }
        if (mustGenerate)
            MipGenerator.GenerateWithDriver(Handle);
        updateCount++;
        decodeTask = null;
        if (discardsCopy)
            texels = null;
    }

    byte[] ReadBack()
    {
        if (!isReadable || Handle == 0)
            throw new InvalidOperationException($"{this} is not readable, because its copy in main memory was deleted.");
        discardsCopy = false;
        var data = new byte[TotalSize];
        var remaining = data.AsSpan();
        for (int mip = 0; mip < mipmapCount; mip++)
        {
            var size = (WidthAt(mip), HeightAt(mip), SlicesAt(mip));
            TextureStorage.Read(Handle, graphicsFormat, mip, default, size, remaining[..GetLevelSize(mip)]);
            remaining = remaining[GetLevelSize(mip)..];
        }
        return data;
    }
}
