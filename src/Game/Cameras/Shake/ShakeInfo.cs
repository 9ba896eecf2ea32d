using Engine;

namespace VoskEngine;

/// <summary>A running camera shake. The battle speed changes its duration, but not its frequency.</summary>
sealed class ShakeInfo(CameraShake shake, float speed)
{
    readonly AnimationCurve shakeCurve = shake.shakeCurve;
    readonly float duration = shake.duration;
    readonly Vector3 amplitude = shake.GetShakeDirection() * shake.shakeDistance;
    readonly float angularFrequency = shake.shakeCounts * 2f * Mathf.PI / shake.duration;
    float delay = shake.delay;
    float elapsed;
    float time;

    internal readonly CameraShake shake = shake;

    /// <summary>The offset of the camera in the current frame.</summary>
    internal Vector3 offset;

    /// <summary>Advances the shake. Returns false when it has ended.</summary>
    internal bool Update(float deltaTime)
    {
        if (!shake.Exists() || !(duration > 0f))
        {
            offset = default;
            return false;
        }
        float scaledStep = speed * deltaTime;
        if (delay > 0f)
        {
            delay -= scaledStep;
            if (delay >= 0f)
                return true;
            // The shake started within this frame.
            scaledStep = -delay;
            deltaTime = scaledStep / speed;
        }
        elapsed += scaledStep;
        time += deltaTime;
        offset = amplitude * (MathF.Sin(time * angularFrequency) * shakeCurve.Evaluate(elapsed / duration));
        return elapsed < duration;
    }
}
