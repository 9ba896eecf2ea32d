using System.Runtime.InteropServices;
using Ambrix;
using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Starts and updates tweens, with which scripts animate objects, UI elements and materials. Each target has at most one tween of
/// each type. A new tween replaces the running one without calling its callbacks.
/// </summary>
[ScriptApi]
public static partial class VoskTween
{
    /// <summary>The key of the next tween without a target.</summary>
    public static int CustomIndex;

    static readonly Dictionary<TweenEnum, Dictionary<int, TweenEntity>> tweensByType = [];
    static readonly Queue<TweenCallBack> pendingCallbacks = [];
    static readonly Queue<TweenEntity> endedTweens = [];

    /// <summary>
    /// The tweens that are updated in the current frame. Tweens that start during the update wait for the next frame.
    /// </summary>
    static readonly List<TweenEntity> activeTweens = [];

    /// <summary>Starts a tween that only waits, for example to call a callback after a delay in seconds.</summary>
    public static TweenEntity? DoCustom(float delayed)
    {
        if (HotFix.Replaces(576, out TweenEntity? result, delayed))
            return result;
        var entity = new TweenEntity();
        entity.InitTime(delayed);
        return Register(entity, CustomIndex++);
    }

    /// <summary>
    /// Updates all tweens. The <see cref="ResourceManager"/> calls this method once per frame. Callbacks run after all tweens
    /// have been updated.
    /// </summary>
    public static void UpdateTween()
    {
        if (HotFix.Replaces(604))
            return;
        activeTweens.Clear();
        foreach (Dictionary<int, TweenEntity> tweens in tweensByType.Values)
            activeTweens.AddRange(tweens.Values);
        foreach (TweenEntity entity in CollectionsMarshal.AsSpan(activeTweens))
        {
            if (!entity.IsRegistered)
                continue;
            try
            {
                bool isOver = Update(entity);
                // Queue this callback first: it is removed if another tween for the same target follows.
                if (entity.OnUpdate is not null)
                    pendingCallbacks.Enqueue(entity.OnUpdate);
                if (isOver)
                    EndLoop(entity);
            }
            catch (Exception e)
            {
                XLog.Error($"{e.Message}\n{e.StackTrace}");
                endedTweens.Enqueue(entity);
            }
        }
        while (endedTweens.TryDequeue(out TweenEntity? endedTween))
            if (endedTween.IsRegistered)
                StopTween(endedTween);
        while (pendingCallbacks.TryDequeue(out TweenCallBack? call))
        {
            try
            {
                call();
            }
            catch (Exception e)
            {
                XLog.Error($"{e.Message}\n{e.StackTrace}");
            }
        }
    }

    /// <summary>Stops the running tween that has the same type and target as <paramref name="entity"/>.</summary>
    public static void StopTween(TweenEntity entity)
    {
        if (HotFix.Replaces(605, entity))
            return;
        Remove(entity.TweenEnum, entity.Key);
    }

    /// <summary>
    /// Stops a target's tween of one type at its current value, without calling callbacks. <paramref name="key"/> is the instance
    /// ID of the target.
    /// </summary>
    public static void StopIndexTween(TweenEnum tweenEnum, int key)
    {
        if (HotFix.Replaces(606, tweenEnum, key))
            return;
        Remove(tweenEnum, key);
    }

    /// <summary>
    /// Creates a curve from six numbers for each key: time, value, incoming slope, outgoing slope, incoming weight and outgoing
    /// weight.
    /// </summary>
    public static AnimationCurve GetAnimationCurve(float[] arr)
    {
        if (HotFix.Replaces(607, out AnimationCurve result, arr))
            return result;
        if (arr.Length % 6 != 0)
            throw new ArgumentOutOfRangeException(
                nameof(arr),
                arr.Length,
                "The length must be a multiple of 6: each key needs six numbers."
            );
        return new([.. arr.Chunk(6).Select(key => new Keyframe(key[0], key[1], key[2], key[3], key[4], key[5]))]);
    }

    static T Start<T>(T entity, Engine.Object target, float delayed)
        where T : TweenEntity
    {
        entity.InitTime(delayed);
        return Register(entity, target.GetInstanceID());
    }

    static T Register<T>(T entity, int key)
        where T : TweenEntity
    {
        // The resource manager updates the tweens, and scripts may not have created it yet.
        _ = ResourceManager.Instance;
        entity.Key = key;
        Remove(entity.TweenEnum, key);
        if (!tweensByType.TryGetValue(entity.TweenEnum, out Dictionary<int, TweenEntity>? tweens))
            tweensByType[entity.TweenEnum] = tweens = [];
        tweens[key] = entity;
        entity.IsRegistered = true;
        return entity;
    }

    static void Remove(TweenEnum type, int key)
    {
        if (
            tweensByType.TryGetValue(type, out Dictionary<int, TweenEntity>? tweens)
            && tweens.Remove(key, out TweenEntity? entity)
        )
            entity.MarkEnded();
    }

    static void EndLoop(TweenEntity entity)
    {
        entity.LoopCount--;
        // Stop an endless tween whose target was destroyed.
        if (entity.LoopCount < 0 && !entity.HasTarget)
            endedTweens.Enqueue(entity);
        else if (entity.LoopCount != 0)
            entity.InitTime(entity.DelaydTime);
        else
        {
            endedTweens.Enqueue(entity);
            entity.Finish();
        }
    }
}
