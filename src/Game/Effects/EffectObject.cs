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

    readonly SceneObject? effectObject;
    readonly EffectParticles? particles;
    readonly LineEffectComp[] lines = [];
    readonly int effectId;
    readonly float lifeTime;
    PyObject? endCallback;
    bool isPlaying;
    bool isStopped;

    /// <summary>Whether the end of the effect was detected but not reported yet.</summary>
    bool isEndUnreported;

    /// <summary>The time at which the effect ends after it has stopped playing, or 0 if the time is not known yet.</summary>
    double endTime;

    /// <summary>
    /// The number of components that have not reported yet that they have faded out: lines and an animation state.
    /// </summary>
    int pendingFadeOuts;

    /// <summary>The animator that plays the fade-out animation.</summary>
    Animator? fadeOutAnimator;

    /// <summary>Starts to control an effect that was added to a scene.</summary>
    /// <param name="isLine">Not used.</param>
    /// <param name="endCallback">The function that is called each time the effect has ended.</param>
    public EffectObject(SceneObject? go, bool isLine, PyObject? endCallback)
    {
        if (go is null)
            return;
        effectObject = go;
        this.endCallback = endCallback;
        isPlaying = true;
        particles = new(go);
        lines = [.. go.GetActiveComponents<LineRenderer>().Select(line => line.GetOrAddComponent<LineEffectComp>())];
        isLoop = particles.IsLoop || Array.Exists(lines, line => line.isLoop);
        lifeTime = lines.Aggregate(particles.LifeTime, (max, line) => Math.Max(max, line.duration));
        effectId = EffectObjectManager.AddEffectObject(this);
    }

    public Scene? scene => effectObject?.scene;

    /// <summary>Gets whether the effect can fade out. Lines and animations do not run on inactive objects.</summary>
    bool CanFade => effectObject.Exists() && effectObject.activeInHierarchy;

    internal bool HasObject => effectObject.Exists();

    /// <summary>Returns the duration in seconds for which the effect emits particles and shows lines.</summary>
    public float GetLifeTime()
    {
        if (HotFix.Replaces(198, out float result, this))
            return result;
        return lifeTime;
    }

    public Component? AddComponent(Type componentType)
    {
        if (HotFix.Replaces(199, out Component? result, this, componentType))
            return result;
        return effectObject?.AddComponent(componentType);
    }

    /// <summary>Returns whether the effect has stopped playing and its fade-out time is over.</summary>
    /// <param name="now">The real time in seconds since the start of the program.</param>
    public bool CheckEnd(double now)
    {
        if (HotFix.Replaces(200, out bool result, this, now))
            return result;
        if (!effectObject.Exists())
            return true;
        if (isPlaying)
            return false;
        float delay = particles!.DelayTime;
        if (delay == 0f)
            return true;
        if (endTime != 0)
            return endTime < now;
        endTime = now + delay;
        return false;
    }

    /// <summary>Destroys the effect. The callback for its end is not called any more.</summary>
    public void Destroy()
    {
        if (HotFix.Replaces(201, this))
            return;
        StopMonitoring();
        if (!effectObject.Exists())
            Debug.Log("destroy effect is null, check any place destroy it before");
        Engine.Object.Destroy(effectObject);
    }

    /// <summary>Stops monitoring the effect and releases its callback.</summary>
    internal void StopMonitoring()
    {
        EffectObjectManager.DeleteEffectObject(effectId);
        // Script functions often reference the effect, which could then never be collected.
        endCallback = null;
    }

    public void PrintInfo()
    {
        if (HotFix.Replaces(202, this))
            return;
        Debug.Log(
            $"effect({effectId}) effectObject({effectObject}) isLoop({isLoop})) isPlaying({isPlaying}) lifeTime({lifeTime})"
        );
    }

    /// <summary>Updates whether the effect is still playing.</summary>
    public void Update()
    {
        if (HotFix.Replaces(203, this))
            return;
        if (!isStopped)
            isPlaying = (particles?.IsPlaying ?? false) || Array.Exists(lines, line => line.Exists() && line.isPlaying);
        else if (pendingFadeOuts > 0 && !CanFade)
            StopImmediately();
    }

    /// <summary>Returns whether the effect has ended and its end was not reported yet.</summary>
    internal bool HasUnreportedEnd(double now)
    {
        if (!isActive || isEnd)
            return false;
        Update();
        return isEndUnreported = CheckEnd(now);
    }

    /// <summary>Reports the end of the effect, unless a callback of another effect has destroyed or restarted it.</summary>
    internal void ReportEnd()
    {
        if (isEndUnreported && EffectObjectManager.HasEffectObject(effectId))
            End();
        isEndUnreported = false;
    }

    public void Play()
    {
        if (HotFix.Replaces(204, this))
            return;
        ResetState();
        particles?.Restart();
        foreach (LineEffectComp line in lines)
            if (line.Exists())
                line.RestartIfEnding();
    }

    /// <summary>Marks the effect as ended and calls its callback.</summary>
    public void End()
    {
        if (HotFix.Replaces(206, this))
            return;
        endTime = 0;
        isEnd = true;
        EffectObjectManager.EndEffectObject(effectId);
        endCallback?.PyObjectCall();
    }

    /// <summary>Lets the effect fade out.</summary>
    public void Stop()
    {
        if (HotFix.Replaces(209, this))
            return;
        if (isStopped)
            return;
        isStopped = true;
        EffectObjectManager.StopEffectObject(effectId);
        if (!CanFade)
        {
            StopImmediately();
            return;
        }
        // Start with 1, so that a component that reports immediately does not end the effect before the others have started to
        // fade out.
        pendingFadeOuts = 1;
        foreach (LineEffectComp line in lines)
            if (line.Exists())
            {
                pendingFadeOuts++;
                line.FadeOut(LineEffectFadeOutCallback);
            }
        if (effectObject!.GetComponentInChildren<Animator>() is { } animator)
            PlayFadeOut(animator);
        OnPartFadedOut();
    }

    /// <summary>Called when a line has faded out.</summary>
    public void LineEffectFadeOutCallback()
    {
        if (HotFix.Replaces(207, this))
            return;
        OnPartFadedOut();
    }

    /// <summary>
    /// Stops the particle systems. The effect ends after the delay in its <see cref="EffectStopParams"/>, or immediately if it
    /// has none.
    /// </summary>
    public void StopCallback()
    {
        if (HotFix.Replaces(208, this))
            return;
        isPlaying = false;
        particles?.Stop(immediately: false);
    }

    void OnFadeOutEnd(Animator animator, AnimatorStateInfo stateInfo, int layerIndex)
    {
        if (HotFix.Replaces(205, this, animator, stateInfo, layerIndex))
            return;
        OnPartFadedOut();
    }

    /// <summary>Starts the effect's fade-out animation if it has one that can report its end.</summary>
    void PlayFadeOut(Animator animator)
    {
        BaseStateBehaviour[] states = animator.GetBehaviours<BaseStateBehaviour>();
        if (states.Length == 0 || !animator.HasTrigger(FadeOut))
            return;
        foreach (BaseStateBehaviour state in states)
            state.notityStateExit = OnFadeOutEnd;
        pendingFadeOuts++;
        animator.SetTrigger(FadeOut);
        fadeOutAnimator = animator;
    }

    void OnPartFadedOut()
    {
        if (pendingFadeOuts > 0 && --pendingFadeOuts == 0)
            StopCallback();
    }

    void StopImmediately()
    {
        pendingFadeOuts = 0;
        StopCallback();
    }

    /// <summary>Resets the state of the effect, so that it plays again.</summary>
    void ResetState()
    {
        (isPlaying, isStopped, isEnd, isEndUnreported) = (true, false, false, false);
        (endTime, pendingFadeOuts) = (0, 0);
        if (fadeOutAnimator.Exists())
        {
            fadeOutAnimator.ResetTrigger(FadeOut);
            fadeOutAnimator.Restart();
        }
        fadeOutAnimator = null;
    }
}
