/*
 * Tweens for one named color, vector or float property of a material. Each constructor reads the
 * property's current value as the start and stores the difference to the end, Apply writes a point
 * in between, and ApplyEnd writes the exact end value. The values go into the material object that
 * was passed in, so whatever else uses that object shows them too.
 */
using Engine;

namespace VoskEngine;

/// <summary>A tween that changes a color property of a material.</summary>
[ScriptApi]
public sealed class MaterialColorEntity : TweenEntity
{
    /// <summary>
    /// Looked up again at each write. A new name during the tween redirects the writes, but the
    /// start and difference still come from the old property.
    /// </summary>
    public string InfoName;
    public Color StartValue;
    public Color EndValue;
    public Color DifferenceValue;
    public Material? TargetObj;

    internal MaterialColorEntity(Material target, string name, Color end)
    {
        (TweenEnum, TargetObj, InfoName, EndValue) = (TweenEnum.MaterialColor, target, name, end);
        // Captured once at creation. Later changes to the property are overwritten by the next
        // Apply.
        StartValue = target.GetColor(name);
        DifferenceValue = end - StartValue;
    }

    internal override bool HasTarget => TargetObj.Exists();

    internal override void Apply(float progress) => TargetObj!.SetColor(InfoName, StartValue + DifferenceValue * progress);

    internal override void ApplyEnd() => TargetObj!.SetColor(InfoName, EndValue);
}

/// <summary>A tween that changes a vector property of a material.</summary>
[ScriptApi]
public sealed class MaterialVectorEntity : TweenEntity
{
    public string InfoName;
    public Vector4 StartValue;
    public Vector4 EndValue;
    public Vector4 DifferenceValue;
    public Material? TargetObj;

    internal MaterialVectorEntity(Material target, string name, Vector4 end)
    {
        (TweenEnum, TargetObj, InfoName, EndValue) = (TweenEnum.MaterialVector, target, name, end);
        StartValue = target.GetVector(name);
        DifferenceValue = end - StartValue;
    }

    internal override bool HasTarget => TargetObj.Exists();

    /// <summary>
    /// The four components change independently: from (0, 0, 1, 1) to (2, 4, 1, 1), a progress of
    /// 0.25 gives (0.5, 1, 1, 1).
    /// </summary>
    internal override void Apply(float progress) => TargetObj!.SetVector(InfoName, StartValue + DifferenceValue * progress);

    internal override void ApplyEnd() => TargetObj!.SetVector(InfoName, EndValue);
}

/// <summary>A tween that changes a number property of a material.</summary>
[ScriptApi]
public sealed class MaterialFloatEntity : TweenEntity
{
    public string InfoName;
    public float StartValue;
    public float EndValue;
    /// <summary>
    /// Must be kept equal to EndValue minus StartValue if either is changed, since Apply does not
    /// read EndValue.
    /// </summary>
    public float DifferenceValue;
    public Material? TargetObj;

    internal MaterialFloatEntity(Material target, string name, float end)
    {
        (TweenEnum, TargetObj, InfoName, EndValue) = (TweenEnum.MaterialFloat, target, name, end);
        StartValue = target.GetFloat(name);
        DifferenceValue = end - StartValue;
    }

    internal override bool HasTarget => TargetObj.Exists();

    internal override void Apply(float progress) => TargetObj!.SetFloat(InfoName, StartValue + DifferenceValue * progress);

    internal override void ApplyEnd() => TargetObj!.SetFloat(InfoName, EndValue);
}
