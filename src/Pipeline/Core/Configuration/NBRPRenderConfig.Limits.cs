using Engine;

namespace NimbraRenderer;

// Settings as the pipeline uses them. Scripts and files can contain any number; these properties limit it to values that can be
// drawn with.
public sealed partial class NBRPRenderConfig
{
    internal const float MinScale = 0.1f;

    /// <summary>The copy to the target averages 2 x 2 pixels. A larger scale would only cost time.</summary>
    internal const float MaxScale = 2f;

    /// <summary>Gets the size that game cameras render at, relative to that of their target.</summary>
    internal float RenderScale
    {
        get
        {
            float scale = MathF.Max(m_RenderScale, MinScale) / m_RenderUIScale;
            return float.IsNaN(scale) ? 1f : Math.Clamp(scale, MinScale, MaxScale);
        }
    }

    /// <summary>Gets the depth format; nothing can be drawn without one.</summary>
    internal DepthBits DepthFormat => m_DepthFormat > DepthBits.None ? m_DepthFormat : DepthBits.Depth24;
}
