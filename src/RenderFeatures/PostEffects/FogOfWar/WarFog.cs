using NimbraRenderer;

namespace Engine.Rendering;

/// <summary>Volume settings of the fog of war: two moving cloud layers over unexplored areas.</summary>
[ScriptApi]
public sealed class WarFog : NBRPVolumeData
{
    public BoolParameter isActive = new(false, true);
    public ColorParameter color0 = new(Color.black, true);
    public ColorParameter color1 = new(Color.black, true);
    public ClampedFloatParameter noiseScale0 = new(0.012f, 0.001f, 0.1f, true);
    public ClampedFloatParameter noiseSpeed0 = new(0.01f, -0.05f, 0.05f, true);
    public ClampedFloatParameter noiseScale1 = new(0.008f, 0.001f, 0.1f, true);
    public ClampedFloatParameter noiseSpeed1 = new(0.005f, -0.05f, 0.05f, true);
    public ClampedFloatParameter noiseDarken = new(0.5f, 0f, 1f, true);
    public ClampedFloatParameter maskSmoothness = new(3f, 0.1f, 10f, true);
    public ClampedFloatParameter radialBorderFactor = new(3f, 0.1f, 5f, true);
    public ClampedFloatParameter radialBorderExponent = new(2f, 0.1f, 10f, true);
    public TextureParameter fogTexture = new(null, true);

    /// <summary>Has no effect: the mask specifies its own position. The value is only stored for scripts.</summary>
    public Vector4Parameter sceneDimension = new(new(0f, -256f, 1536f, 768f), true);

    public override bool IsActive() => isActive.value;

    public override bool IsTileCompatible() => true;
}
