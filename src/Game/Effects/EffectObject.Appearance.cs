using Engine;
using ScriptHost;
using VoskPallad;

namespace VoskEngine;

// The position and appearance of the effect.
public sealed partial class EffectObject
{
    public void SetEffectShow(bool isShow)
    {
        if (HotFix.Replaces(210, this, isShow))
            return;
        if (effectObject.Exists())
            effectObject.Show(isShow);
    }

    /// <summary>
    /// Activates or deactivates the effect. Activation restarts it. While the effect is inactive, its end is not detected.
    /// </summary>
    public void SetEffectActive(bool isActive)
    {
        if (HotFix.Replaces(211, this, isActive))
            return;
        this.isActive = isActive;
        if (isActive)
            ResetState();
        else
            endTime = 0;
        if (!effectObject.Exists())
            return;
        effectObject.SetActive(isActive);
        if (!isActive)
            return;
        foreach (PostProcess process in effectObject.GetComponentsInChildren<PostProcess>(includeInactive: true))
            process.enabled = true;
        foreach (TrailRenderer trail in effectObject.GetComponentsInChildren<TrailRenderer>(includeInactive: true))
            trail.Clear();
    }

    /// <summary>Sets the position relative to the object to which the effect is attached.</summary>
    public void SetEffectPosition(Vector3 position)
    {
        if (HotFix.Replaces(212, this, position))
            return;
        if (effectObject.Exists())
            effectObject.transform.localPosition = position;
    }

    /// <summary>Lets the effect face a direction. The direction (0, 0, 0) is ignored.</summary>
    public void SetEffectDirection(Vector3 direction)
    {
        if (HotFix.Replaces(213, this, direction))
            return;
        if (effectObject.Exists() && !direction.Equals(Vector3.zero))
            effectObject.transform.forward = direction;
    }

    public void SetEffectScale(Vector3 scale)
    {
        if (HotFix.Replaces(214, this, scale))
            return;
        if (effectObject.Exists())
            effectObject.transform.localScale = scale;
    }

    /// <summary>Sets the ends of the effect's lines, either as positions or as transforms that the lines follow.</summary>
    /// <param name="trackData">Not used.</param>
    public void SetEffectLineParam(Transform? start, Transform? end, byte[]? trackData)
    {
        if (HotFix.Replaces(215, this, start, end, trackData))
            return;
        SetLines(ConnectType.T2T, start, end, default, default);
    }

    /// <inheritdoc cref="SetEffectLineParam(Transform, Transform, byte[])"/>
    public void SetEffectLineParam(Vector3 start, Transform? end, byte[]? trackData)
    {
        if (HotFix.Replaces(215, this, start, end, trackData))
            return;
        SetLines(ConnectType.V2T, null, end, start, default);
    }

    /// <inheritdoc cref="SetEffectLineParam(Transform, Transform, byte[])"/>
    public void SetEffectLineParam(Transform? start, Vector3 end, byte[]? trackData)
    {
        if (HotFix.Replaces(215, this, start, end, trackData))
            return;
        SetLines(ConnectType.T2V, start, null, default, end);
    }

    /// <inheritdoc cref="SetEffectLineParam(Transform, Transform, byte[])"/>
    public void SetEffectLineParam(Vector3 start, Vector3 end, byte[]? trackData)
    {
        if (HotFix.Replaces(215, this, start, end, trackData))
            return;
        SetLines(ConnectType.V2V, null, null, start, end);
    }

    /// <summary>Sets whether the effect uses unscaled time and therefore continues while the game time is stopped.</summary>
    public void SetEffectUnscaleTime(bool unscaled)
    {
        if (HotFix.Replaces(216, this, unscaled))
            return;
        if (effectObject.Exists())
            SetUnscaledTime(effectObject, unscaled, includeInactive: true);
    }

    /// <summary>Sets whether all animated components of an effect use unscaled time.</summary>
    /// <param name="includeInactive">
    /// Whether to include animators, trails and post-processing on inactive objects. Particle systems and lines are always
    /// included.
    /// </param>
    internal static void SetUnscaledTime(SceneObject effect, bool unscaled, bool includeInactive)
    {
        foreach (ParticleSystem system in effect.GetComponentsInChildren<ParticleSystem>(includeInactive: true))
            system.main.useUnscaledTime = unscaled;
        foreach (LineEffectComp line in effect.GetComponentsInChildren<LineEffectComp>(includeInactive: true))
            line.SetUnscaleTime(unscaled);
        foreach (Animator animator in effect.GetComponentsInChildren<Animator>(includeInactive))
            animator.updateMode = unscaled ? AnimatorUpdateMode.UnscaledTime : AnimatorUpdateMode.Normal;
        foreach (PostProcess process in effect.GetComponentsInChildren<PostProcess>(includeInactive))
            process.useUnscaleMode = unscaled;
        foreach (TrailRenderer trail in effect.GetComponentsInChildren<TrailRenderer>(includeInactive))
            trail.useUnscaledTime = unscaled;
    }

    /// <inheritdoc cref="GameObjectExtend.SetLayerRecursively"/>
    public void SetEffectLayerRecursively(int layer, string? ignoreTag)
    {
        if (HotFix.Replaces(217, this, layer, ignoreTag))
            return;
        if (effectObject.Exists())
            effectObject.SetLayerRecursively(layer, ignoreTag);
    }

    /// <summary>Attaches the effect to another object.</summary>
    /// <param name="socket">The name of a bone. If the bone does not exist, the effect is attached to the target itself.</param>
    /// <param name="bindType">
    /// If less than 1, the effect becomes a child of the bone. Otherwise, it only follows the bone; the value is a combination of
    /// <see cref="BindType"/> flags.
    /// </param>
    public void SetEffectAttachTo(SceneObject? target, string socket, int bindType)
    {
        if (HotFix.Replaces(218, this, target, socket, bindType))
            return;
        if (!target.Exists() || !effectObject.Exists())
            return;
        Transform parent = target.GetBoneTransform(socket) ?? target.transform;
        if (bindType >= 1)
        {
            effectObject.GetOrAddComponent<PositionBindHelper>().SetBindData(parent, bindType);
            return;
        }
        // Remove the previous binding, because it would move the effect.
        Engine.Object.Destroy(effectObject.GetComponent<PositionBindHelper>());
        effectObject.transform.SetParent(parent, worldPositionStays: false);
    }

    /// <summary>Detaches the effect. Its local position becomes its position in the world.</summary>
    public void SetEffectDetach()
    {
        if (HotFix.Replaces(219, this))
            return;
        if (!effectObject.Exists())
            return;
        Engine.Object.Destroy(effectObject.GetComponent<PositionBindHelper>());
        effectObject.transform.SetParent(null, worldPositionStays: false);
    }

    /// <summary>Sets the direction of the effect's camera shake, if it has one.</summary>
    public void SetEffectCameraShakeDir(Vector3 dir)
    {
        if (HotFix.Replaces(220, this, dir))
            return;
        if (effectObject.Exists())
            effectObject.GetComponent<CameraShake>()?.SetShakeDirection(dir);
    }

    /// <summary>Sets the speed of the particle systems and animations.</summary>
    /// <param name="speed">The speed of the effect; 1 is normal speed.</param>
    public void SetEffectSpeed(float speed)
    {
        if (HotFix.Replaces(221, this, speed))
            return;
        particles?.SetSpeed(speed);
        if (!effectObject.Exists())
            return;
        foreach (Animator animator in effectObject.GetActiveComponents<Animator>())
            animator.speed = speed;
    }

    void SetLines(ConnectType connectType, Transform? start, Transform? end, Vector3 startPosition, Vector3 endPosition)
    {
        foreach (LineEffectComp line in lines)
            if (line.Exists())
                line.SetParam(connectType, start, end, startPosition, endPosition);
    }
}
