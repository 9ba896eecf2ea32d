using Engine;
using Engine.Tweens;
using Engine.UI;
using VoskEngine;

namespace VoskPallad;

/// <summary>A tween that moves a UI element to an anchored position.</summary>
sealed class AnchoredPositionTween(RectTransform moved, Vector2 end, in TweenSettings settings) : Tween(moved, settings)
{
    Vector2 start;

    protected override void ReadStart() => start = moved.anchoredPosition;

    protected override void Apply(float share) => moved.anchoredPosition = share == 1f ? end : start + (end - start) * share;
}

/// <summary>A tween that types a text into a label.</summary>
sealed class TypingTween(Label label, string text, in TweenSettings settings) : Tween(label, settings)
{
    readonly TextEntity typed = new(label, text);

    protected override void ReadStart() { }

    protected override void Apply(float share)
    {
        typed.WriteTo((int)(share * typed.Count));
        label.text = share == 1f ? text : typed.TxtBuilder.ToString();
    }
}
