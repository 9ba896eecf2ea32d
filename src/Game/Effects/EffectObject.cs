using Engine;
using Interpreter.Binding;
using ScriptHost;
using VoskPallad;

namespace VoskEngine;

/// <summary>
/// A script's handle on an effect that it has put into a scene. One that does not loop ends by itself, others when they have been
/// stopped and have faded away. The script hears of the end and then destroys the effect, or plays it again.
/// </summary>
[ScriptApi]
public sealed partial class EffectObject
{
    const string FadeOut = "FadeOut";

    /// <summary>Somebody looks for its end.</summary>
    public bool isActive { get; set; } = true;

    /// <summary>It has ended, and nobody has played it again.</summary>
    public bool isEnd { get; set; }

    /// <summary>It goes on until it is stopped.</summary>
    public bool isLoop { get; set; }

    readonly SceneObject? _go;
    readonly EffectParticles? particles;
    readonly LineEffectComp[] _lineEffectComp = [];
    readonly int _effectID;
    readonly float _lifeTime;
    PyObject? _endCallback;
    bool _isPlaying;
    bool _isStop;

    /// <summary>Its end has been found and not been told yet.</summary>
    bool isDue;

    /// <summary>When it ends, after it has ceased to play; 0 while that is not known.</summary>
    double _endTime;

    /// <summary>What still has to report that it has faded out: lines, and a state of its animation.</summary>
    int _fadeOutCount;

    /// <summary>The animation that was asked to play the end.</summary>
    Animator? fading;

    /// <param name="isLine">Does not matter.</param>
    /// <param name="endCallback">Is called each time that the effect has ended.</param>
    public EffectObject(SceneObject? go, bool isLine, PyObject? endCallback)
    {
        if (go is null)
            return;
        _go = go;
        _endCallback = endCallback;
        _isPlaying = true;
        particles = new(go);
        _lineEffectComp = [.. go.GetParts<LineRenderer>().Select(line => line.GetOrAddComponent<LineEffectComp>())];
        isLoop = particles.IsLoop || Array.Exists(_lineEffectComp, line => line.isLoop);
        _lifeTime = _lineEffectComp.Aggregate(particles.LifeTime, (longest, line) => Math.Max(longest, line.duration));
        _effectID = EffectObjectManager.AddEffectObject(this);
    }

    public Scene? scene => _go?.scene;

    /// <summary>Lines and animations stand still on an object that is not active.</summary>
    bool CanFade => _go.Exists() && _go.activeInHierarchy;

    internal bool HasObject => _go.Exists();

    /// <summary>The seconds for which it sends out particles and shows its lines.</summary>
    public float GetLifeTime()
    {
        if (HotFix.Replaces(198, out float result, this))
            return result;
        return _lifeTime;
    }

    public Component? AddComponent(Type componentType)
    {
        if (HotFix.Replaces(199, out Component? result, this, componentType))
            return result;
        return _go?.AddComponent(componentType);
    }

    /// <summary>Whether it has ended, the time included that it needs after it was stopped.</summary>
    /// <param name="now">Seconds since the start of the program, by the clock.</param>
    public bool CheckEnd(double now)
    {
        if (HotFix.Replaces(200, out bool result, this, now))
            return result;
        if (!_go.Exists())
            return true;
        if (_isPlaying)
            return false;
        float delay = particles!.DelayTime;
        if (delay == 0f)
            return true;
        if (_endTime != 0)
            return _endTime < now;
        _endTime = now + delay;
        return false;
    }

    /// <summary>Takes the effect out of its scene. Nobody hears of its end any more.</summary>
    public void Destroy()
    {
        if (HotFix.Replaces(201, this))
            return;
        LetGo();
        if (!_go.Exists())
            Debug.Log("destroy effect is null, check any place destroy it before");
        Engine.Object.Destroy(_go);
    }

    /// <summary>Nobody looks after it any more.</summary>
    internal void LetGo()
    {
        EffectObjectManager.DeleteEffectObject(_effectID);
        // The script's function mostly holds the effect, which could never be freed while it holds that.
        _endCallback = null;
    }

    public void PrintInfo()
    {
        if (HotFix.Replaces(202, this))
            return;
        Debug.Log($"effect({_effectID}) effectObject({_go}) isLoop({isLoop})) isPlaying({_isPlaying}) lifeTime({_lifeTime})");
    }

    /// <summary>Looks whether it still plays.</summary>
    public void Update()
    {
        if (HotFix.Replaces(203, this))
            return;
        if (!_isStop)
            _isPlaying =
                (particles?.IsPlaying ?? false) || Array.Exists(_lineEffectComp, line => line.Exists() && line.isPlaying);
        else if (_fadeOutCount > 0 && !CanFade)
            LeaveAtOnce();
    }

    /// <summary>Looks whether it has ended.</summary>
    internal bool IsDue(double now)
    {
        if (!isActive || isEnd)
            return false;
        Update();
        return isDue = CheckEnd(now);
    }

    /// <summary>A script that hears of another end may have destroyed it since, or played it again.</summary>
    internal void EndIfDue()
    {
        if (isDue && EffectObjectManager.HasEffectObject(_effectID))
            End();
        isDue = false;
    }

    /// <summary>Begins anew.</summary>
    public void Play()
    {
        if (HotFix.Replaces(204, this))
            return;
        Revive();
        particles?.PlayAnew();
        foreach (LineEffectComp line in _lineEffectComp)
            if (line.Exists())
                line.Revive();
    }

    /// <summary>The effect has ended.</summary>
    public void End()
    {
        if (HotFix.Replaces(206, this))
            return;
        _endTime = 0;
        isEnd = true;
        EffectObjectManager.EndEffectObject(_effectID);
        _endCallback?.PyObjectCall();
    }

    /// <summary>Lets it fade away.</summary>
    public void Stop()
    {
        if (HotFix.Replaces(209, this))
            return;
        if (_isStop)
            return;
        _isStop = true;
        EffectObjectManager.StopEffectObject(_effectID);
        if (!CanFade)
        {
            LeaveAtOnce();
            return;
        }
        // What reports at once must not end the effect while others have not been asked yet.
        _fadeOutCount = 1;
        foreach (LineEffectComp line in _lineEffectComp)
            if (line.Exists())
            {
                _fadeOutCount++;
                line.FadeOut(LineEffectFadeOutCallback);
            }
        if (_go!.GetComponentInChildren<Animator>() is { } animator)
            FadeOutBy(animator);
        HasFadedOut();
    }

    /// <summary>A line has faded out.</summary>
    public void LineEffectFadeOutCallback()
    {
        if (HotFix.Replaces(207, this))
            return;
        HasFadedOut();
    }

    /// <summary>Nothing is to be waited for any more but its last particles.</summary>
    public void StopCallback()
    {
        if (HotFix.Replaces(208, this))
            return;
        _isPlaying = false;
        particles?.Stop(atOnce: false);
    }

    void OnFadeOutEnd(Animator animator, AnimatorStateInfo stateInfo, int layerIndex)
    {
        if (HotFix.Replaces(205, this, animator, stateInfo, layerIndex))
            return;
        HasFadedOut();
    }

    /// <summary>Has the effect's animation play its end, if it has one and tells when that is over.</summary>
    void FadeOutBy(Animator animator)
    {
        BaseStateBehaviour[] states = animator.GetBehaviours<BaseStateBehaviour>();
        if (states.Length == 0 || !animator.HasTrigger(FadeOut))
            return;
        foreach (BaseStateBehaviour state in states)
            state.notityStateExit = OnFadeOutEnd;
        _fadeOutCount++;
        animator.SetTrigger(FadeOut);
        fading = animator;
    }

    void HasFadedOut()
    {
        if (_fadeOutCount > 0 && --_fadeOutCount == 0)
            StopCallback();
    }

    void LeaveAtOnce()
    {
        _fadeOutCount = 0;
        StopCallback();
    }

    /// <summary>It plays again, whatever was to become of it.</summary>
    void Revive()
    {
        (_isPlaying, _isStop, isEnd, isDue) = (true, false, false, false);
        (_endTime, _fadeOutCount) = (0, 0);
        if (fading.Exists())
        {
            fading.ResetTrigger(FadeOut);
            fading.Restart();
        }
        fading = null;
    }
}
