using Engine;

namespace VoskEngine;

/// <summary>A shake on its way. Its strength follows the speed of the fight, its swinging the clock.</summary>
sealed class ShakeInfo(CameraShake shake, float speed)
{
    readonly AnimationCurve shakeCurve = shake.shakeCurve;
    readonly float duration = shake.duration;
    readonly Vector3 amplitude = shake.GetShakeDirection() * shake.shakeDistance;
    readonly float swings = shake.shakeCounts * 2f * Mathf.PI / shake.duration;
    float delay = shake.delay;
    float elapsed;
    float time;

    internal readonly CameraShake shake = shake;

    /// <summary>How far the camera is off its place in this frame.</summary>
    internal Vector3 offset;

    /// <summary>Moves on; false when the shake is over.</summary>
    internal bool Update(float deltaTime)
    {
        if (!shake.Exists() || !(duration > 0f))
        {
            offset = default;
            return false;
        }
        float step = speed * deltaTime;
        if (delay > 0f)
        {
            delay -= step;
            if (delay >= 0f)
                return true;
            // It began within this frame.
            step = -delay;
            deltaTime = step / speed;
        }
        elapsed += step;
        time += deltaTime;
        offset = amplitude * (MathF.Sin(time * swings) * shakeCurve.Evaluate(elapsed / duration));
        return elapsed < duration;
    }
}
