/*
 * Starts tweens on UI elements. Each method first asks HotFix.Replaces for a replacement result,
 * and otherwise builds an entity for an existing target and passes it to Start, which sets its
 * time and registers it under the target's instance ID. UpdateTween then advances it through the
 * matching method chosen by Update.
 */
using Ambrix.XMultilanguage;
using Engine;
using Engine.UI;
using ScriptHost;

namespace VoskEngine;

// Tweens that change the appearance of UI elements.
public static partial class VoskTween
{
    public static TextMaskEntity? DoMaskText(MultiLanguageText? text, float maskprogress, float delayed)
    {
        if (HotFix.Replaces(610, out TextMaskEntity? result, text, maskprogress, delayed))
            return result;
        // Without a target nothing is registered and the result is null, so callers must check it
        // before they set loops or callbacks.
        return text.Exists() ? Start<TextMaskEntity>(new(text, maskprogress), text, delayed) : null;
    }

    public static GraphicColorEntity? DoUIColor(Graphic? graphic, Color endvalue, float delayed)
    {
        if (HotFix.Replaces(584, out GraphicColorEntity? result, graphic, endvalue, delayed))
            return result;
        return graphic.Exists() ? Start<GraphicColorEntity>(new(graphic, endvalue), graphic, delayed) : null;
    }

    public static CanvasGroupEntity? DoCanvasGroupAlpha(CanvasGroup? group, float endvalue, float delayed)
    {
        if (HotFix.Replaces(574, out CanvasGroupEntity? result, group, endvalue, delayed))
            return result;
        return group.Exists() ? Start<CanvasGroupEntity>(new(group, endvalue), group, delayed) : null;
    }

    public static ImageFillAmountEntity? DoImageFillAmount(Image? image, float endvalue, float delayed)
    {
        if (HotFix.Replaces(586, out ImageFillAmountEntity? result, image, endvalue, delayed))
            return result;
        return image.Exists() ? Start<ImageFillAmountEntity>(new(image, endvalue), image, delayed) : null;
    }

    public static GraphicColorEntity? DoImageColor(Image? image, Color endvalue, float delayed)
    {
        if (HotFix.Replaces(582, out GraphicColorEntity? result, image, endvalue, delayed))
            return result;
        // Goes through DoUIColor, so hook 584 can still replace the result when hook 582 does not,
        // and a tween started by DoUIColor on the same image is replaced.
        return DoUIColor(image, endvalue, delayed);
    }

    public static GraphicColorEntity? DoRawImageColor(RawImage? image, Color endvalue, float delayed)
    {
        if (HotFix.Replaces(583, out GraphicColorEntity? result, image, endvalue, delayed))
            return result;
        return DoUIColor(image, endvalue, delayed);
    }
}
