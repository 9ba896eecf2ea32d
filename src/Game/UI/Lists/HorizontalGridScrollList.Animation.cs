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
    public AnimationCurve OverAnimCurve = CreateDefaultCurve();

    /// <summary>The start position of the items, relative to their final positions.</summary>
    public Vector2 OverOffsetPos = new(0f, -50f);

    Routine? slideRoutine;

    /// <summary>
    /// Whether the animation has disabled the scroll view. It is stored, because a copy of the list does not continue the
    /// animation and must enable the scroll view itself.
    /// </summary>
    [Stored("isHeld")]
    bool isScrollingDisabled;

    public void PlayOverAnimation(float delay, float time, Vector2 offset, AnimationCurve? curve)
    {
        StopOverAnimation(isend: false);
        if (isActiveAndEnabled && scrollView.Exists() && usedItemCount > 0)
            slideRoutine = StartRoutine(SlideIn(delay, time, offset, curve));
    }

    /// <param name="isend">
    /// Whether all items are moved to their final positions. Otherwise items that are already moving finish their animation.
    /// </param>
    public void StopOverAnimation(bool isend)
    {
        if (slideRoutine is not null)
        {
            slideRoutine.Stop();
            EndOverAnimation();
        }
        if (!isend)
            return;
        foreach (ItemEntity item in itemEntities)
            SetItemAppearance(item, 1f, Vector2.zero);
    }

    IEnumerator SlideIn(float delay, float time, Vector2 offset, AnimationCurve? curve)
    {
        SetScrollingDisabled(true);
        ItemEntity[] items = [.. itemEntities.Take(usedItemCount)];
        foreach (ItemEntity item in items)
        {
            SetItemAppearance(item, 0f, offset);
            item.IsSliding = true;
        }
        double startTime = Time.unscaledTime;
        for (int startedCount = 0; startedCount < items.Length; )
        {
            double dueCount = (Time.unscaledTime - startTime) / Math.Max(delay, float.Epsilon);
            for (; startedCount < items.Length && startedCount <= dueCount; startedCount++)
            {
                TweenEntity? fade = VoskTween.DoCanvasGroupAlpha(items[startedCount].ItemCanvasGroup, 1f, time);
                items[startedCount].SlideTween = VoskTween.DoMoveAnchoredPos(
                    items[startedCount].Rect,
                    items[startedCount].StartOffsetPos,
                    time
                );
                foreach (TweenEntity? tween in (ReadOnlySpan<TweenEntity?>)[fade, items[startedCount].SlideTween])
                    if (tween is not null)
                        (tween.AnimationCurve, tween.TimeUnScaled) = (curve, true);
            }
            yield return null;
        }
        for (double endTime = Time.unscaledTime + time; Time.unscaledTime < endTime; )
            yield return null;
        EndOverAnimation();
    }

    void EndOverAnimation()
    {
        slideRoutine = null;
        foreach (ItemEntity item in itemEntities)
        {
            // Show the items whose animation has not started yet.
            if (item is { IsSliding: true, SlideTween: null })
                SetItemAppearance(item, 1f, Vector2.zero);
            (item.IsSliding, item.SlideTween) = (false, null);
        }
        SetScrollingDisabled(false);
    }

    void SetScrollingDisabled(bool isDisabled)
    {
        isScrollingDisabled = isDisabled;
        if (scrollView.Exists())
            scrollView.enabled = !isDisabled;
    }

    static void SetItemAppearance(ItemEntity item, float alpha, Vector2 offset)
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
    static AnimationCurve CreateDefaultCurve()
    {
        const int LastKey = 14;
        return new([.. Enumerable.Range(0, LastKey + 1).Select(GetKey)]);

        static Keyframe GetKey(int k)
        {
            int from = Math.Max(k - 1, 0),
                to = Math.Min(k + 1, LastKey);
            float slope = (GetValue(to) - GetValue(from)) * LastKey / (to - from);
            return new((float)k / LastKey, GetValue(k), slope, slope);
        }

        static float GetValue(int k) => 1f - MathF.Pow(1f - (float)k / LastKey, 3f);
    }
}
