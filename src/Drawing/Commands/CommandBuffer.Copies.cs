namespace Engine.Rendering;

// Copies texture data without drawing. Both texels must have the same size in bytes; depth can only be copied to the same depth
// format.
public sealed partial class CommandBuffer
{
    /// <summary>Copies all mip levels and slices that exist in both textures.</summary>
    public void CopyTexture(RenderTargetId source, RenderTargetId target) =>
        commands.Add(new TextureCopy(new(commands, source), new(commands, target)));

    public void CopyTexture(
        RenderTargetId source,
        int sourceSlice,
        int sourceMip,
        RenderTargetId target,
        int targetSlice,
        int targetMip
    ) => CopyTexture(source, sourceSlice, sourceMip, 0, 0, 0, 0, target, targetSlice, targetMip, 0, 0);

    /// <summary>
    /// Copies a region of a texture. If the width or height is 0, the region extends to the edge of the source or target,
    /// whichever is reached first.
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
        commands.Add(
            new RegionCopy(
                new(commands, source),
                new(commands, target),
                new(sourceMip, sourceX, sourceY, sourceSlice),
                new(targetMip, targetX, targetY, targetSlice),
                width,
                height
            )
        );

    /// <summary>Generates the smaller mip levels from the largest level.</summary>
    public void GenerateMips(RenderTargetId texture) => commands.Add(new MipGeneration(new(commands, texture)));

    readonly record struct TextureCopy(RecordedTarget Source, RecordedTarget Target) : ICommand<TextureCopy>
    {
        public static void Run(in TextureCopy c, CommandList list, ReadOnlySpan<byte> _) =>
            TextureCopies.Copy(RenderTargets.Resolve(c.Source.GetId(list)), RenderTargets.Resolve(c.Target.GetId(list)));
    }

    readonly record struct RegionCopy(
        RecordedTarget Source,
        RecordedTarget Target,
        TextureLocation SourceLocation,
        TextureLocation TargetLocation,
        int Width,
        int Height
    ) : ICommand<RegionCopy>
    {
        public static void Run(in RegionCopy c, CommandList list, ReadOnlySpan<byte> _) =>
            TextureCopies.Copy(
                RenderTargets.Resolve(c.Source.GetId(list)),
                c.SourceLocation,
                RenderTargets.Resolve(c.Target.GetId(list)),
                c.TargetLocation,
                c.Width,
                c.Height
            );
    }

    readonly record struct MipGeneration(RecordedTarget Texture) : ICommand<MipGeneration>
    {
        public static void Run(in MipGeneration c, CommandList list, ReadOnlySpan<byte> _)
        {
            if (RenderTargets.Resolve(c.Texture.GetId(list)) is { } texture)
                MipGenerator.GenerateMips(texture);
        }
    }
}
