using System.Runtime.InteropServices;
using Ambrix;
using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// The game's own tweens, by which scripts set screens and things moving. A target has one tween of each kind; a new one takes the
/// place of that which is there, without a word to it.
/// </summary>
[ScriptApi]
public static partial class VoskTween
{
    /// <summary>The key of the next tween without a target.</summary>
    public static int CustomIndex;

    static readonly Dictionary<TweenEnum, Dictionary<int, TweenEntity>> _TweenDic = [];
    static readonly Queue<TweenCallBack> _TweenCallBackQueue = [];
    static readonly Queue<TweenEntity> _CloseQueue = [];

    /// <summary>Those that are there when a frame comes. What is started meanwhile waits for the next one.</summary>
    static readonly List<TweenEntity> due = [];

    /// <summary>Only waits.</summary>
    public static TweenEntity? DoCustom(float delayed)
    {
        if (HotFix.Replaces(576, out TweenEntity? result, delayed))
            return result;
        var entity = new TweenEntity();
        entity.InitTime(delayed);
        return Register(entity, CustomIndex++);
    }

    /// <summary>Moves all tweens on, once a frame. Their callbacks come after all have moved.</summary>
    public static void UpdateTween()
    {
        if (HotFix.Replaces(604))
            return;
        due.Clear();
        foreach (Dictionary<int, TweenEntity> kind in _TweenDic.Values)
            due.AddRange(kind.Values);
        foreach (TweenEntity entity in CollectionsMarshal.AsSpan(due))
        {
            if (!entity.IsRegistered)
                continue;
            try
            {
                bool isOver = Update(entity);
                // First, since its callbacks go with it when another tween follows on the same target.
                if (entity.OnUpdate is not null)
                    _TweenCallBackQueue.Enqueue(entity.OnUpdate);
                if (isOver)
                    EndLoop(entity);
            }
            catch (Exception e)
            {
                XLog.Error($"{e.Message}\n{e.StackTrace}");
                _CloseQueue.Enqueue(entity);
            }
        }
        while (_CloseQueue.TryDequeue(out TweenEntity? ended))
            if (ended.IsRegistered)
                StopTween(ended);
        while (_TweenCallBackQueue.TryDequeue(out TweenCallBack? call))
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

    /// <summary>Ends the tween that runs in the place of this one.</summary>
    public static void StopTween(TweenEntity entity)
    {
        if (HotFix.Replaces(605, entity))
            return;
        Remove(entity.TweenEnum, entity.Key);
    }

    /// <summary>Ends a target's tween of one kind where it is. Nobody is told.</summary>
    public static void StopIndexTween(TweenEnum tweenEnum, int key)
    {
        if (HotFix.Replaces(606, tweenEnum, key))
            return;
        Remove(tweenEnum, key);
    }

    /// <summary>A curve from six numbers for each key: time, value, the slopes before and after it, and their weights.</summary>
    public static AnimationCurve GetAnimationCurve(float[] arr)
    {
        if (HotFix.Replaces(607, out AnimationCurve result, arr))
            return result;
        if (arr.Length % 6 != 0)
            throw new ArgumentOutOfRangeException(nameof(arr), arr.Length, "a key has six numbers");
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
        // It moves the tweens on, and scripts may not have asked for it yet.
        _ = ResourceManager.Instance;
        entity.Key = key;
        Remove(entity.TweenEnum, key);
        if (!_TweenDic.TryGetValue(entity.TweenEnum, out Dictionary<int, TweenEntity>? kind))
            _TweenDic[entity.TweenEnum] = kind = [];
        kind[key] = entity;
        entity.IsRegistered = true;
        return entity;
    }

    static void Remove(TweenEnum kind, int key)
    {
        if (
            _TweenDic.TryGetValue(kind, out Dictionary<int, TweenEntity>? running) && running.Remove(key, out TweenEntity? entity)
        )
            entity.End();
    }

    static void EndLoop(TweenEntity entity)
    {
        entity.LoopCount--;
        // One without an end would go on for nobody.
        if (entity.LoopCount < 0 && !entity.HasTarget)
            _CloseQueue.Enqueue(entity);
        else if (entity.LoopCount != 0)
            entity.InitTime(entity.DelaydTime);
        else
        {
            _CloseQueue.Enqueue(entity);
            entity.Finish();
        }
    }
}
