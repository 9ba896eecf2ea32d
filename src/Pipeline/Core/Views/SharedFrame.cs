using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// A frame of one target (the window or a texture) that several cameras can share. The camera that starts the frame also applies
/// the post effects and finishes it. Later cameras that do not clear the colors of the target draw into this frame before the
/// post effects.
/// </summary>
public sealed class SharedFrame
{
    NimbraRenderPipeline? pipeline;
    int endIndex;

    /// <summary>Gets whether post effects are applied when the frame is finished.</summary>
    public bool HasPostEffects { get; internal set; }

    /// <summary>Gets whether other cameras draw into this frame.</summary>
    public bool HasOtherCameras => endIndex > 0;

    /// <summary>Gets the target texture, or null for the window.</summary>
    internal RenderTexture? Target { get; private set; }

    // The textures into which other cameras draw. They are None unless the frame is open for other cameras.
    internal RenderTargetId Color { get; private set; } = RenderTargetId.None;
    internal RenderTargetId Depth { get; private set; } = RenderTargetId.None;
    internal TextureDesc Desc { get; private set; }
    internal bool IsOpen => Color != RenderTargetId.None;

    /// <param name="endIndex">The index after the last camera that draws into this frame, or 0 if there is none.</param>
    internal void Begin(NimbraRenderPipeline pipeline, RenderTexture? target, int endIndex) =>
        (this.pipeline, Target, this.endIndex) = (pipeline, target, endIndex);

    /// <summary>Renders the other cameras of this frame into the given textures.</summary>
    internal void RenderOtherCameras(RenderContext context, RenderTargetId color, RenderTargetId depth, in TextureDesc desc)
    {
        (Color, Depth, Desc) = (color, depth, desc);
        try
        {
            pipeline?.RenderUpTo(context, endIndex);
        }
        finally
        {
            (Color, Depth) = (RenderTargetId.None, RenderTargetId.None);
        }
    }
}
