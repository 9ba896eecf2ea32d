namespace Engine.Sound;

/// <summary>A scene object that sounds come from. It is known from its first sound on, until the last one after its end.</summary>
sealed class Emitter(SceneObject sceneObject, ulong id)
{
    /// <summary>Nearer than this a sound comes from no side.</summary>
    const float Here = 0.05f;

    public readonly Dictionary<string, string> Switches = [];
    public readonly Dictionary<string, float> Parameters = [];

    /// <summary>0 to 1, for all sounds of the object.</summary>
    public float Volume = 1f;

    public SceneObject SceneObject => sceneObject;
    public ulong Id => id;

    /// <summary>Where the object is, or was last.</summary>
    public Vector3 Position { get; private set; } = sceneObject.transform.position;

    public void Follow()
    {
        if (sceneObject.Exists())
            Position = sceneObject.transform.position;
    }

    /// <summary>
    /// How loud a sound is on each side. What carries to a distance is heard from its direction; what lies in between keeps its power
    /// on the way from one side to the other.
    /// </summary>
    public (float Left, float Right) Place(float near, float far, Transform? listener)
    {
        const float Middle = 0.70710678f;
        if (far <= 0f || !listener.Exists())
            return (Middle, Middle);
        Vector3 way = Quaternion.Inverse(listener.rotation) * (Position - listener.position);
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
