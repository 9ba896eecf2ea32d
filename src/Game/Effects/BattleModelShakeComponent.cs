using Engine;
using Engine.Tweens;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Lets a model that was hit recoil and swing back, each time less. The effects of the hit stay where they are meanwhile. Others may move
/// the model on, as a blow that pushes it back does.
/// </summary>
[ScriptApi]
public sealed class BattleModelShakeComponent : Component
{
    const string HitEffects = "root/fx_hit";

    bool isShaking;

    /// <summary>The present move. A leap that the model is on is another one, and goes on.</summary>
    Tween? swing;

    /// <summary>Where the model stood when it was hit.</summary>
    Vector3 startPos;

    /// <summary>Where it would stand without the swinging, and where that has put it.</summary>
    Vector3 originPos;
    Vector3? swungPos;

    /// <summary>Up to where the effects have been taken along.</summary>
    Vector3 carriedPos;
    Vector3 dir;

    /// <summary>The moves that there are to be, to and fro.</summary>
    int shakeCount;
    int curCount;

    /// <summary>By how much each swing is shorter than the last one.</summary>
    float shakeDeltaDis;

    /// <summary>Where the effects of hits are.</summary>
    Transform? fxHit;
    readonly List<Transform> fxHitChild = [];

    /// <summary>Those of them that nobody else has taken over since.</summary>
    IEnumerable<Transform> HeldEffects => fxHitChild.Where(effect => effect.Exists() && effect.parent is null);

    /// <param name="dis">How far it recoils.</param>
    /// <param name="deltaDis">By how much each swing is shorter than the last one.</param>
    /// <param name="time">The seconds of each move, whatever the speed of the game.</param>
    /// <param name="count">How often it swings back and forth.</param>
    public void ModelShake(float dis, float deltaDis, float time, int count)
    {
        if (HotFix.Replaces(264, this, dis, deltaDis, time, count))
            return;
        if (isShaking)
            Reset();
        (shakeCount, curCount, shakeDeltaDis) = (2 * count, 0, deltaDis);
        fxHit = transform.Find(HitEffects);
        while (fxHit is { childCount: > 0 })
        {
            Transform effect = fxHit.GetChild(0);
            fxHitChild.Add(effect);
            effect.SetParent(null);
        }
        (startPos, dir) = (transform.localPosition, transform.localRotation * Vector3.forward);
        carriedPos = transform.position;
        PingPong(startPos, startPos - dir * dis, time);
    }

    /// <summary>The effects of hits go with the model.</summary>
    public override void OnDestroy()
    {
        foreach (Transform effect in HeldEffects)
            Destroy(effect.sceneObject);
    }

    void Reset()
    {
        if (HotFix.Replaces(265, this))
            return;
        swing?.Kill();
        TakeBack();
        CarryEffects();
        (isShaking, curCount) = (false, 0);
        if (fxHit.Exists())
            foreach (Transform effect in HeldEffects)
                effect.SetParent(fxHit);
        fxHitChild.Clear();
    }

    /// <summary>Begins a move, and with its end the next one the other way.</summary>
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
            to += dir * shakeDeltaDis;
        float share = 0f;
        swing = transform.TweenValue(
            () => share,
            value => Swing(from + (to - from) * (share = value) - startPos),
            1f,
            time,
            unscaled: true,
            completed: () => PingPong(to, from, time)
        );
    }

    void Swing(Vector3 way)
    {
        TakeBack();
        CarryEffects();
        originPos = transform.localPosition;
        swungPos = transform.localPosition = originPos + way;
        // With the next frame, before anybody moves the model.
        MainThread.Post(TakeBack);
    }

    /// <summary>Whoever moves the model on begins where it really stands. When somebody has put it elsewhere, that holds.</summary>
    void TakeBack()
    {
        if (transform.localPosition.Equals(swungPos))
            transform.localPosition = originPos;
        swungPos = null;
    }

    /// <summary>The effects go with the model where others move it, not where it swings.</summary>
    void CarryEffects()
    {
        Vector3 way = transform.position - carriedPos;
        carriedPos = transform.position;
        foreach (Transform effect in HeldEffects)
            effect.position += way;
    }
}
