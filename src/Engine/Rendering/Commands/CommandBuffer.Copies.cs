namespace Engine.Rendering;

// Copies without drawing: between textures whose texels have the same size in bytes, depth to equal depth.
public sealed partial class CommandBuffer
{
    /// <summary>Copies every level and slice that both have.</summary>
    public void CopyTexture(RenderTargetId source, RenderTargetId target) => throw new NotImplementedException();

    public void CopyTexture(
        RenderTargetId source,
        int sourceSlice,
        int sourceMip,
        RenderTargetId target,
        int targetSlice,
        int targetMip
    ) => throw new NotImplementedException();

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
    ) => throw new NotImplementedException();

    /// <summary>Fills the smaller levels from the largest one.</summary>
    public void GenerateMips(RenderTargetId texture) => throw new NotImplementedException();
}
