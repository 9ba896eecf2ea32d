using Engine;
using Engine.Playables;

namespace VoskEngine.Animations;

/// <summary>
/// Plays a section of an animation clip, either in a loop or once. A clip that does not loop keeps its last pose and then calls a
/// callback. Start and end are fractions of the clip's length.
/// </summary>
public sealed class FlexibleClipPlayableBehaviour : PlayableBehaviour
{
    double startFraction;
    double endFraction = 1;
    double playSpeed = 1;
    bool needLoop;
    double clipLength = 1;
    Playable playable = null!;
    ClipPlayable? clipPlayable;
    AnimationClip? clip;

    /// <summary>Gets the function that is called once, when a clip that does not loop has ended.</summary>
    public Action? _endCallback { get; private set; }

    public static ScriptPlayable<FlexibleClipPlayableBehaviour> Create(
        PlayableGraph graph,
        AnimationClip? clip,
        double start,
        double end,
        double speed,
        bool needLoop
    )
    {
        var playable = new ScriptPlayable<FlexibleClipPlayableBehaviour>(graph, new(), 1);
        playable.behaviour.playable = playable;
        playable.behaviour.SetClip(clip, start, end, speed, needLoop, false);
        return playable;
    }

    /// <summary>Replaces the clip.</summary>
    /// <param name="applyRootMotion">Not used. Clips do not move the character.</param>
    public void SetClip(AnimationClip? clip, double start, double end, double speed, bool needLoop, bool applyRootMotion)
    {
        Reset();
        if (!clip.Exists())
            return;
        (this.clip, clipLength) = (clip, clip.length);
        SetNeedLoopInternal(needLoop);
        SetPlayRangeInternal(start, end);
        SetPlaySpeed(speed);
        clipPlayable = new(playable.graph, clip)
        {
            time = clipLength * start,
            isLooping = needLoop,
            range = (clipLength * startFraction, clipLength * endFraction),
        };
        playable.Connect(0, clipPlayable, 1f);
    }

    public void Reset()
    {
        SetNeedLoopInternal(false);
        SetPlaySpeed(1);
        (startFraction, endFraction, clipLength) = (0, 1, 1);
        DestroyClip();
    }

    public void SetPlaySpeed(double speed) => playable.speed = playSpeed = speed;

    /// <summary>
    /// Sets the time to the position that the clip would have reached after the given number of seconds. After its end, a clip
    /// continues at the start, even if it does not loop.
    /// </summary>
    public void SetPassedTime(double time)
    {
        if (clipPlayable is not null)
            clipPlayable.time = WrapTime(playSpeed * time / clipLength);
    }

    public void SetEndCallback(Action? cb) => _endCallback = cb;

    public double GetPlayStart() => startFraction;

    public double GetPlayEnd() => endFraction;

    public double GetPlaySpeed() => playSpeed;

    public double GetClipLength() => clipLength;

    public AnimationClip? GetClip() => clip;

    public bool IsNull() => clip is null;

    public override void PrepareFrame(Playable playable)
    {
        if (clipPlayable is null || clip is null)
            return;
        double end = clipLength * endFraction;
        if (clipPlayable.time < end)
            return;
        if (needLoop)
        {
            clipPlayable.time = WrapTime((clipPlayable.time - end) / clipLength);
            return;
        }
        clipPlayable.time = end;
        // The callback may set another callback for the next clip.
        var callback = _endCallback;
        _endCallback = null;
        callback?.Invoke();
    }

    /// <summary>
    /// Releases the callback, because script functions often reference the playable and would keep it in memory.
    /// </summary>
    public override void OnPlayableDestroy(Playable playable) => _endCallback = null;

    void SetPlayRangeInternal(double start, double end)
    {
        if (end < 0)
        {
            Debug.LogWarning($"SetPlayRange, end rate must more than 0, will be replace as 0! You're end:{end} ");
            end = 0;
        }
        else if (end > 1)
        {
            Debug.LogWarning($"SetPlayRange, end rate must less than 1, will be replace as 1! You're end:{end}");
            end = 1;
        }
        if (start < 0)
        {
            Debug.LogWarning($"SetPlayRange, start rate must more than 0, will be replace as 0! You're start:{start} ");
            start = 0;
        }
        if (end < start)
        {
            Debug.LogWarning(
                $"SetPlayRange, start rate must less than end rate, will be replace as end rate! You're start:{start} end:{end}"
            );
            start = end;
        }
        (startFraction, endFraction) = (start, end);
    }

    void SetNeedLoopInternal(bool needLoop) => this.needLoop = needLoop;

    /// <summary>
    /// Returns the clip time in seconds for an offset from the start of the section, which is a fraction of the clip's length.
    /// Offsets beyond the end continue at the start.
    /// </summary>
    double WrapTime(double rate)
    {
        double range = endFraction - startFraction;
        return (startFraction + (range > 0 && double.IsFinite(rate) ? rate % range : 0)) * clipLength;
    }

    void DestroyClip()
    {
        if (clip is null)
            return;
        playable.Disconnect(0);
        clipPlayable?.Destroy();
        (clip, clipPlayable) = (null, null);
    }
}
