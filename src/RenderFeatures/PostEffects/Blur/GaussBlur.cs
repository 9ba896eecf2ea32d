using NimbraRenderer;

namespace Engine.Rendering;

/// <summary>
/// Volume settings of the Gaussian blur for scripts. <see cref="NimbraRenderer.RenderFeatureGaussianBlur"/> uses them if
/// <see cref="NimbraRenderer.GaussianBlur"/> is inactive.
/// </summary>
[ScriptApi]
public sealed class GaussBlur : NBRPVolumeData
{
    public BoolParameter m_IsActive = new(false, true);
    public ClampedIntParameter downSampleNum = new(2, 0, 6, true);
    public ClampedFloatParameter blurSpreadSize = new(3f, 0f, 20f, true);
    public ClampedIntParameter blurIterations = new(3, 0, 8, true);

    public override bool IsActive() => m_IsActive.blendFactor > 0f;

    public override bool IsTileCompatible() => false;
}
