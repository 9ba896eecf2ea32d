using Engine;
using Engine.Tweens;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Lets a model recoil after a hit and swing back and forth with decreasing distance. The hit effects do not swing with the
/// model. Other code may move the model during the shake, for example when a hit pushes it back.
/// </summary>
[ScriptApi]
public sealed class BattleModelShakeComponent : Component
{
    const string HitEffectsPath = "root/fx_hit";

    bool isShaking;

    /// <summary>The tween of the current swing. Other tweens of the model, such as a jump, continue.</summary>
    Tween? swingTween;

    /// <summary>The local position of the model when it was hit.</summary>
    Vector3 startPos;

    /// <summary>The local position of the model without the swing.</summary>
    Vector3 originPos;

    /// <summary>The local position of the model including the swing, or null while the model has no swing offset.</summary>
    Vector3? swungPosition;

    /// <summary>The world position of the model when the hit effects were last moved.</summary>
    Vector3 lastModelPosition;
    Vector3 direction;

    /// <summary>The number of swings; a swing back and forth counts as two.</summary>
    int shakeCount;
    int curCount;

    /// <summary>The distance by which each recoil is shorter than the previous one.</summary>
    float shakeDeltaDis;

    /// <summary>The parent object of the hit effects.</summary>
    Transform? fxHit;
    readonly List<Transform> fxHitChild = [];

    /// <summary>Gets the detached hit effects that still exist and have not been attached to another object.</summary>
    IEnumerable<Transform> DetachedEffects => fxHitChild.Where(effect => effect.Exists() && effect.parent is null);

    /// <summary>Starts the recoil. A previous recoil ends.</summary>
    /// <param name="dis">The distance of the first recoil.</param>
    /// <param name="deltaDis">The distance by which each recoil is shorter than the previous one.</param>
    /// <param name="time">The duration of each swing in unscaled seconds.</param>
    /// <param name="count">The number of swings back and forth.</param>
    public void ModelShake(float dis, float deltaDis, float time, int count)
    {
        if (HotFix.Replaces(264, this, dis, deltaDis, time, count))
            return;
        if (isShaking)
            Reset();
        (shakeCount, curCount, shakeDeltaDis) = (2 * count, 0, deltaDis);
        fxHit = transform.Find(HitEffectsPath);
        while (fxHit is { childCount: > 0 })
        {
            Transform effect = fxHit.GetChild(0);
            fxHitChild.Add(effect);
            effect.SetParent(null);
        }
        (startPos, direction) = (transform.localPosition, transform.localRotation * Vector3.forward);
        lastModelPosition = transform.position;
        PingPong(startPos, startPos - direction * dis, time);
    }

    /// <summary>Destroys the detached hit effects together with the model.</summary>
    public override void OnDestroy()
    {
        foreach (Transform effect in DetachedEffects)
            Destroy(effect.sceneObject);
    }

    void Reset()
    {
        if (HotFix.Replaces(265, this))
            return;
        swingTween?.Kill();
        RemoveSwingOffset();
        MoveDetachedEffects();
        (isShaking, curCount) = (false, 0);
        if (fxHit.Exists())
            foreach (Transform effect in DetachedEffects)
                effect.SetParent(fxHit);
        fxHitChild.Clear();
    }

    /// <summary>Starts a swing. When it ends, the next one starts in the opposite direction.</summary>
    void PingPong(Vector3 from, Vector3 to, float time)
    {
        if (HotFix.Replaces(266, this, from, to, time))
            return;
        isShaking = true;
        curCount++;
        if (curCount > shakeCount)
        {
            Reset();
            return;
        }
        if (curCount > 1 && curCount % 2 == 1)
            to += direction * shakeDeltaDis;
        float progress = 0f;
        swingTween = transform.TweenValue(
            () => progress,
            value => ApplySwing(from + (to - from) * (progress = value) - startPos),
            1f,
            time,
            unscaled: true,
            completed: () => PingPong(to, from, time)
        );
    }

    void ApplySwing(Vector3 offset)
    {
        RemoveSwingOffset();
        MoveDetachedEffects();
        originPos = transform.localPosition;
        swungPosition = transform.localPosition = originPos + offset;
        // Remove the offset at the start of the next frame, before other code moves the model.
        MainThread.Post(RemoveSwingOffset);
    }

    /// <summary>
    /// Removes the offset of the swing, so that other code moves the model from its actual position. If other code has moved the
    /// model since then, its position is kept.
    /// </summary>
    void RemoveSwingOffset()
    {
        if (transform.localPosition.Equals(swungPosition))
            transform.localPosition = originPos;
        swungPosition = null;
    }

    /// <summary>Moves the hit effects by the same distance as other code has moved the model.</summary>
    void MoveDetachedEffects()
    {
        Vector3 offset = transform.position - lastModelPosition;
        lastModelPosition = transform.position;
        foreach (Transform effect in DetachedEffects)
            effect.position += offset;
    }
}
