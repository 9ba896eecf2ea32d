namespace Engine.Sound;

/// <summary>How sounds are heard from where they are.</summary>
static class Place
{
    /// <summary>Nearer than this a sound comes from no side.</summary>
    const float Here = 0.05f;

    /// <summary>
    /// How loud a sound is on each side. What carries to a distance is heard from its direction; what lies in between keeps its power
    /// on the way from one side to the other.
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
        // Close by, it is around the listener.
        side *= Math.Min(distance / near, 1f);
        float angle = (side + 1f) * MathF.PI / 4f;
        return (gain * MathF.Cos(angle), gain * MathF.Sin(angle));
    }
}
