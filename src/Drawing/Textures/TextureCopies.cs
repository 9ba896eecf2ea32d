/*
 * Copies texel data between textures on the GPU through CopyImageSubData. Both public overloads
 * first call CheckFormats, which rejects missing textures and incompatible formats and pairs each
 * texture with its FormatInfo. The private overload then works out omitted sizes and issues the GL
 * call. MarkChanged runs last, once per public call, however many mip levels were copied.
 */
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// X and Y count texels of level Mip, not of level 0. Slice is a depth layer, an array layer or a
/// cubemap face, depending on the texture.
/// </summary>
readonly record struct TextureLocation(int Mip, int X, int Y, int Slice);

/// <summary>Copies texels between textures without conversion.</summary>
static class TextureCopies
{
    /// <summary>Copies all mip levels and slices that exist in both textures.</summary>
    public static void Copy(Texture? source, Texture? target)
    {
        var (from, to) = CheckFormats(source, target);
        // The zero sizes make the private overload work out the shared area of each level.
        for (int mip = 0; mip < Math.Min(source!.mipmapCount, target!.mipmapCount); mip++)
            Copy(from, new(mip, 0, 0, 0), to, new(mip, 0, 0, 0), 0, 0, Math.Min(from.SlicesAt(mip), to.SlicesAt(mip)));
        MarkChanged(target!);
    }

    /// <summary>
    /// Copies a single slice. A width or height of zero or less means as much as fits in both
    /// textures from the given positions; positive sizes are passed on unchanged.
    /// </summary>
    public static void Copy(Texture? source, TextureLocation from, Texture? target, TextureLocation to, int width, int height)
    {
        var (a, b) = CheckFormats(source, target);
        Copy(a, from, b, to, width, height, 1);
        MarkChanged(target!);
    }

    readonly record struct TextureWithFormat(Texture Texture, FormatInfo Format)
    {
        /// <summary>
        /// The cube test comes first, so a cube render texture gives 6 whatever its volumeDepth.
        /// Only 3D textures lose slices from level to level: a depth of 16 gives 4 at mip 2, while
        /// an array of 4 cubemaps gives 24 at every level.
        /// </summary>
        public int SlicesAt(int mip) =>
            Texture switch
            {
                _ when Texture.dimension == TextureDimension.Cube => 6,
                Texture3D volume => Math.Max(volume.depth >> mip, 1),
                RenderTexture { dimension: TextureDimension.Tex3D } volume => Math.Max(volume.volumeDepth >> mip, 1),
                RenderTexture { dimension: TextureDimension.CubeArray } cubemaps => cubemaps.volumeDepth * 6,
                RenderTexture array => array.volumeDepth,
                _ => 1,
            };
    }

    static (TextureWithFormat From, TextureWithFormat To) CheckFormats(Texture? source, Texture? target)
    {
        if (source is null || target is null)
            throw new InvalidOperationException(
                $"Cannot copy a texture: the {(source is null ? "source" : "target")} is missing."
            );
        var (from, to) = (FormatInfo.Get(source.SampledFormat), FormatInfo.Get(target.SampledFormat));
        // Texels move as raw bits, so color formats may differ as long as their blocks have the
        // same byte count. Once either format has depth, both must be equal.
        if (from.BlockBytes != to.BlockBytes || (from.HasDepth || to.HasDepth) && from != to)
            throw new InvalidOperationException(
                $"Cannot copy texels from {source} ({from.Internal}) to {target} ({to.Internal}), because the formats are incompatible."
            );
        return (new(source, from), new(target, to));
    }

    static void Copy(
        TextureWithFormat from,
        TextureLocation fromLocation,
        TextureWithFormat to,
        TextureLocation toLocation,
        int width,
        int height,
        int slices
    )
    {
        width =
            width > 0
                ? width
                : GetCommonLength(
                    from.Texture.width,
                    fromLocation.Mip,
                    fromLocation.X,
                    to.Texture.width,
                    toLocation.Mip,
                    toLocation.X
                );
        height =
            height > 0
                ? height
                : GetCommonLength(
                    from.Texture.height,
                    fromLocation.Mip,
                    fromLocation.Y,
                    to.Texture.height,
                    toLocation.Mip,
                    toLocation.Y
                );
        DrawBatch.Submit();
        Device.Gl.CopyImageSubData(
            from.Texture.Use(),
            (CopyImageSubDataTarget)TextureStorage.GetTarget(from.Texture.dimension),
            fromLocation.Mip,
            fromLocation.X,
            fromLocation.Y,
            fromLocation.Slice,
            to.Texture.Use(),
            (CopyImageSubDataTarget)TextureStorage.GetTarget(to.Texture.dimension),
            toLocation.Mip,
            toLocation.X,
            toLocation.Y,
            toLocation.Slice,
            (uint)width,
            (uint)height,
            (uint)slices
        );
    }

    /// <summary>
    /// For example, 256 texels at mip 2 from 16 leave 48, and 32 texels at mip 0 from 0 leave 32,
    /// so the result is 32.
    /// </summary>
    static int GetCommonLength(int size, int mip, int start, int otherSize, int otherMip, int otherStart) =>
        Math.Min(Math.Max(size >> mip, 1) - start, Math.Max(otherSize >> otherMip, 1) - otherStart);

    static void MarkChanged(Texture target)
    {
        target.IncrementUpdateCount();
        (target as RenderTexture)?.MarkWritten();
        DrawState.Invalidate();
    }
}
