using Engine;

namespace NimbraRenderer;

/// <summary>
/// Passes that follow each other and draw to textures of one size with one depth, so that a device can run them as one and
/// keep what they hand over in the memory of its tiles. One pass alone runs as ever.
/// </summary>
sealed class NBRPSinglePassContainer : ObjectAlloc
{
    public List<NBRPRenderPass> Passes { get; } = [];

    /// <summary>The colours that the passes draw to; numbers of attachments are places in this list.</summary>
    public List<ResourceProxy> Colors { get; } = [];

    /// <summary>The depth of all passes. As an attachment it comes after the colours.</summary>
    public ResourceProxy? DepthProxy { get; private set; }

    /// <summary>Width, height and samples of everything that is drawn to.</summary>
    public (int Width, int Height, int Samples) Shape { get; private set; }

    public void Add(NBRPRenderPass pass)
    {
        if (Passes.Count == 0 && pass.ColorBuffers.Count > 0)
            (Shape, DepthProxy) = (ShapeOf(pass.ColorBuffers[0].handle!), pass.DepthBuffer?.handle);
        Passes.Add(pass);
        foreach (ResourceAttachment color in pass.ColorBuffers)
            if (!Colors.Contains(color.handle!))
                Colors.Add(color.handle!);
    }

    /// <summary>The number of a texture among the attachments, -1 if it is none.</summary>
    public int IndexOf(ResourceProxy handle) => handle == DepthProxy ? Colors.Count : Colors.IndexOf(handle);

    /// <summary>The colour comes into being and ends within these passes, and needs no texture.</summary>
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
        (DepthProxy, Shape) = (null, default);
    }

    public static (int Width, int Height, int Samples) ShapeOf(ResourceProxy texture)
    {
        RenderTextureDescription made = ((TextureResource)texture).Desc.GetDescriptor();
        return (made.width, made.height, made.msaaSamples);
    }
}
