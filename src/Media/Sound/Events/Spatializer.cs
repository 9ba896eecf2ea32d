namespace Engine.Sound;

/// <summary>Calculates the stereo panning and distance attenuation of sounds.</summary>
static class Spatializer
{
    /// <summary>The distance in world units below which a sound has no direction.</summary>
    const float MinDistance = 0.05f;

    /// <summary>
    /// Returns the volume for the left and right channel. The total power does not depend on the direction. Sounds without a
    /// maximum distance are heard equally from everywhere.
    /// </summary>
    public static (float Left, float Right) GetGains(Vector3 position, float near, float far, Transform? listener)
    {
        const float CenterGain = 0.70710678f;
        if (far <= 0f || !listener.Exists())
            return (CenterGain, CenterGain);
        Vector3 localOffset = Quaternion.Inverse(listener.rotation) * (position - listener.position);
        float distance = localOffset.magnitude;
        near = Math.Max(near, MinDistance);
        float gain =
            distance <= near ? 1f
            : distance >= far ? 0f
            : near / distance * (far - distance) / (far - near);
        float pan = distance <= MinDistance ? 0f : localOffset.x / distance;
        // Reduce the panning of near sounds, because they surround the listener.
        pan *= Math.Min(distance / near, 1f);
        float angle = (pan + 1f) * MathF.PI / 4f;
        return (gain * MathF.Cos(angle), gain * MathF.Sin(angle));
    }
}
