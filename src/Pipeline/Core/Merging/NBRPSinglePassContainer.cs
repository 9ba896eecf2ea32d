using Engine;

namespace NimbraRenderer;

/// <summary>
/// A group of successive passes that run as one native render pass, because their textures have the same size and they share a
/// depth buffer. Intermediate results stay in tile memory. A group with only one pass runs without merging.
/// </summary>
sealed class NBRPSinglePassContainer : ObjectAlloc
{
    public List<NBRPRenderPass> Passes { get; } = [];

    /// <summary>Gets the color textures of all passes. Attachment indices refer to this list.</summary>
    public List<ResourceProxy> Colors { get; } = [];

    /// <summary>Gets the common depth texture, or null. Its attachment index follows those of the color textures.</summary>
    public ResourceProxy? DepthProxy { get; private set; }

    /// <summary>Gets the width, height and sample count of all attachments.</summary>
    public (int Width, int Height, int Samples) Dimensions { get; private set; }

    public void Add(NBRPRenderPass pass)
    {
        if (Passes.Count == 0 && pass.ColorBuffers.Count > 0)
            (Dimensions, DepthProxy) = (GetDimensions(pass.ColorBuffers[0].handle!), pass.DepthBuffer?.handle);
        Passes.Add(pass);
        foreach (ResourceAttachment color in pass.ColorBuffers)
            if (!Colors.Contains(color.handle!))
                Colors.Add(color.handle!);
    }

    /// <summary>Returns the attachment index of a texture, or -1 if it is not an attachment.</summary>
    public int IndexOf(ResourceProxy handle) => handle == DepthProxy ? Colors.Count : Colors.IndexOf(handle);

    /// <summary>
    /// Returns whether a color texture is only used by the passes of this group, so that no texture has to be allocated.
    /// </summary>
    public bool IsTransient(ResourceProxy color)
    {
        if (color.IsPersistent || color.LastUse > Passes[^1].Index)
            return false;
        foreach (NBRPRenderPass writer in color.WritePasses)
            if (!writer.Culled && writer.Index < Passes[0].Index)
                return false;
        return true;
    }

    public void Reset()
    {
        Passes.Clear();
        Colors.Clear();
        (DepthProxy, Dimensions) = (null, default);
    }

    public static (int Width, int Height, int Samples) GetDimensions(ResourceProxy texture)
    {
        RenderTextureDescription description = ((TextureResource)texture).Desc.GetDescriptor();
        return (description.width, description.height, description.msaaSamples);
    }
}
