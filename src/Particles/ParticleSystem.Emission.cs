using Engine.Particles;

namespace Engine;

// The simulation step: emission, bursts and sub-emitters.
public sealed partial class ParticleSystem
{
    uint randomState = 0x9E3779B9;
    readonly ParticleTables tables = new();
    bool isFresh;
    Vector3 lastPosition;

    /// <summary>The fraction of a particle that the last step has not emitted yet.</summary>
    float emissionRemainder;

    /// <summary>
    /// Emits particles at a world position, even if the system is stopped. Does nothing while the component is disabled.
    /// </summary>
    public void Emit(int count, Vector3 position) => Emit(count, position, 0f);

    /// <param name="age">The number of seconds since the emission.</param>
    void Emit(int count, Vector3 position, float age)
    {
        if (!isActiveAndEnabled)
            return;
        if (!isSimulating)
        {
            StopIfFinished();
            if (state == State.Stopped)
            {
                Play();
                canEmit = false;
            }
            AdvanceTo(PlaybackTime);
        }
        AttachedRenderer?.ExtendBounds(position);
        var emitter = new Emitter(this);
        for (int i = 0; i < count && emitter.HasCapacity; i++)
            emitter.Add(position, age);
        if (!canEmit)
            endTime = Math.Max(endTime, simulatedTime + particles.MaxRemainingLifetime);
    }

    /// <summary>Emits all bursts of one cycle together. Used for sub-emitters.</summary>
    void EmitBursts(Vector3 position, float age)
    {
        int count = 0;
        foreach (ParticleBurst burst in emission.bursts)
            count += burst.count;
        Emit(count, position, age);
    }

    /// <summary>Initializes the emission before the first particle. Settings may have changed since Play was called.</summary>
    void InitializeEmission()
    {
        isFresh = false;
        emissionRemainder = 0f;
        lastPosition = transform.position;
        // Systems that start together get different random numbers, and so does each run of a system.
        randomState = Scramble(randomState ^ (uint)GetInstanceID() * 2654435761u ^ (uint)Time.frameCount);
        tables.Read(looks);
    }

    /// <param name="start">
    /// The start of the step in seconds since the system started; <paramref name="until"/> is its end.
    /// </param>
    /// <param name="now">The current time of the system, which can be after this step.</param>
    /// <param name="movement">The movement of the object during the step.</param>
    void Step(double start, double until, double now, Vector3 from, Vector3 movement)
    {
        float age = (float)(now - until);
        float duration = (float)(until - start);
        particles.Move(duration, ToParticles(motion.force), motion, (float)start);
        if (particles.HasDead)
        {
            TriggerSubEmitters(SubEmitterMoment.Death, age);
            particles.RemoveDead();
        }
        if (!canEmit)
            return;
        double emissionEnd = Math.Min(until, EmissionEnd);
        double emissionStart = Math.Max(start, main.startDelay);
        if (emissionEnd < emissionStart)
            return;

        int first = particles.Count;
        var emitter = new Emitter(this);
        foreach (ParticleBurst burst in emission.bursts)
            for (int i = CountBursts(emissionEnd, burst.time) - CountBursts(start, burst.time); i > 0 && emitter.HasCapacity; i--)
            for (int n = 0; n < burst.count && emitter.HasCapacity; n++)
                emitter.Add(from + movement, 0f);

        // Distribute the births over the step and move each particle for the remaining time.
        float emissionCount =
            emission.rate * (float)(emissionEnd - emissionStart)
            + (main.inWorld ? emission.rateOverDistance * movement.magnitude : 0f);
        // Invalid positions of the object must not emit particles.
        if (!float.IsFinite(emissionCount))
            emissionCount = 0f;
        for (float next = 1f - emissionRemainder; next <= emissionCount && emitter.HasCapacity; next++)
        {
            float fraction = (float)((emissionStart + (emissionEnd - emissionStart) * (next / emissionCount) - start) / duration);
            emitter.Add(from + movement * fraction, (1f - fraction) * duration);
        }
        emissionRemainder = (emissionRemainder + emissionCount) % 1f;
        if (particles.Count > first && storedSubEmitters.Length > 0)
            TriggerSubEmitters(SubEmitterMoment.Birth, age, first);
    }

    /// <summary>Returns the number of times a burst has occurred until a time.</summary>
    int CountBursts(double now, float time)
    {
        double elapsed = now - main.startDelay - time;
        if (elapsed < 0.0 || time > main.duration)
            return 0;
        return main.loop && main.duration > 0f ? 1 + (int)(elapsed / main.duration) : 1;
    }

    void TriggerSubEmitters(SubEmitterMoment moment, float age, int first = 0)
    {
        foreach (SubEmitter sub in storedSubEmitters)
        {
            if (sub.moment != moment || !sub.system.Exists() || sub.system == this)
                continue;
            for (int i = first; i < particles.Count; i++)
            {
                if (moment == SubEmitterMoment.Birth || particles.IsDead(i))
                    sub.system.EmitBursts(
                        main.inWorld ? particles.GetPosition(i) : transform.TransformPoint(particles.GetPosition(i)),
                        age
                    );
            }
        }
    }

    /// <summary>Returns a random number from 0 (inclusive) to 1 (exclusive).</summary>
    float NextRandom()
    {
        randomState = randomState * 747796405u + 2891336453u;
        return (Scramble(randomState) >> 8) * (1f / 0x1000000);
    }

    static uint Scramble(uint x)
    {
        x = (x ^ x >> 16) * 0x7FEB352Du;
        x = (x ^ x >> 15) * 0x846CA68Bu;
        return x ^ x >> 16;
    }

    /// <summary>Creates particles from the settings, in the space of the particles.</summary>
    readonly ref struct Emitter(ParticleSystem system)
    {
        readonly Matrix4x4 world = system.transform.World;
        readonly float scale = system.main.inWorld ? MathF.Abs(system.transform.lossyScale.x) : 1f;

        /// <summary>
        /// Gets whether another particle can be created. Must be checked before each one: a fast object can request an unlimited
        /// number of particles.
        /// </summary>
        public bool HasCapacity => system.particles.AliveCount < Math.Min(system.main.maxParticles, Limits.Particles.Maximum);

        /// <param name="position">The object's world position at the time of birth.</param>
        /// <param name="age">The number of seconds since the birth.</param>
        public void Add(Vector3 position, float age)
        {
            ParticleMain main = system.main;
            var (particlePosition, direction) = SampleShape(system.shape);
            Vector3 velocity = direction * main.startSpeed.At(system.NextRandom());
            if (main.inWorld)
            {
                particlePosition = position + world.MultiplyVector(particlePosition);
                velocity = world.MultiplyVector(velocity);
            }
            else if (!position.Equals((Vector3)world.GetColumn(3)))
                particlePosition += system.transform.InverseTransformPoint(position);
            system.particles.Add(
                particlePosition + velocity * age,
                velocity,
                age,
                main.lifetime.At(system.NextRandom()),
                main.startSize.At(system.NextRandom()) * scale,
                main.startRotation.At(system.NextRandom()) * Mathf.Deg2Rad,
                system.motion.spin.At(system.NextRandom()) * Mathf.Deg2Rad,
                Color.Lerp(main.startColor, main.otherStartColor, system.NextRandom()),
                system.NextRandom()
            );
        }

        (Vector3 Position, Vector3 Direction) SampleShape(ParticleShape shape)
        {
            switch (shape.kind)
            {
                case ParticleShapeKind.Box:
                    var half = new Vector3(system.NextRandom() - 0.5f, system.NextRandom() - 0.5f, system.NextRandom() - 0.5f);
                    return (Vector3.Scale(half, shape.box), Vector3.forward);
                case ParticleShapeKind.Cone:
                    float angle = system.NextRandom() * MathF.Tau;
                    float spread = MathF.Sqrt(system.NextRandom());
                    var (sin, cos) = MathF.SinCos(angle);
                    var (sideways, forward) = MathF.SinCos(shape.angle * spread * Mathf.Deg2Rad);
                    float radius = shape.radius * spread;
                    return (new(cos * radius, sin * radius, 0f), new(cos * sideways, sin * sideways, forward));
                default:
                    float height = system.NextRandom() * 2f - 1f;
                    var (y, x) = MathF.SinCos(system.NextRandom() * MathF.Tau);
                    float ringRadius = MathF.Sqrt(1f - height * height);
                    var outward = new Vector3(x * ringRadius, y * ringRadius, height);
                    float distance = shape.kind == ParticleShapeKind.Sphere ? shape.radius * MathF.Cbrt(system.NextRandom()) : 0f;
                    return (outward * distance, outward);
            }
        }
    }
}
