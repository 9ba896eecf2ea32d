using Ambrix;
using Engine;
using Engine.Rendering;

namespace VoskEngine;

/// <summary>
/// Applies a volume profile to the whole view for a short time, for example a flash, a darkening or a blur that belongs to an
/// effect.
/// </summary>
public sealed class PostProcess : Component
{
    /// <summary>The volume that applies the profile. It is created if it is missing.</summary>
    public Volume? volume;

    /// <summary>The delay in seconds before the profile is applied.</summary>
    public float delay;

    /// <summary>The duration in seconds for which the profile is applied.</summary>
    public float length;

    public bool useUnscaleMode;
    public VolumeProfile? profile;

    /// <summary>The weight of the profile over the duration. Both axes range from 0 to 1.</summary>
    public AnimationCurve weightCurve = AnimationCurve.Linear(0f, 0f, 1f, 1f);

    float elapsed;
    float delayLast;
    float speed = 1f;

    public override void OnCreate() => delayLast = delay;

    public override void OnEnable()
    {
        if (profile.Exists())
            QuickVolume();
        speed = LogicConfig.NonZeroCombatSpeed;
        if (elapsed < length)
            return;
        elapsed = 0f;
        delayLast = delay;
    }

    public override void OnDisable()
    {
        if (!volume.Exists())
            return;
        volume.weight = 0f;
        elapsed = 0f;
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
        elapsed += step;
        if (elapsed > length)
            enabled = false;
        else
            volume.weight = weightCurve.Evaluate(elapsed / length);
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
