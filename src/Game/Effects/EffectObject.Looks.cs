using Engine;
using ScriptHost;
using VoskPallad;

namespace VoskEngine;

// Where the effect is, and what it looks like.
public sealed partial class EffectObject
{
    public void SetEffectShow(bool isShow)
    {
        if (HotFix.Replaces(210, this, isShow))
            return;
        if (_go.Exists())
            _go.Show(isShow);
    }

    /// <summary>Switches the whole effect. Switched on, it plays; nobody looks for its end while it is off.</summary>
    public void SetEffectActive(bool isActive)
    {
        if (HotFix.Replaces(211, this, isActive))
            return;
        this.isActive = isActive;
        if (isActive)
            Revive();
        else
            _endTime = 0;
        if (!_go.Exists())
            return;
        _go.SetActive(isActive);
        if (!isActive)
            return;
        foreach (PostProcess process in _go.GetComponentsInChildren<PostProcess>(includeInactive: true))
            process.enabled = true;
        foreach (TrailRenderer trail in _go.GetComponentsInChildren<TrailRenderer>(includeInactive: true))
            trail.Clear();
    }

    /// <summary>Relative to what the effect is attached to.</summary>
    public void SetEffectPosition(Vector3 position)
    {
        if (HotFix.Replaces(212, this, position))
            return;
        if (_go.Exists())
            _go.transform.localPosition = position;
    }

    /// <summary>Lets the effect look in a direction; (0, 0, 0) is none.</summary>
    public void SetEffectDirection(Vector3 direction)
    {
        if (HotFix.Replaces(213, this, direction))
            return;
        if (_go.Exists() && !direction.Equals(Vector3.zero))
            _go.transform.forward = direction;
    }

    public void SetEffectScale(Vector3 scale)
    {
        if (HotFix.Replaces(214, this, scale))
            return;
        if (_go.Exists())
            _go.transform.localScale = scale;
    }

    /// <summary>Sets the ends of the effect's lines: places, or transforms that they follow.</summary>
    /// <param name="trackData">Does not matter.</param>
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

    /// <summary>Whether the effect goes on while the game's time stands still.</summary>
    public void SetEffectUnscaleTime(bool unscaled)
    {
        if (HotFix.Replaces(216, this, unscaled))
            return;
        if (_go.Exists())
            SetUnscaled(_go, unscaled, includeInactive: true);
    }

    /// <summary>Lets all that moves in an effect go by the clock, or by the game's time again.</summary>
    /// <param name="includeInactive">Particles and lines count in any case.</param>
    internal static void SetUnscaled(SceneObject effect, bool unscaled, bool includeInactive)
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
        if (_go.Exists())
            _go.SetLayerRecursively(layer, ignoreTag);
    }

    /// <summary>Has something carry the effect.</summary>
    /// <param name="socket">A bone; where there is none of that name, the effect is where the target stands.</param>
    /// <param name="bindType">
    /// Below 1 the effect comes to stand below the bone. Otherwise it only follows, as the numbers of <see cref="BindType"/> say.
    /// </param>
    public void SetEffectAttachTo(SceneObject? target, string socket, int bindType)
    {
        if (HotFix.Replaces(218, this, target, socket, bindType))
            return;
        if (!target.Exists() || !_go.Exists())
            return;
        Transform parent = target.GetBoneTransform(socket) ?? target.transform;
        if (bindType >= 1)
        {
            _go.GetOrAddComponent<PositionBindHelper>().SetBindData(parent, bindType);
            return;
        }
        // It would still be drawn to what it followed before.
        Engine.Object.Destroy(_go.GetComponent<PositionBindHelper>());
        _go.transform.SetParent(parent, worldPositionStays: false);
    }

    /// <summary>Nothing carries the effect any more. Its place, so far relative to what did, now is one in the world.</summary>
    public void SetEffectDetach()
    {
        if (HotFix.Replaces(219, this))
            return;
        if (!_go.Exists())
            return;
        Engine.Object.Destroy(_go.GetComponent<PositionBindHelper>());
        _go.transform.SetParent(null, worldPositionStays: false);
    }

    /// <summary>The direction in which the effect shakes the camera, if it does.</summary>
    public void SetEffectCameraShakeDir(Vector3 dir)
    {
        if (HotFix.Replaces(220, this, dir))
            return;
        if (_go.Exists())
            _go.GetComponent<CameraShake>()?.SetShakeDirection(dir);
    }

    /// <param name="speed">1 as the clock.</param>
    public void SetEffectSpeed(float speed)
    {
        if (HotFix.Replaces(221, this, speed))
            return;
        particles?.SetSpeed(speed);
        if (!_go.Exists())
            return;
        foreach (Animator animator in _go.GetParts<Animator>())
            animator.speed = speed;
    }

    void SetLines(ConnectType connectType, Transform? start, Transform? end, Vector3 startPosition, Vector3 endPosition)
    {
        foreach (LineEffectComp line in _lineEffectComp)
            if (line.Exists())
                line.SetParam(connectType, start, end, startPosition, endPosition);
    }
}
