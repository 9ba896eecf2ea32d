namespace Engine.Particles;

/// <summary>
/// Calculates the maximum bounds of a particle system from its settings. Cameras need the bounds before the first particle
/// exists, and fixed bounds do not have to be updated in every frame.
/// </summary>
static class ParticleReach
{
    /// <summary>Returns the bounds in the object's local space.</summary>
    public static Bounds Of(ParticleSystem system)
    {
        ParticleMain main = system.main;
        ParticleMotion motion = system.motion;
        Transform at = system.transform;
        // Particles in world space do not move farther if the object is scaled up.
        float scale = main.inWorld ? MathF.Max(MathF.Abs(at.lossyScale.x), 1e-4f) : 1f;
        Vector3 force = system.ToObject(motion.force) / scale;
        float life = main.LongestLife;
        // The distance per unit of initial speed, and per unit of force, over the whole lifetime.
        float coasted = motion.drag > 0f ? (1f - MathF.Exp(-motion.drag * life)) / motion.drag : life;
        float fallen = motion.drag > 0f ? (life - coasted) / motion.drag : life * life * 0.5f;

        var (start, directions) = OfShape(system.shape);
        Bounds box = default;
        box.Encapsulate(Scaled(directions, main.startSpeed.min * coasted));
        box.Encapsulate(Scaled(directions, main.startSpeed.max * coasted));
        Vector3 pushed = force * fallen;
        Bounds reached = box;
        reached.SetMinMax(box.min + Vector3.Min(pushed, default), box.max + Vector3.Max(pushed, default));
        float fastest = MathF.Max(MathF.Abs(main.startSpeed.min), MathF.Abs(main.startSpeed.max)) + force.magnitude * life;
        float longest =
            MathF.Max(MathF.Abs(main.startSize.min), MathF.Abs(main.startSize.max)) * Most(system.looks.size)
            + MathF.Abs(system.looks.stretch) * fastest;
        float around = longest * 0.71f + MathF.Abs(motion.turbulence) * life * 0.5f / scale;
        reached.center += start.center;
        reached.extents += start.extents + Vector3.one * around;
        return reached;
    }

    /// <summary>Returns the largest absolute value of a size curve.</summary>
    public static float Most(AnimationCurve curve)
    {
        const int Steps = 8;
        float most = 0f;
        for (int i = 0; i <= Steps; i++)
            most = MathF.Max(most, MathF.Abs(curve.Evaluate(i / (float)Steps)));
        return most;
    }

    static (Bounds Start, Bounds Directions) OfShape(ParticleShape shape)
    {
        Bounds all = new(default, Vector3.one * 2f);
        switch (shape.kind)
        {
            case ParticleShapeKind.Box:
                return (new(default, shape.box), new(Vector3.forward, default));
            case ParticleShapeKind.Cone:
                var (lean, ahead) = MathF.SinCos(Math.Clamp(shape.angle, 0f, 90f) * Mathf.Deg2Rad);
                Bounds directions = default;
                directions.SetMinMax(new(-lean, -lean, ahead), new(lean, lean, 1f));
                return (new(default, new Vector3(2f, 2f, 0f) * shape.radius), shape.angle > 90f ? all : directions);
            default:
                return (new(default, Vector3.one * (shape.kind == ParticleShapeKind.Sphere ? shape.radius * 2f : 0f)), all);
        }
    }

    static Bounds Scaled(Bounds box, float factor) => new(box.center * factor, box.size * MathF.Abs(factor));
}
