/*
 * Defines volume settings for vectors and colors that change gradually. Each class replaces the
 * base class's Blend with the same linear interpolation, where a weight of 0 gives the start and 1
 * the target.
 */
namespace Engine.Rendering;

[ScriptApi]
public class Vector2Parameter(Vector2 value, bool overrideState = false) : VolumeParameter<Vector2>(value, overrideState)
{
    /// <summary>
    /// Going from 2 to 6 with a weight of 0.25 gives 2 + 4 * 0.25 = 3 in a component. The weight is
    /// not clamped here.
    /// </summary>
    protected override Vector2 Blend(Vector2 from, Vector2 to, float weight) => from + (to - from) * weight;
}

[ScriptApi]
public class Vector3Parameter(Vector3 value, bool overrideState = false) : VolumeParameter<Vector3>(value, overrideState)
{
    protected override Vector3 Blend(Vector3 from, Vector3 to, float weight) => from + (to - from) * weight;
}

[ScriptApi]
public class Vector4Parameter(Vector4 value, bool overrideState = false) : VolumeParameter<Vector4>(value, overrideState)
{
    protected override Vector4 Blend(Vector4 from, Vector4 to, float weight) => from + (to - from) * weight;
}

/// <summary>
/// A color setting. <see cref="hdr"/> specifies whether its channels can exceed 1, which is a hint for editing tools.
/// </summary>
[ScriptApi]
public class ColorParameter(Color value, bool overrideState = false, bool hdr = false)
    : VolumeParameter<Color>(value, overrideState)
{
    public readonly bool hdr = hdr;

    /// <summary>
    /// The hdr flag plays no part in blending.
    /// </summary>
    protected override Color Blend(Color from, Color to, float weight) => from + (to - from) * weight;
}
