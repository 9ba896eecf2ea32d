using Engine;

namespace VoskEngine;

/// <summary>
/// The property that a tween of <see cref="VoskTween"/> changes. Each target has at most one tween of each type.
/// </summary>
[ScriptApi]
public enum TweenEnum
{
    Position = 0,
    LocalPosition = 1,
    Euler = 2,
    LocalEuler = 3,
    LocalScale = 4,
    Text = 5,
    TextMask = 6,
    GraphicColor = 7,
    CanvasGroupAlpha = 8,
    AnchoredPosition = 9,
    SizeDelta = 10,
    ImageFillAmount = 11,
    MaterialColor = 12,
    MaterialVector = 13,
    MaterialFloat = 14,
    Custom = 15,
}
