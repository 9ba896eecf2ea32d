using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Volume settings of lens flares, the reflections of bright lights inside the lens. There are eight tinted copies around the
/// center of the frame. The alpha value of a tint also determines the size of its copy; below 0.5, the copy is upside down.
/// </summary>
[ScriptApi]
public sealed class LensFlares : NBRPVolumeData
{
    public BoolParameter Enable = new(false, true);
    public ClampedFloatParameter Intensity = new(1f, 0f, 16f);
    public ColorParameter Tint = new(Color.white);

    /// <summary>The size of the bokeh shapes in percent of the frame width.</summary>
    public ClampedFloatParameter BokehSize = new(3f, 0f, 32f);
    public ClampedFloatParameter Threshold = new(15f, 0f, 32f);
    public TextureParameter BokehShape = new(null);
    public ColorParameter Tint0 = new(new(1f, 0.8f, 0.4f, 0.6f));
    public ColorParameter Tint1 = new(new(1f, 1f, 0.6f, 0.53f));
    public ColorParameter Tint2 = new(new(0.8f, 0.8f, 1f, 0.46f));
    public ColorParameter Tint3 = new(new(0.5f, 1f, 0.4f, 0.39f));
    public ColorParameter Tint4 = new(new(0.5f, 0.8f, 1f, 0.31f));
    public ColorParameter Tint5 = new(new(0.9f, 1f, 0.8f, 0.27f));
    public ColorParameter Tint6 = new(new(1f, 0.8f, 0.4f, 0.22f));
    public ColorParameter Tint7 = new(new(0.9f, 0.7f, 0.7f, 0.15f));

    public override bool IsActive() => Intensity.value > 0f && Enable.blendFactor > 0f;

    public override bool IsTileCompatible() => false;

    public Color[] GetTints() =>
        [Tint0.value, Tint1.value, Tint2.value, Tint3.value, Tint4.value, Tint5.value, Tint6.value, Tint7.value];
}
