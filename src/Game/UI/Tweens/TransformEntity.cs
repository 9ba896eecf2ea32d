/*
 * Tweens for the position, angles or scale of a transform and for the anchored position or size of
 * a UI element. One class serves several properties: TweenEnum selects which one the constructor
 * reads as the start and which one SetValue writes. These two choices must agree, so a new kind
 * has to be added in both places.
 */
using Engine;
using Engine.UI;

namespace VoskEngine;

/// <summary>
/// A tween that moves, rotates or scales a transform. Each angle is interpolated as a number, so the rotation does not take the
/// shortest path.
/// </summary>
[ScriptApi]
public sealed class TransformEntity : TweenEntity
{
    public Vector3 StartValue;
    public Vector3 EndValue;
    public Vector3 DifferenceValue;
    public Transform? TargetObj;

    internal TransformEntity(TweenEnum kind, Transform target, Vector3 end)
    {
        (TweenEnum, TargetObj, EndValue) = (kind, target, end);
        // Any kind not listed falls back to the scale, just as in SetValue. Angles are subtracted
        // as plain numbers: from 350 to 10 degrees the difference is -340, so the halfway point is
        // 180.
        StartValue = kind switch
        {
            TweenEnum.Position => target.position,
            TweenEnum.LocalPosition => target.localPosition,
            TweenEnum.Euler => target.eulerAngles,
            TweenEnum.LocalEuler => target.localEulerAngles,
            _ => target.localScale,
        };
        DifferenceValue = end - StartValue;
    }

    internal override bool HasTarget => TargetObj.Exists();

    internal override void Apply(float progress) => SetValue(StartValue + DifferenceValue * progress);

    internal override void ApplyEnd() => SetValue(EndValue);

    void SetValue(Vector3 value)
    {
        // The kind is read again at every write, so changing it during the tween applies the old
        // start and difference to another property.
        switch (TweenEnum)
        {
            case TweenEnum.Position:
                TargetObj!.position = value;
                break;
            case TweenEnum.LocalPosition:
                TargetObj!.localPosition = value;
                break;
            case TweenEnum.Euler:
                TargetObj!.eulerAngles = value;
                break;
            case TweenEnum.LocalEuler:
                TargetObj!.localEulerAngles = value;
                break;
            default:
                TargetObj!.localScale = value;
                break;
        }
    }
}

/// <summary>A tween that moves or resizes a UI element.</summary>
[ScriptApi]
public sealed class RectTransformEntity : TweenEntity
{
    public Vector2 StartValue;
    public Vector2 EndValue;
    public Vector2 DifferenceValue;
    public RectTransform? TargetObj;

    internal RectTransformEntity(TweenEnum kind, RectTransform target, Vector2 end)
    {
        (TweenEnum, TargetObj, EndValue) = (kind, target, end);
        // Any kind other than SizeDelta means the anchored position, which SetValue mirrors.
        StartValue = kind == TweenEnum.SizeDelta ? target.sizeDelta : target.anchoredPosition;
        DifferenceValue = end - StartValue;
    }

    internal override bool HasTarget => TargetObj.Exists();

    /// <summary>
    /// From (0, 100) to (50, 0) the difference is (50, -100), so a progress of 0.5 gives (25, 50).
    /// </summary>
    internal override void Apply(float progress) => SetValue(StartValue + DifferenceValue * progress);

    internal override void ApplyEnd() => SetValue(EndValue);

    void SetValue(Vector2 value)
    {
        if (TweenEnum == TweenEnum.SizeDelta)
            TargetObj!.sizeDelta = value;
        else
            TargetObj!.anchoredPosition = value;
    }
}
