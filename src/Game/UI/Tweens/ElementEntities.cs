/*
 * Tweens for the color of a graphic, the alpha of a canvas group, the fill amount of an image and
 * the visible part of a label. The first three capture the start value and the difference to the
 * end in their constructor, and Apply adds the scaled difference to the start. The label tween has
 * no start value and reveals its text from zero. Timing, loops and callbacks come from
 * TweenEntity.
 */
using System.Text;
using Ambrix.XMultilanguage;
using Engine;
using Engine.UI;

namespace VoskEngine;

/// <summary>A tween that changes the color of a UI element.</summary>
[ScriptApi]
public sealed class GraphicColorEntity : TweenEntity
{
    public Color StartValue;
    public Color EndValue;
    /// <summary>
    /// Apply uses this and not EndValue. To redirect a running tween, change both, or the color
    /// jumps at the end.
    /// </summary>
    public Color DifferenceValue;
    public Graphic? TargetObj;

    internal GraphicColorEntity(Graphic target, Color end)
    {
        (TweenEnum, TargetObj, StartValue, EndValue) = (TweenEnum.GraphicColor, target, target.color, end);
        DifferenceValue = end - StartValue;
    }

    /// <summary>
    /// Apply and ApplyEnd use the target without a check, so this must be true before they are
    /// called.
    /// </summary>
    internal override bool HasTarget => TargetObj.Exists();

    internal override void Apply(float progress) => TargetObj!.color = StartValue + DifferenceValue * progress;

    /// <summary>
    /// Writes the stored end value, because start plus difference can be slightly off through
    /// rounding.
    /// </summary>
    internal override void ApplyEnd() => TargetObj!.color = EndValue;
}

/// <summary>A tween that fades a group of UI elements in or out.</summary>
[ScriptApi]
public sealed class CanvasGroupEntity : TweenEntity
{
    public float StartValue;
    public float EndValue;
    public float DifferenceValue;
    public CanvasGroup? TargetObj;

    internal CanvasGroupEntity(CanvasGroup target, float end)
    {
        (TweenEnum, TargetObj, StartValue, EndValue) = (TweenEnum.CanvasGroupAlpha, target, target.alpha, end);
        DifferenceValue = end - StartValue;
    }

    internal override bool HasTarget => TargetObj.Exists();

    /// <summary>
    /// From alpha 1 to 0.2 the difference is -0.8, so a progress of 0.5 gives 0.6.
    /// </summary>
    internal override void Apply(float progress) => TargetObj!.alpha = StartValue + DifferenceValue * progress;

    internal override void ApplyEnd() => TargetObj!.alpha = EndValue;
}

/// <summary>A tween that changes the fill amount of an image.</summary>
[ScriptApi]
public sealed class ImageFillAmountEntity : TweenEntity
{
    public float StartValue;
    public float EndValue;
    public float DifferenceValue;
    public Image? TargetObj;

    internal ImageFillAmountEntity(Image target, float end)
    {
        (TweenEnum, TargetObj, StartValue, EndValue) = (TweenEnum.ImageFillAmount, target, target.fillAmount, end);
        DifferenceValue = end - StartValue;
    }

    internal override bool HasTarget => TargetObj.Exists();

    internal override void Apply(float progress) => TargetObj!.fillAmount = StartValue + DifferenceValue * progress;

    internal override void ApplyEnd() => TargetObj!.fillAmount = EndValue;
}

/// <summary>A tween that makes a text appear letter by letter, at a constant speed.</summary>
[ScriptApi]
public sealed class TextMaskEntity : TweenEntity
{
    public float EndMaskProgress;
    public MultiLanguageText? TargetText;

    // Not used by the tween. Scripts can store values here.
    public StringBuilder TxtBuilder = new();
    public Queue<TextDataEntity>? EntityLst;

    /// <summary>
    /// The label's current MaskProgress is not read, so a partly visible text starts again from
    /// nothing.
    /// </summary>
    internal TextMaskEntity(MultiLanguageText target, float end) =>
        (TweenEnum, TargetText, EndMaskProgress) = (TweenEnum.TextMask, target, end);

    internal override bool HasTarget => TargetText.Exists();

    /// <summary>
    /// Ignores the eased parameter and uses the linear progress, which keeps the typing speed
    /// constant. With an end of 0.5, a quarter of the loop gives 0.125. A loop that runs backward
    /// hides the text again.
    /// </summary>
    internal override void Apply(float progress) => TargetText!.MaskProgress = GetProgress() * EndMaskProgress;

    internal override void ApplyEnd() => TargetText!.MaskProgress = EndMaskProgress;
}
