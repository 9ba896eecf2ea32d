/*
 * Advances registered tweens by one frame. UpdateTween calls Update for each, which picks a method
 * by TweenEnum; that method lets its own hook replace the work and otherwise relies on
 * UpdateValue, except for text, which has separate logic. A true result makes UpdateTween call
 * EndLoop, which lowers LoopCount and then restarts or finishes the tween. Completion callbacks
 * are only queued here and run after all tweens have been updated.
 */
using ScriptHost;

namespace VoskEngine;

// The methods that update each type of tween once per frame. They return whether the current loop has ended.
public static partial class VoskTween
{
    /// <summary>
    /// The casts rely on each entity carrying a TweenEnum that fits its class. A mismatch throws
    /// InvalidCastException, which UpdateTween logs before it ends the tween. A type without a case
    /// returns false on every frame, so its tween would stay registered until it is stopped; a new
    /// enum value therefore needs a case here.
    /// </summary>
    static bool Update(TweenEntity entity) =>
        entity.TweenEnum switch
        {
            TweenEnum.Position => UpdateMovePos((TransformEntity)entity),
            TweenEnum.LocalPosition => UpdateMoveLocalPos((TransformEntity)entity),
            TweenEnum.Euler => UpdateEuler((TransformEntity)entity),
            TweenEnum.LocalEuler => UpdateLocalEuler((TransformEntity)entity),
            TweenEnum.LocalScale => UpdateLocalScale((TransformEntity)entity),
            TweenEnum.Text => UpdateText((TextEntity)entity),
            TweenEnum.TextMask => UpdateTextMask((TextMaskEntity)entity),
            TweenEnum.GraphicColor => UpdateGraphicColor((GraphicColorEntity)entity),
            TweenEnum.CanvasGroupAlpha => UpdateCanvasGroupAlpha((CanvasGroupEntity)entity),
            TweenEnum.AnchoredPosition => UpdateMoveAnchoredPos((RectTransformEntity)entity),
            TweenEnum.SizeDelta => UpdateSizeDelta((RectTransformEntity)entity),
            TweenEnum.ImageFillAmount => UpdateImageFillAmount((ImageFillAmountEntity)entity),
            TweenEnum.MaterialColor => UpdateMaterialColor((MaterialColorEntity)entity),
            TweenEnum.MaterialVector => UpdateMaterialVector((MaterialVectorEntity)entity),
            TweenEnum.MaterialFloat => UpdateMaterialFloat((MaterialFloatEntity)entity),
            TweenEnum.Custom => UpdateCustom(entity),
            _ => false,
        };

    public static bool UpdateMovePos(TransformEntity entity)
    {
        // A replacement bypasses UpdateValue, so its result alone decides whether the loop ends,
        // and CompleteCallBack is not queued here.
        if (HotFix.Replaces(595, out bool result, entity))
            return result;
        return UpdateValue(entity);
    }

    public static bool UpdateMoveLocalPos(TransformEntity entity)
    {
        if (HotFix.Replaces(597, out bool result, entity))
            return result;
        return UpdateValue(entity);
    }

    public static bool UpdateEuler(TransformEntity entity)
    {
        if (HotFix.Replaces(579, out bool result, entity))
            return result;
        return UpdateValue(entity);
    }

    public static bool UpdateLocalEuler(TransformEntity entity)
    {
        if (HotFix.Replaces(581, out bool result, entity))
            return result;
        return UpdateValue(entity);
    }

    public static bool UpdateLocalScale(TransformEntity entity)
    {
        if (HotFix.Replaces(603, out bool result, entity))
            return result;
        return UpdateValue(entity);
    }

    public static bool UpdateTextMask(TextMaskEntity entity)
    {
        if (HotFix.Replaces(611, out bool result, entity))
            return result;
        // UpdateValue calls ApplyEnd only in the last loop, so the call below covers the earlier
        // ones. HasTarget is checked again because UpdateValue also returns true when the target
        // is gone.
        bool isOver = UpdateValue(entity);
        // The text is fully visible at the end of each loop.
        if (isOver && entity.HasTarget)
            entity.ApplyEnd();
        return isOver;
    }

    public static bool UpdateGraphicColor(GraphicColorEntity entity)
    {
        if (HotFix.Replaces(585, out bool result, entity))
            return result;
        return UpdateValue(entity);
    }

    public static bool UpdateCanvasGroupAlpha(CanvasGroupEntity entity)
    {
        if (HotFix.Replaces(575, out bool result, entity))
            return result;
        return UpdateValue(entity);
    }

    public static bool UpdateMoveAnchoredPos(RectTransformEntity entity)
    {
        if (HotFix.Replaces(599, out bool result, entity))
            return result;
        return UpdateValue(entity);
    }

    public static bool UpdateSizeDelta(RectTransformEntity entity)
    {
        if (HotFix.Replaces(601, out bool result, entity))
            return result;
        return UpdateValue(entity);
    }

    public static bool UpdateImageFillAmount(ImageFillAmountEntity entity)
    {
        if (HotFix.Replaces(587, out bool result, entity))
            return result;
        return UpdateValue(entity);
    }

    public static bool UpdateMaterialColor(MaterialColorEntity entity)
    {
        if (HotFix.Replaces(589, out bool result, entity))
            return result;
        return UpdateValue(entity);
    }

    public static bool UpdateMaterialVector(MaterialVectorEntity entity)
    {
        if (HotFix.Replaces(591, out bool result, entity))
            return result;
        return UpdateValue(entity);
    }

    public static bool UpdateMaterialFloat(MaterialFloatEntity entity)
    {
        if (HotFix.Replaces(593, out bool result, entity))
            return result;
        return UpdateValue(entity);
    }

    public static bool UpdateCustom(TweenEntity entity)
    {
        if (HotFix.Replaces(577, out bool result, entity))
            return result;
        // This receives the plain TweenEntity from DoCustom, whose waiting time and completion
        // callback are handled by the same steps as for tweens with a target.
        return UpdateValue(entity);
    }

    static bool UpdateValue(TweenEntity entity)
    {
        // Ends the loop without queuing the callback. EndLoop stops an endless tween at once,
        // while a finite one uses up one loop per frame: with LoopCount 3 it finishes at the third
        // update.
        if (!entity.HasTarget)
            return true;
        if (!entity.IsEndTime())
        {
            entity.Apply(entity.GetCurveValue());
            return false;
        }
        // EndLoop lowers the count only after this method returns, so 1 means the last loop. With
        // LoopCount 3, the ends reached at 3 and 2 skip ApplyEnd and the tween starts over.
        if (entity.LoopCount == 1)
            entity.ApplyEnd();
        // This happens at the end of each loop, so three loops queue the callback three times. It
        // is queued ahead of the OnUpdate callback of the same frame.
        if (entity.CompleteCallBack is not null)
            pendingCallbacks.Enqueue(entity.CompleteCallBack);
        return true;
    }
}
