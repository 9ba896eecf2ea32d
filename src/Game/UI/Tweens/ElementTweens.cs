using Engine;
using Engine.Tweens;
using Engine.UI;

namespace VoskPallad;

/// <summary>Moves an element by its anchors.</summary>
sealed class AnchoredPositionTween(RectTransform moved, Vector2 end, in TweenSettings settings) : Tween(moved, settings)
{
    Vector2 start;

    protected override void ReadStart() => start = moved.anchoredPosition;

    protected override void Apply(float share) => moved.anchoredPosition = share == 1f ? end : start + (end - start) * share;
}

/// <summary>Types a text into a label.</summary>
sealed class TypingTween(Label label, string text, in TweenSettings settings) : Tween(label, settings)
{
    readonly TypedText typed = new(text);

    protected override void ReadStart() { }

    protected override void Apply(float share) => label.text = share == 1f ? text : typed.First((int)(share * typed.Length));
}
