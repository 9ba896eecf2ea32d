using Engine;
using Engine.Playables;

namespace VoskEngine.Animations;

/// <summary>
/// Plays a section of an animation clip, either in a loop or once. A clip that does not loop keeps its last pose and then calls a
/// callback. Start and end are fractions of the clip's length.
/// </summary>
public sealed class FlexibleClipPlayableBehaviour : PlayableBehaviour
{
    double _startRate;
    double _endRate = 1;
    double _playSpeed = 1;
    bool _needLoop;
    double _clipLength = 1;
    Playable _playable = null!;
    ClipPlayable? _clipPlayable;
    AnimationClip? _clip;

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
        var made = new ScriptPlayable<FlexibleClipPlayableBehaviour>(graph, new(), 1);
        made.behaviour._playable = made;
        made.behaviour.SetClip(clip, start, end, speed, needLoop, false);
        return made;
    }

    /// <summary>Replaces the clip.</summary>
    /// <param name="applyRootMotion">Not used. Clips do not move the character.</param>
    public void SetClip(AnimationClip? clip, double start, double end, double speed, bool needLoop, bool applyRootMotion)
    {
        Reset();
        if (!clip.Exists())
            return;
        (_clip, _clipLength) = (clip, clip.length);
        SetNeedLoopInternal(needLoop);
        SetPlayRangeInternal(start, end);
        SetPlaySpeed(speed);
        _clipPlayable = new(_playable.graph, clip)
        {
            time = _clipLength * start,
            isLooping = needLoop,
            range = (_clipLength * _startRate, _clipLength * _endRate),
        };
        _playable.Connect(0, _clipPlayable, 1f);
    }

    public void Reset()
    {
        SetNeedLoopInternal(false);
        SetPlaySpeed(1);
        (_startRate, _endRate, _clipLength) = (0, 1, 1);
        DestroyClip();
    }

    public void SetPlaySpeed(double speed) => _playable.speed = _playSpeed = speed;

    /// <summary>Sets the time to the position that the clip would have reached after the given number of seconds.</summary>
    public void SetPassedTime(double time)
    {
        if (_clipPlayable is not null)
            _clipPlayable.time = Wrapped(_playSpeed * time / _clipLength);
    }

    public void SetEndCallback(Action? cb) => _endCallback = cb;

    public double GetPlayStart() => _startRate;

    public double GetPlayEnd() => _endRate;

    public double GetPlaySpeed() => _playSpeed;

    public double GetClipLength() => _clipLength;

    public AnimationClip? GetClip() => _clip;

    public bool IsNull() => _clip is null;

    public override void PrepareFrame(Playable playable)
    {
        if (_clipPlayable is null || _clip is null)
            return;
        double end = _clipLength * _endRate;
        if (_clipPlayable.time < end)
            return;
        if (_needLoop)
        {
            _clipPlayable.time = Wrapped((_clipPlayable.time - end) / _clipLength);
            return;
        }
        _clipPlayable.time = end;
        // The callback may set another callback for the next clip.
        var called = _endCallback;
        _endCallback = null;
        called?.Invoke();
    }

    /// <summary>
    /// Releases the callback. Script functions often reference the playable, which could then never be collected.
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
        (_startRate, _endRate) = (start, end);
    }

    void SetNeedLoopInternal(bool needLoop) => _needLoop = needLoop;

    /// <summary>
    /// Returns the clip time in seconds for an offset from the start of the section. Offsets beyond the end continue at the
    /// start.
    /// </summary>
    double Wrapped(double rate)
    {
        double range = _endRate - _startRate;
        return (_startRate + (range > 0 && double.IsFinite(rate) ? rate % range : 0)) * _clipLength;
    }

    void DestroyClip()
    {
        if (_clip is null)
            return;
        _playable.Disconnect(0);
        _clipPlayable?.Destroy();
        (_clip, _clipPlayable) = (null, null);
    }
}
