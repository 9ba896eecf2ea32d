/*
 * Wraps the OpenGL calls that allocate textures, fill them and read them back. Create reserves
 * immutable storage for all mip levels at once and returns the handle, which Write and Read then
 * take together with a mip level and a region. FormatInfo supplies the internal format for
 * allocation and the layout and type for transfers, so callers must pass Write the same format as
 * Create. The calls address textures by handle and do not bind them first.
 */
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>Creates OpenGL textures, uploads texels and reads them back.</summary>
static unsafe class TextureStorage
{
    /// <summary>
    /// The sample count matters only in the last arm; 3D textures, cubemaps and arrays ignore it.
    /// </summary>
    public static TextureTarget GetTarget(TextureDimension dimension, int samples = 1) =>
        dimension switch
        {
            TextureDimension.Tex3D => TextureTarget.Texture3D,
            TextureDimension.Cube => TextureTarget.TextureCubeMap,
            TextureDimension.Tex2DArray => TextureTarget.Texture2DArray,
            TextureDimension.CubeArray => TextureTarget.TextureCubeMapArray,
            _ => samples > 1 ? TextureTarget.Texture2DMultisample : TextureTarget.Texture2D,
        };

    /// <summary>
    /// Counts the halvings of the largest side down to 1, plus level 0: 256 x 64 gives 8 + 1 = 9,
    /// and 5 x 3 gives 2 + 1 = 3 for the widths 5, 2 and 1.
    /// </summary>
    public static int GetFullMipCount(int width, int height, int depth = 1) =>
        1 + System.Numerics.BitOperations.Log2((uint)Math.Max(width, Math.Max(height, depth)));

    /// <param name="depth">The depth of a 3D texture or the number of slices of an array. A cubemap has six slices.</param>
    public static uint Create(
        TextureDimension dimension,
        GraphicsFormat format,
        int width,
        int height,
        int depth,
        int mips,
        int samples = 1
    )
    {
        GL gl = Device.Gl;
        var info = FormatInfo.Get(format);
        // Checked before the handle is generated, so that a rejected format leaves no texture
        // behind.
        if (!DeviceInfo.SupportsFormat(format, FormatUsage.Sample))
            throw new NotSupportedException($"The GPU does not support textures with the format {format}.");
        TextureTarget target = GetTarget(dimension, samples);
        gl.CreateTextures(target, 1, out uint handle);
        var (w, h, d) = ((uint)width, (uint)height, (uint)depth);
        // Multisampled storage has a single level, so mips is ignored here. A cubemap takes the 2D
        // call, which allocates all six faces and needs no depth. For a cubemap array, depth
        // counts faces, so it must be a multiple of six.
        if (samples > 1)
            gl.TextureStorage2DMultisample(handle, (uint)samples, info.Internal, w, h, true);
        else if (dimension is TextureDimension.Tex3D or TextureDimension.Tex2DArray or TextureDimension.CubeArray)
            gl.TextureStorage3D(handle, (uint)mips, info.Internal, w, h, d);
        else
            gl.TextureStorage2D(handle, (uint)mips, info.Internal, w, h);
        // Alpha-only texels are kept in the red channel. The swizzle makes shaders read them as
        // alpha and get zero for red: a stored 0.5 is sampled with alpha 0.5.
        if (info.IsAlphaOnly)
        {
            gl.TextureParameter(handle, TextureParameterName.TextureSwizzleR, (int)GLEnum.Zero);
            gl.TextureParameter(handle, TextureParameterName.TextureSwizzleA, (int)GLEnum.Red);
        }
        return handle;
    }

    /// <summary>Writes a region of a mip level. The faces of a cubemap and the slices of an array count as depth.</summary>
    public static void Write(
        uint texture,
        TextureDimension dimension,
        GraphicsFormat format,
        int mip,
        (int X, int Y, int Z) position,
        (int Width, int Height, int Depth) size,
        ReadOnlySpan<byte> texels
    )
    {
        GL gl = Device.Gl;
        var info = FormatInfo.Get(format);
        var (w, h, d) = ((uint)size.Width, (uint)size.Height, (uint)size.Depth);
        // The memory stays pinned only during the upload. This is enough, because OpenGL has read
        // client memory by the time the call returns.
        fixed (byte* data = texels)
        {
            // Only Tex2D takes the 2D calls, which ignore position.Z and size.Depth. A cubemap
            // goes through the 3D calls with its face as Z, so Z = 3 with a depth of 1 writes
            // NegativeY. Compressed uploads state their byte count, but for the others OpenGL
            // derives it from size, layout and type, so the span must hold at least that much.
            switch (dimension == TextureDimension.Tex2D, info.IsCompressed)
            {
                case (true, false):
                    gl.TextureSubImage2D(texture, mip, position.X, position.Y, w, h, info.Layout, info.Type, data);
                    break;
                case (true, true):
                    gl.CompressedTextureSubImage2D(
                        texture,
                        mip,
                        position.X,
                        position.Y,
                        w,
                        h,
                        (InternalFormat)info.Internal,
                        (uint)texels.Length,
                        data
                    );
                    break;
                case (false, false):
                    gl.TextureSubImage3D(texture, mip, position.X, position.Y, position.Z, w, h, d, info.Layout, info.Type, data);
                    break;
                case (false, true):
                    gl.CompressedTextureSubImage3D(
                        texture,
                        mip,
                        position.X,
                        position.Y,
                        position.Z,
                        w,
                        h,
                        d,
                        (InternalFormat)info.Internal,
                        (uint)texels.Length,
                        data
                    );
                    break;
            }
        }
    }

    /// <summary>Reads a region of a mip level, converted to an uncompressed format. Waits until the GPU has finished.</summary>
    public static void Read(
        uint texture,
        GraphicsFormat format,
        int mip,
        (int X, int Y, int Z) position,
        (int Width, int Height, int Depth) size,
        Span<byte> texels
    )
    {
        var info = FormatInfo.Get(format);
        if (info.IsCompressed)
            throw new NotSupportedException($"Texels cannot be read back in the compressed format {format}.");
        // Mesa's llvmpipe does not automatically wait for draws to a texture that is no longer bound.
        Device.Gl.Finish();
        // One call serves all dimensions, since the region always has a Z range; for a 2D texture
        // it must be position 0 and depth 1. The format sets the layout of the result, and the
        // span's length tells OpenGL how many bytes it may write.
        fixed (byte* data = texels)
            Device.Gl.GetTextureSubImage(
                texture,
                mip,
                position.X,
                position.Y,
                position.Z,
                (uint)size.Width,
                (uint)size.Height,
                (uint)size.Depth,
                info.Layout,
                info.Type,
                (uint)texels.Length,
                data
            );
    }
}
