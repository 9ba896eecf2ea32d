namespace Engine.Rendering;

// Copies texture data without drawing. Both texels must have the same size in bytes; depth can only be copied to the same depth
// format.
public sealed partial class CommandBuffer
{
    /// <summary>Copies all mip levels and slices that exist in both textures.</summary>
    public void CopyTexture(RenderTargetId source, RenderTargetId target) =>
        list.Add(new WholeCopy(new(list, source), new(list, target)));

    public void CopyTexture(
        RenderTargetId source,
        int sourceSlice,
        int sourceMip,
        RenderTargetId target,
        int targetSlice,
        int targetMip
    ) => CopyTexture(source, sourceSlice, sourceMip, 0, 0, 0, 0, target, targetSlice, targetMip, 0, 0);

    /// <summary>
    /// Copies a region of a texture. If the width or height is 0, the region extends to the edge of the source.
    /// </summary>
    public void CopyTexture(
        RenderTargetId source,
        int sourceSlice,
        int sourceMip,
        int sourceX,
        int sourceY,
        int width,
        int height,
        RenderTargetId target,
        int targetSlice,
        int targetMip,
        int targetX,
        int targetY
    ) =>
        list.Add(
            new PartCopy(
                new(list, source),
                new(list, target),
                new(sourceMip, sourceX, sourceY, sourceSlice),
                new(targetMip, targetX, targetY, targetSlice),
                width,
                height
            )
        );

    /// <summary>Generates the smaller mip levels from the largest level.</summary>
    public void GenerateMips(RenderTargetId texture) => list.Add(new MipFill(new(list, texture)));

    readonly record struct WholeCopy(RecordedTarget Source, RecordedTarget Target) : ICommand<WholeCopy>
    {
        public static void Run(in WholeCopy c, CommandList list, ReadOnlySpan<byte> _) =>
            TextureCopies.Copy(RenderTargets.Resolve(c.Source.In(list)), RenderTargets.Resolve(c.Target.In(list)));
    }

    readonly record struct PartCopy(
        RecordedTarget Source,
        RecordedTarget Target,
        TexturePlace From,
        TexturePlace To,
        int Width,
        int Height
    ) : ICommand<PartCopy>
    {
        public static void Run(in PartCopy c, CommandList list, ReadOnlySpan<byte> _) =>
            TextureCopies.Copy(
                RenderTargets.Resolve(c.Source.In(list)),
                c.From,
                RenderTargets.Resolve(c.Target.In(list)),
                c.To,
                c.Width,
                c.Height
            );
    }

    readonly record struct MipFill(RecordedTarget Texture) : ICommand<MipFill>
    {
        public static void Run(in MipFill c, CommandList list, ReadOnlySpan<byte> _)
        {
            if (RenderTargets.Resolve(c.Texture.In(list)) is { } texture)
                TextureLevels.Fill(texture);
        }
    }
}
