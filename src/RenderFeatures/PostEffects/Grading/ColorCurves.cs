using NimbraRenderer;

namespace Engine.Rendering;

/// <summary>
/// Grading by curves: four that map brightness to brightness, four that shift hue or saturation by another quality of
/// the colour, where 0.5 changes nothing.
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
