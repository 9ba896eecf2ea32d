using Engine;

namespace NimbraRenderer;

[ScriptApi]
public enum DLSSQuality
{
    MaximumQuality = 0,
    Balanced = 1,
    MaximumPerformance = 2,
    UltraPerformance = 3,
}

/// <summary>
/// The settings of an upscaler that this client does not include. Scripts can set them, but they have no effect.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureDLSS : InactiveRenderFeature
{
    public static string DLSSOutput = "DLSSOutput";

    public float m_Scale = 1f;
    public bool CustomShapness;
    public float m_Sharpness;
    public DLSSQuality m_Quality = DLSSQuality.Balanced;

    public float Scale
    {
        get => m_Scale;
        set => m_Scale = value;
    }

    public float Sharpness
    {
        get => m_Sharpness;
        set => m_Sharpness = value;
    }

    public DLSSQuality Quality
    {
        get => m_Quality;
        set => m_Quality = value;
    }
}

public static class DLSSUtil
{
    public static bool IsSupportDLSS() => false;
}
