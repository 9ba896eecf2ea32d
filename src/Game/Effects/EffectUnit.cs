using Ambrix.AssetBundles;
using Engine;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

/// <summary>An effect of the <see cref="EffectManager"/> that has come into the scene.</summary>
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

    /// <summary>It is drawn between two ends, and stays until it is destroyed.</summary>
    public bool isLineEffect { get; }

    /// <summary>Who asked for it destroys it.</summary>
    public bool autoDelete { get; set; } = true;

    /// <summary>Something of it was playing when that was last looked at.</summary>
    public bool isPlaying { get; private set; }

    public bool isLoop => particles?.IsLoop ?? false;

    /// <summary>The seconds for which it sends out particles.</summary>
    public float lifeTime => particles?.LifeTime ?? 0f;

    /// <summary>The seconds that it needs after it was stopped.</summary>
    public float delayTime => particles?.DelayTime ?? 0f;

    /// <summary>The template, which has to stay for as long as its copy.</summary>
    internal AssetOperationHandle? prefab_op { get; init; }

    /// <summary>When it leaves the scene, after it was destroyed.</summary>
    internal double timeToDelete { get; set; } = -1;

    /// <summary>Looks whether it still plays.</summary>
    public void Update()
    {
        if (!isLoop)
            isPlaying = particles?.IsPlaying ?? false;
    }

    /// <summary>Begins anew.</summary>
    public void Play() => particles?.PlayAnew();

    public void Stop()
    {
        if (effectObject.Exists() && effectObject.GetComponentInChildren<Animator>() is { } animator)
            animator.Play(stateFadeOut, 0);
        else
            particles?.Stop(atOnce: delayTime == 0f);
    }

    public void PrintInfo() =>
        Debug.Log(
            $"effect({effectId}) effectObject({effectObject}) isLoop({isLoop}) isPlaying({isPlaying}) lifeTime({lifeTime})"
        );

    /// <summary>Tells a script, once, that the effect is being destroyed.</summary>
    internal void TellOfEnd()
    {
        PyObject? callback = callbackDestroy;
        callbackDestroy = null;
        callback?.PyObjectCall(effectId);
    }

    /// <summary>Takes it out of the scene and gives its template back.</summary>
    internal void End()
    {
        Engine.Object.Destroy(effectObject);
        prefab_op?.Release();
    }
}
