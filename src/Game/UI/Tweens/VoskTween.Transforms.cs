/*
 * Starts tweens that move, rotate, scale or resize a transform. The methods differ in the
 * TweenEnum they give to one of two shared entity classes, and that value decides both the
 * dictionary in which Register stores the tween and the method that Update calls for it. Start
 * keys the tween by the transform's instance ID, so a new tween ends a running one of the same
 * type on that transform.
 */
using Engine;
using Engine.UI;
using ScriptHost;

namespace VoskEngine;

// Tweens that change transforms. Each method starts a tween from the current value of the target. It returns null if the target
// was destroyed.
public static partial class VoskTween
{
    public static TransformEntity? DoMovePos(Transform? transform, Vector3 endpos, float delayed)
    {
        if (HotFix.Replaces(594, out TransformEntity? result, transform, endpos, delayed))
            return result;
        // The entity is built before Start removes a running Position tween, which stops wherever
        // it is and does not jump to its end.
        return transform.Exists() ? Start<TransformEntity>(new(TweenEnum.Position, transform, endpos), transform, delayed) : null;
    }

    public static TransformEntity? DoMoveLocalPos(Transform? transform, Vector3 endpos, float delayed)
    {
        if (HotFix.Replaces(596, out TransformEntity? result, transform, endpos, delayed))
            return result;
        // LocalPosition is a type of its own, so this neither stops nor replaces a Position tween
        // on the same transform.
        return transform.Exists()
            ? Start<TransformEntity>(new(TweenEnum.LocalPosition, transform, endpos), transform, delayed)
            : null;
    }

    public static TransformEntity? DoEuler(Transform? transform, Vector3 endeuler, float delayed)
    {
        if (HotFix.Replaces(578, out TransformEntity? result, transform, endeuler, delayed))
            return result;
        return transform.Exists() ? Start<TransformEntity>(new(TweenEnum.Euler, transform, endeuler), transform, delayed) : null;
    }

    public static TransformEntity? DoLocalEuler(Transform? transform, Vector3 endeuler, float delayed)
    {
        if (HotFix.Replaces(580, out TransformEntity? result, transform, endeuler, delayed))
            return result;
        // StopIndexTween must be given LocalEuler to stop this tween; Euler with the same key
        // leaves it running.
        return transform.Exists()
            ? Start<TransformEntity>(new(TweenEnum.LocalEuler, transform, endeuler), transform, delayed)
            : null;
    }

    public static TransformEntity? DoLocalScale(Transform? transform, Vector3 endscale, float delayed)
    {
        if (HotFix.Replaces(602, out TransformEntity? result, transform, endscale, delayed))
            return result;
        return transform.Exists()
            ? Start<TransformEntity>(new(TweenEnum.LocalScale, transform, endscale), transform, delayed)
            : null;
    }

    public static RectTransformEntity? DoMoveAnchoredPos(RectTransform? transform, Vector2 endpos, float delayed)
    {
        if (HotFix.Replaces(598, out RectTransformEntity? result, transform, endpos, delayed))
            return result;
        // RectTransformEntity serves only AnchoredPosition and SizeDelta, and Update casts to it
        // for just these two values.
        return transform.Exists()
            ? Start<RectTransformEntity>(new(TweenEnum.AnchoredPosition, transform, endpos), transform, delayed)
            : null;
    }

    public static RectTransformEntity? DoSizeDelta(RectTransform? transform, Vector3 endpos, float delayed)
    {
        if (HotFix.Replaces(600, out RectTransformEntity? result, transform, endpos, delayed))
            return result;
        return transform.Exists()
            ? Start<RectTransformEntity>(new(TweenEnum.SizeDelta, transform, endpos), transform, delayed)
            : null;
    }
}
