using System.Collections;
using Engine;
using VoskEngine;

// The animation in which the items slide in one after the other. It uses unscaled time, so it also runs while the game is paused.
// The list cannot be scrolled during the animation.
public sealed partial class HorizontalGridScrollList
{
    /// <summary>Whether the items slide in each time the number of entries is set.</summary>
    public bool IsAutoOver;

    /// <summary>The delay between the starts of two items, in seconds.</summary>
    public float OverDelay = 0.016f;

    /// <summary>The duration of the animation of one item, in seconds.</summary>
    public float OverSustain = 0.18f;
    public AnimationCurve OverAnimCurve = SlowingDown();

    /// <summary>The start position of the items, relative to their final positions.</summary>
    public Vector2 OverOffsetPos = new(0f, -50f);

    Routine? _OverAnimationCoroutine;

    /// <summary>
    /// Whether the animation has disabled the scroll view. It is stored, because a copy of the list does not continue the
    /// animation and must enable the scroll view itself.
    /// </summary>
    [Stored]
    bool isHeld;

    public void PlayOverAnimation(float delay, float time, Vector2 offset, AnimationCurve? curve)
    {
        StopOverAnimation(isend: false);
        if (isActiveAndEnabled && _CurrScrollRect.Exists() && _MaxItemLen > 0)
            _OverAnimationCoroutine = StartRoutine(SlideIn(delay, time, offset, curve));
    }

    /// <param name="isend">
    /// Whether all items are moved to their final positions. Otherwise items that are already moving finish their animation.
    /// </param>
    public void StopOverAnimation(bool isend)
    {
        if (_OverAnimationCoroutine is not null)
        {
            _OverAnimationCoroutine.Stop();
            EndOverAnimation();
        }
        if (!isend)
            return;
        foreach (ItemEntity item in _ItemTansList)
            Put(item, 1f, Vector2.zero);
    }

    IEnumerator SlideIn(float delay, float time, Vector2 offset, AnimationCurve? curve)
    {
        Hold(true);
        ItemEntity[] items = [.. _ItemTansList.Take(_MaxItemLen)];
        foreach (ItemEntity item in items)
        {
            Put(item, 0f, offset);
            item.IsSliding = true;
        }
        double start = Time.unscaledTime;
        for (int begun = 0; begun < items.Length; )
        {
            double due = (Time.unscaledTime - start) / Math.Max(delay, float.Epsilon);
            for (; begun < items.Length && begun <= due; begun++)
            {
                TweenEntity? fade = VoskTween.DoCanvasGroupAlpha(items[begun].ItemCanvasGroup, 1f, time);
                items[begun].Slide = VoskTween.DoMoveAnchoredPos(items[begun].Rect, items[begun].StartOffsetPos, time);
                foreach (TweenEntity? tween in (ReadOnlySpan<TweenEntity?>)[fade, items[begun].Slide])
                    if (tween is not null)
                        (tween.AnimationCurve, tween.TimeUnScaled) = (curve, true);
            }
            yield return null;
        }
        for (double end = Time.unscaledTime + time; Time.unscaledTime < end; )
            yield return null;
        EndOverAnimation();
    }

    void EndOverAnimation()
    {
        _OverAnimationCoroutine = null;
        foreach (ItemEntity item in _ItemTansList)
        {
            // Show the items whose animation has not started yet.
            if (item is { IsSliding: true, Slide: null })
                Put(item, 1f, Vector2.zero);
            (item.IsSliding, item.Slide) = (false, null);
        }
        Hold(false);
    }

    void Hold(bool held)
    {
        isHeld = held;
        if (_CurrScrollRect.Exists())
            _CurrScrollRect.enabled = !held;
    }

    static void Put(ItemEntity item, float alpha, Vector2 offset)
    {
        if (!item.Rect.Exists())
            return;
        VoskTween.StopIndexTween(TweenEnum.AnchoredPosition, item.Rect.GetInstanceID());
        item.Rect.anchoredPosition = item.StartOffsetPos + offset;
        if (!item.ItemCanvasGroup.Exists())
            return;
        VoskTween.StopIndexTween(TweenEnum.CanvasGroupAlpha, item.ItemCanvasGroup.GetInstanceID());
        item.ItemCanvasGroup.alpha = alpha;
    }

    /// <summary>Returns the default curve, which slows down: the remaining distance is the cube of the remaining time.</summary>
    static AnimationCurve SlowingDown()
    {
        const int Last = 14;
        return new([.. Enumerable.Range(0, Last + 1).Select(KeyAt)]);

        static Keyframe KeyAt(int k)
        {
            int from = Math.Max(k - 1, 0),
                to = Math.Min(k + 1, Last);
            float slope = (ValueAt(to) - ValueAt(from)) * Last / (to - from);
            return new((float)k / Last, ValueAt(k), slope, slope);
        }

        static float ValueAt(int k) => 1f - MathF.Pow(1f - (float)k / Last, 3f);
    }
}
