using Ambrix;
using Engine;
using Engine.Rendering;

namespace VoskEngine;

/// <summary>Changes the look of the whole picture for a short time: a flash, a darkening, a blur that comes with an effect.</summary>
public sealed class PostProcess : Component
{
    /// <summary>Applies the profile; made when it is missing.</summary>
    public Volume? volume;

    /// <summary>Seconds before anything is seen.</summary>
    public float delay;

    /// <summary>Seconds from the beginning of the curve to its end.</summary>
    public float length;

    /// <summary>It goes by the clock, however fast the game runs.</summary>
    public bool useUnscaleMode;
    public VolumeProfile? profile;

    /// <summary>How much of the profile applies, over the share of the length that has passed.</summary>
    public AnimationCurve weightCurve = AnimationCurve.Linear(0f, 0f, 1f, 1f);

    float update;
    float delayLast;
    float speed = 1f;

    public override void OnCreate() => delayLast = delay;

    public override void OnEnable()
    {
        if (profile.Exists())
            QuickVolume();
        speed = LogicConfig.SpeedToKeep;
        if (update < length)
            return;
        update = 0f;
        delayLast = delay;
    }

    public override void OnDisable()
    {
        if (!volume.Exists())
            return;
        volume.weight = 0f;
        update = 0f;
    }

    public override void Update()
    {
        if (!volume.Exists())
            return;
        float step = (useUnscaleMode ? Time.unscaledDeltaTime : Time.deltaTime) * speed;
        if (delayLast > 0f)
        {
            delayLast -= step;
            return;
        }
        update += step;
        if (update > length)
            enabled = false;
        else
            volume.weight = weightCurve.Evaluate(update / length);
    }

    public void QuickVolume()
    {
        if (!volume.Exists())
            volume = sceneObject.AddComponent<Volume>();
        volume.isGlobal = true;
        volume.priority = 1f;
        volume.weight = 0f;
        if (profile.Exists())
            volume.profile = profile;
    }
}
