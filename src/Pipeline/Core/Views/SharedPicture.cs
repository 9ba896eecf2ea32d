using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The picture of one target, window or texture, in one frame. The camera that begins it finishes it too, with its own settings;
/// in between the cameras after it that only add to the target draw on the same picture.
/// </summary>
public sealed class SharedPicture
{
    NimbraRenderPipeline? pipeline;
    int end;

    /// <summary>It goes through post effects when it is finished. Everything that is drawn into it is meant for them.</summary>
    public bool HasPostEffects { get; internal set; }

    /// <summary>Other cameras add to it.</summary>
    public bool HasOthers => end > 0;

    /// <summary>The texture that the picture is for; none for the window.</summary>
    internal RenderTexture? Target { get; private set; }

    // What it is drawn in, while others can add to it.
    internal RenderTargetId Color { get; private set; } = RenderTargetId.None;
    internal RenderTargetId Depth { get; private set; } = RenderTargetId.None;
    internal TextureDesc Desc { get; private set; }
    internal bool IsOpen => Color != RenderTargetId.None;

    /// <param name="end">Where the cameras that add to it end, among those of the frame; 0 when there are none.</param>
    internal void Begin(NimbraRenderPipeline pipeline, RenderTexture? target, int end) =>
        (this.pipeline, Target, this.end) = (pipeline, target, end);

    /// <summary>Renders the cameras that add to it.</summary>
    internal void LetOthersDraw(RenderContext context, RenderTargetId color, RenderTargetId depth, in TextureDesc desc)
    {
        (Color, Depth, Desc) = (color, depth, desc);
        try
        {
            pipeline?.RenderUpTo(context, end);
        }
        finally
        {
            (Color, Depth) = (RenderTargetId.None, RenderTargetId.None);
        }
    }
}
