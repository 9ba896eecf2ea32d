namespace Engine.Particles;

/// <summary>
/// Calculates the maximum bounds of a particle system from its settings. Cameras need the bounds before the first particle
/// exists, and fixed bounds do not have to be updated in every frame.
/// </summary>
static class ParticleBounds
{
    /// <summary>
    /// Returns the bounds of all particles that the system can emit at the current position of its object, in local space.
    /// </summary>
    public static Bounds Calculate(ParticleSystem system)
    {
        ParticleMain main = system.main;
        ParticleMotion motion = system.motion;
        Transform transform = system.transform;
        // Particles in world space do not move farther if the object is scaled up.
        float scale = main.inWorld ? MathF.Max(MathF.Abs(transform.lossyScale.x), 1e-4f) : 1f;
        Vector3 force = system.ToObject(motion.force) / scale;
        float lifetime = main.MaxLifetime;
        // The distance per unit of initial speed, and per unit of force, over the whole lifetime.
        float speedDistance = motion.drag > 0f ? (1f - MathF.Exp(-motion.drag * lifetime)) / motion.drag : lifetime;
        float forceDistance = motion.drag > 0f ? (lifetime - speedDistance) / motion.drag : lifetime * lifetime * 0.5f;

        var (start, directions) = GetShapeBounds(system.shape);
        Bounds bounds = default;
        bounds.Encapsulate(Scale(directions, main.startSpeed.min * speedDistance));
        bounds.Encapsulate(Scale(directions, main.startSpeed.max * speedDistance));
        Vector3 forceOffset = force * forceDistance;
        Bounds result = bounds;
        result.SetMinMax(bounds.min + Vector3.Min(forceOffset, default), bounds.max + Vector3.Max(forceOffset, default));
        float maxSpeed = MathF.Max(MathF.Abs(main.startSpeed.min), MathF.Abs(main.startSpeed.max)) + force.magnitude * lifetime;
        float maxSize =
            MathF.Max(MathF.Abs(main.startSize.min), MathF.Abs(main.startSize.max)) * GetMaxSize(system.looks.size)
            + MathF.Abs(system.looks.stretch) * maxSpeed;
        float margin = maxSize * 0.71f + MathF.Abs(motion.turbulence) * lifetime * 0.5f / scale;
        result.center += start.center;
        result.extents += start.extents + Vector3.one * margin;
        return result;
    }

    /// <summary>Returns the largest absolute value of a size curve at nine evenly distributed times.</summary>
    public static float GetMaxSize(AnimationCurve curve)
    {
        const int Steps = 8;
        float result = 0f;
        for (int i = 0; i <= Steps; i++)
            result = MathF.Max(result, MathF.Abs(curve.Evaluate(i / (float)Steps)));
        return result;
    }

    static (Bounds Start, Bounds Directions) GetShapeBounds(ParticleShape shape)
    {
        Bounds allDirections = new(default, Vector3.one * 2f);
        switch (shape.kind)
        {
            case ParticleShapeKind.Box:
                return (new(default, shape.box), new(Vector3.forward, default));
            case ParticleShapeKind.Cone:
                var (sideways, forward) = MathF.SinCos(Math.Clamp(shape.angle, 0f, 90f) * Mathf.Deg2Rad);
                Bounds directions = default;
                directions.SetMinMax(new(-sideways, -sideways, forward), new(sideways, sideways, 1f));
                return (new(default, new Vector3(2f, 2f, 0f) * shape.radius), shape.angle > 90f ? allDirections : directions);
            default:
                return (
                    new(default, Vector3.one * (shape.kind == ParticleShapeKind.Sphere ? shape.radius * 2f : 0f)),
                    allDirections
                );
        }
    }

    static Bounds Scale(Bounds bounds, float factor) => new(bounds.center * factor, bounds.size * MathF.Abs(factor));
}
