using Ambrix.AssetBundles;
using Engine;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

/// <summary>An effect in the scene that the <see cref="EffectManager"/> controls.</summary>
public sealed class EffectUnit
{
    static readonly int stateFadeOut = Animator.StringToHash("FadeOut");

    readonly EffectParticles? particles;
    PyObject? callbackDestroy;

    public EffectUnit(SceneObject? go, int eid, bool isLine, PyObject? callbackDestroy)
    {
        effectId = eid;
        isLineEffect = isLine;
        this.callbackDestroy = callbackDestroy;
        if (go is null)
            return;
        effectObject = go;
        particles = new(go);
        isPlaying = particles.IsPlaying;
    }

    public SceneObject? effectObject { get; }
    public int effectId { get; }

    /// <summary>Gets whether the effect is a line between two points. Such an effect remains until it is destroyed.</summary>
    public bool isLineEffect { get; }

    /// <summary>
    /// Gets or sets the value that was last passed to <see cref="EffectManager.ControlByScript"/>. It has no influence on the
    /// effect.
    /// </summary>
    public bool autoDelete { get; set; } = true;

    /// <summary>
    /// Gets whether a particle system of the effect was playing at the last update. The value of looping effects is not
    /// updated.
    /// </summary>
    public bool isPlaying { get; private set; }

    public bool isLoop => particles?.IsLoop ?? false;

    /// <summary>Gets the duration in seconds for which the effect emits particles.</summary>
    public float lifeTime => particles?.LifeTime ?? 0f;

    /// <summary>Gets the time in seconds that the effect needs to fade out after it was stopped.</summary>
    public float delayTime => particles?.DelayTime ?? 0f;

    /// <summary>Gets the load operation of the template. It is kept until the effect is destroyed.</summary>
    internal AssetOperationHandle? prefab_op { get; init; }

    /// <summary>Gets or sets the real time in seconds at which the stopped effect is removed from the scene.</summary>
    internal double timeToDelete { get; set; } = -1;

    /// <summary>Updates whether the effect is still playing.</summary>
    public void Update()
    {
        if (!isLoop)
            isPlaying = particles?.IsPlaying ?? false;
    }

    public void Play() => particles?.Restart();

    public void Stop()
    {
        if (effectObject.Exists() && effectObject.GetComponentInChildren<Animator>() is { } animator)
            animator.Play(stateFadeOut, 0);
        else
            particles?.Stop(immediately: delayTime == 0f);
    }

    public void PrintInfo() =>
        Debug.Log(
            $"effect({effectId}) effectObject({effectObject}) isLoop({isLoop}) isPlaying({isPlaying}) lifeTime({lifeTime})"
        );

    /// <summary>Calls the script callback for the destruction of the effect, at most once.</summary>
    internal void NotifyDestroyed()
    {
        PyObject? callback = callbackDestroy;
        callbackDestroy = null;
        callback?.PyObjectCall(effectId);
    }

    /// <summary>Removes the effect from the scene and releases its template.</summary>
    internal void Destroy()
    {
        Engine.Object.Destroy(effectObject);
        prefab_op?.Release();
    }
}
