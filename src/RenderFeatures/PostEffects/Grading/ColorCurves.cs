using NimbraRenderer;

namespace Engine.Rendering;

/// <summary>
/// Volume settings of color grading curves. Four curves map brightness to brightness. The other four change the hue or the
/// saturation depending on another property of the color; 0.5 causes no change.
/// </summary>
[ScriptApi]
public sealed class ColorCurves : NBRPVolumeData
{
    public TextureCurveParameter master = new(TextureCurve.Straight());
    public TextureCurveParameter red = new(TextureCurve.Straight());
    public TextureCurveParameter green = new(TextureCurve.Straight());
    public TextureCurveParameter blue = new(TextureCurve.Straight());
    public TextureCurveParameter hueVsHue = new(TextureCurve.Flat(0.5f, loop: true));
    public TextureCurveParameter hueVsSat = new(TextureCurve.Flat(0.5f, loop: true));
    public TextureCurveParameter satVsSat = new(TextureCurve.Flat(0.5f));
    public TextureCurveParameter lumVsSat = new(TextureCurve.Flat(0.5f));

    public override bool IsActive() => true;

    public override bool IsTileCompatible() => true;
}
