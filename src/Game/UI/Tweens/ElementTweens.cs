using Engine;
using Engine.Tweens;
using Engine.UI;
using VoskEngine;

namespace VoskPallad;

/// <summary>A tween that moves a UI element to an anchored position.</summary>
sealed class AnchoredPositionTween(RectTransform element, Vector2 end, in TweenSettings settings) : Tween(element, settings)
{
    Vector2 start;

    protected override void ReadStart() => start = element.anchoredPosition;

    protected override void Apply(float progress) =>
        element.anchoredPosition = progress == 1f ? end : start + (end - start) * progress;
}

/// <summary>A tween that types a text into a label.</summary>
sealed class TypingTween(Label label, string text, in TweenSettings settings) : Tween(label, settings)
{
    readonly TextEntity typedText = new(label, text);

    protected override void ReadStart() { }

    protected override void Apply(float progress)
    {
        typedText.TypeUpTo((int)(progress * typedText.Count));
        label.text = progress == 1f ? text : typedText.TxtBuilder.ToString();
    }
}
