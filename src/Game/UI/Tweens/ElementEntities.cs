using System.Text;
using Ambrix.XMultilanguage;
using Engine;
using Engine.UI;

namespace VoskEngine;

/// <summary>Changes the colour of an element of the UI.</summary>
[ScriptApi]
public sealed class GraphicColorEntity : TweenEntity
{
    public Color StartValue;
    public Color EndValue;
    public Color DifferenceValue;
    public Graphic? TargetObj;

    internal GraphicColorEntity(Graphic target, Color end)
    {
        (TweenEnum, TargetObj, StartValue, EndValue) = (TweenEnum.GraphicColor, target, target.color, end);
        DifferenceValue = end - StartValue;
    }

    internal override bool HasTarget => TargetObj.Exists();

    internal override void Show(float part) => TargetObj!.color = StartValue + DifferenceValue * part;

    internal override void ShowEnd() => TargetObj!.color = EndValue;
}

/// <summary>Fades a group of elements.</summary>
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

    internal override void Show(float part) => TargetObj!.alpha = StartValue + DifferenceValue * part;

    internal override void ShowEnd() => TargetObj!.alpha = EndValue;
}

/// <summary>Fills an image.</summary>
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

    internal override void Show(float part) => TargetObj!.fillAmount = StartValue + DifferenceValue * part;

    internal override void ShowEnd() => TargetObj!.fillAmount = EndValue;
}

/// <summary>Lets a text appear from its beginning, evenly.</summary>
[ScriptApi]
public sealed class TextMaskEntity : TweenEntity
{
    public float EndMaskProgress;
    public MultiLanguageText? TargetText;

    // Free for scripts.
    public StringBuilder TxtBuilder = new();
    public Queue<TextDataEntity>? EntityLst;

    internal TextMaskEntity(MultiLanguageText target, float end) =>
        (TweenEnum, TargetText, EndMaskProgress) = (TweenEnum.TextMask, target, end);

    internal override bool HasTarget => TargetText.Exists();

    internal override void Show(float part) => TargetText!.MaskProgress = GetProgress() * EndMaskProgress;

    internal override void ShowEnd() => TargetText!.MaskProgress = EndMaskProgress;
}
