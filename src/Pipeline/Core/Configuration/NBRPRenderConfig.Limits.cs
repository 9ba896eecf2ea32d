using Engine;

namespace NimbraRenderer;

// The settings that the pipeline uses, limited to valid values, because scripts and files can contain any number.
public sealed partial class NBRPRenderConfig
{
    internal const float MinScale = 0.1f;

    /// <summary>
    /// The maximum render scale. The copy to the target averages 2 x 2 pixels, so a larger scale would not improve the image.
    /// </summary>
    internal const float MaxScale = 2f;

    /// <summary>Gets the render size of game cameras as a fraction of their target's size.</summary>
    internal float RenderScale
    {
        get
        {
            float scale = MathF.Max(m_RenderScale, MinScale) / m_RenderUIScale;
            return float.IsNaN(scale) ? 1f : Math.Clamp(scale, MinScale, MaxScale);
        }
    }

    /// <summary>
    /// Gets the depth format. Without a valid format in the settings, the default is used, because rendering requires a depth
    /// buffer.
    /// </summary>
    internal DepthBits DepthFormat => m_DepthFormat > DepthBits.None ? m_DepthFormat : DepthBits.Depth24;
}
