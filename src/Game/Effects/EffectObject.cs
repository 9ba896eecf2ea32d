using Engine;
using Interpreter.Binding;
using ScriptHost;
using VoskPallad;

namespace VoskEngine;

/// <summary>
/// Represents an effect that a script has added to a scene. An effect that does not loop ends by itself; a looping effect ends
/// when it was stopped and has faded out. The script is then notified and can destroy the effect or play it again.
/// </summary>
[ScriptApi]
public sealed partial class EffectObject
{
    const string FadeOut = "FadeOut";

    /// <summary>Gets or sets whether the end of the effect is detected.</summary>
    public bool isActive { get; set; } = true;

    /// <summary>Gets or sets whether the effect has ended and was not restarted.</summary>
    public bool isEnd { get; set; }

    /// <summary>Gets or sets whether the effect plays until it is stopped.</summary>
    public bool isLoop { get; set; }

    readonly SceneObject? _go;
    readonly EffectParticles? particles;
    readonly LineEffectComp[] _lineEffectComp = [];
    readonly int _effectID;
    readonly float _lifeTime;
    PyObject? _endCallback;
    bool _isPlaying;
    bool _isStop;

    /// <summary>Whether the end of the effect was detected but not reported yet.</summary>
    bool isDue;

    /// <summary>The time at which the effect ends after it has stopped playing, or 0 if the time is not known yet.</summary>
    double _endTime;

    /// <summary>
    /// The number of components that have not reported yet that they have faded out: lines and an animation state.
    /// </summary>
    int _fadeOutCount;

    /// <summary>The animator that plays the fade-out animation.</summary>
    Animator? fading;

    /// <summary>Starts to control an effect that was added to a scene.</summary>
    /// <param name="isLine">Not used.</param>
    /// <param name="endCallback">The function that is called each time the effect has ended.</param>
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

    /// <summary>Gets whether the effect can fade out. Lines and animations do not run on inactive objects.</summary>
    bool CanFade => _go.Exists() && _go.activeInHierarchy;

    internal bool HasObject => _go.Exists();

    /// <summary>Returns the duration in seconds for which the effect emits particles and shows lines.</summary>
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

    /// <summary>Returns whether the effect has ended, including the delay after it was stopped.</summary>
    /// <param name="now">The real time in seconds since the start of the program.</param>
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

    /// <summary>Destroys the effect. The callback for its end is not called any more.</summary>
    public void Destroy()
    {
        if (HotFix.Replaces(201, this))
            return;
        LetGo();
        if (!_go.Exists())
            Debug.Log("destroy effect is null, check any place destroy it before");
        Engine.Object.Destroy(_go);
    }

    /// <summary>Stops monitoring the effect and releases its callback.</summary>
    internal void LetGo()
    {
        EffectObjectManager.DeleteEffectObject(_effectID);
        // Script functions often reference the effect, which could then never be collected.
        _endCallback = null;
    }

    public void PrintInfo()
    {
        if (HotFix.Replaces(202, this))
            return;
        Debug.Log($"effect({_effectID}) effectObject({_go}) isLoop({isLoop})) isPlaying({_isPlaying}) lifeTime({_lifeTime})");
    }

    /// <summary>Updates whether the effect is still playing.</summary>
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

    /// <summary>Returns whether the effect has ended and its end was not reported yet.</summary>
    internal bool IsDue(double now)
    {
        if (!isActive || isEnd)
            return false;
        Update();
        return isDue = CheckEnd(now);
    }

    /// <summary>Reports the end of the effect, unless a callback of another effect has destroyed or restarted it.</summary>
    internal void EndIfDue()
    {
        if (isDue && EffectObjectManager.HasEffectObject(_effectID))
            End();
        isDue = false;
    }

    /// <summary>Restarts the effect.</summary>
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

    /// <summary>Marks the effect as ended and calls its callback.</summary>
    public void End()
    {
        if (HotFix.Replaces(206, this))
            return;
        _endTime = 0;
        isEnd = true;
        EffectObjectManager.EndEffectObject(_effectID);
        _endCallback?.PyObjectCall();
    }

    /// <summary>Lets the effect fade out.</summary>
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
        // Start with 1, so that a component that reports immediately does not end the effect before the others have started to
        // fade out.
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

    /// <summary>Called when a line has faded out.</summary>
    public void LineEffectFadeOutCallback()
    {
        if (HotFix.Replaces(207, this))
            return;
        HasFadedOut();
    }

    /// <summary>Stops the particle systems. The effect ends when its last particles have disappeared.</summary>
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

    /// <summary>Starts the effect's fade-out animation if it has one that can report its end.</summary>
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

    /// <summary>Resets the state of the effect, so that it plays again.</summary>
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
