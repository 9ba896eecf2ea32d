using Silk.NET.OpenGL;

namespace Engine.Rendering;

readonly record struct TexturePlace(int Mip, int X, int Y, int Slice);

/// <summary>Copies texels between textures without conversion.</summary>
static class TextureCopies
{
    /// <summary>Copies all mip levels and slices that exist in both textures.</summary>
    public static void Copy(Texture? source, Texture? target)
    {
        var (from, to) = Check(source, target);
        for (int mip = 0; mip < Math.Min(source!.mipmapCount, target!.mipmapCount); mip++)
            Copy(from, new(mip, 0, 0, 0), to, new(mip, 0, 0, 0), 0, 0, Math.Min(from.SlicesAt(mip), to.SlicesAt(mip)));
        Changed(target!);
    }

    public static void Copy(Texture? source, TexturePlace from, Texture? target, TexturePlace to, int width, int height)
    {
        var (a, b) = Check(source, target);
        Copy(a, from, b, to, width, height, 1);
        Changed(target!);
    }

    readonly record struct Side(Texture Texture, FormatInfo Format)
    {
        public int SlicesAt(int mip) =>
            Texture switch
            {
                _ when Texture.dimension == TextureDimension.Cube => 6,
                Texture3D block => Math.Max(block.depth >> mip, 1),
                RenderTexture { dimension: TextureDimension.Tex3D } block => Math.Max(block.volumeDepth >> mip, 1),
                RenderTexture { dimension: TextureDimension.CubeArray } cubes => cubes.volumeDepth * 6,
                RenderTexture slices => slices.volumeDepth,
                _ => 1,
            };
    }

    static (Side From, Side To) Check(Texture? source, Texture? target)
    {
        if (source is null || target is null)
            throw new InvalidOperationException(
                $"Cannot copy a texture: the {(source is null ? "source" : "target")} is missing."
            );
        var (from, to) = (FormatInfo.Of(source.SampledFormat), FormatInfo.Of(target.SampledFormat));
        if (from.BlockBytes != to.BlockBytes || (from.HasDepth || to.HasDepth) && from != to)
            throw new InvalidOperationException(
                $"Cannot copy texels from {source} ({from.Internal}) to {target} ({to.Internal}), because the formats are incompatible."
            );
        return (new(source, from), new(target, to));
    }

    static void Copy(Side from, TexturePlace at, Side to, TexturePlace place, int width, int height, int slices)
    {
        width = width > 0 ? width : Fit(from.Texture.width, at.Mip, at.X, to.Texture.width, place.Mip, place.X);
        height = height > 0 ? height : Fit(from.Texture.height, at.Mip, at.Y, to.Texture.height, place.Mip, place.Y);
        (to.Texture as RenderTexture)?.Awaited?.Invoke();
        DrawBatch.Submit();
        Device.Gl.CopyImageSubData(
            from.Texture.Use(),
            (CopyImageSubDataTarget)TextureStorage.Target(from.Texture.dimension),
            at.Mip,
            at.X,
            at.Y,
            at.Slice,
            to.Texture.Use(),
            (CopyImageSubDataTarget)TextureStorage.Target(to.Texture.dimension),
            place.Mip,
            place.X,
            place.Y,
            place.Slice,
            (uint)width,
            (uint)height,
            (uint)slices
        );
    }

    static int Fit(int size, int mip, int start, int otherSize, int otherMip, int otherStart) =>
        Math.Min(Math.Max(size >> mip, 1) - start, Math.Max(otherSize >> otherMip, 1) - otherStart);

    static void Changed(Texture target)
    {
        target.IncrementUpdateCount();
        (target as RenderTexture)?.MarkWritten();
        DrawState.Disturb();
    }
}
