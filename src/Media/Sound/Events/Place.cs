namespace Engine.Sound;

/// <summary>Calculates the stereo panning and distance attenuation of sounds.</summary>
static class Place
{
    /// <summary>The distance in world units below which a sound has no direction.</summary>
    const float Here = 0.05f;

    /// <summary>
    /// Returns the volume for the left and right channel. The total power does not depend on the direction. Sounds without a
    /// maximum distance are heard equally from everywhere.
    /// </summary>
    public static (float Left, float Right) Of(Vector3 position, float near, float far, Transform? listener)
    {
        const float Middle = 0.70710678f;
        if (far <= 0f || !listener.Exists())
            return (Middle, Middle);
        Vector3 way = Quaternion.Inverse(listener.rotation) * (position - listener.position);
        float distance = way.magnitude;
        near = Math.Max(near, Here);
        float gain =
            distance <= near ? 1f
            : distance >= far ? 0f
            : near / distance * (far - distance) / (far - near);
        float side = distance <= Here ? 0f : way.x / distance;
        // Reduce the panning of near sounds, because they surround the listener.
        side *= Math.Min(distance / near, 1f);
        float angle = (side + 1f) * MathF.PI / 4f;
        return (gain * MathF.Cos(angle), gain * MathF.Sin(angle));
    }
}
