using Engine.Particles;

namespace Engine;

// The simulation step: emission, bursts and sub-emitters.
public sealed partial class ParticleSystem
{
    uint lot = 0x9E3779B9;
    readonly ParticleTables tables = new();
    bool isFresh;
    Vector3 lastPosition;

    /// <summary>The fraction of the next particle that has accumulated.</summary>
    float due;

    /// <summary>Emits particles at a world position, even if the system is stopped.</summary>
    public void Emit(int count, Vector3 position) => Emit(count, position, 0f);

    /// <param name="age">The number of seconds since the emission.</param>
    void Emit(int count, Vector3 position, float age)
    {
        if (!isActiveAndEnabled)
            return;
        if (!isMoving)
        {
            EndInTime();
            if (state == State.Stopped)
            {
                Play();
                emits = false;
            }
            AdvanceTo(Now);
        }
        DrawnBy?.Include(position);
        var births = new Births(this);
        for (int i = 0; i < count && births.HaveRoom; i++)
            births.Add(position, age);
        if (!emits)
            end = Math.Max(end, moved + particles.LongestLeft);
    }

    /// <summary>Emits all bursts of one cycle together. Used for sub-emitters.</summary>
    void SendBursts(Vector3 position, float age)
    {
        int count = 0;
        foreach (ParticleBurst burst in emission.bursts)
            count += burst.count;
        Emit(count, position, age);
    }

    /// <summary>Initializes the emission before the first particle. Settings may have changed since Play was called.</summary>
    void MakeReady()
    {
        isFresh = false;
        due = 0f;
        lastPosition = transform.position;
        // Systems that start together get different random numbers, and so does each run of a system.
        lot = Mix(lot ^ (uint)GetInstanceID() * 2654435761u ^ (uint)Time.frameCount);
        tables.Read(looks);
    }

    /// <param name="start">
    /// The start of the step in seconds since the system started; <paramref name="until"/> is its end.
    /// </param>
    /// <param name="now">The current time of the system, which can be after this step.</param>
    /// <param name="way">The movement of the object during the step.</param>
    void Step(double start, double until, double now, Vector3 from, Vector3 way)
    {
        float ago = (float)(now - until);
        float length = (float)(until - start);
        particles.Move(length, ToParticles(motion.force), motion, (float)start);
        if (particles.HasDead)
        {
            Announce(SubEmitterMoment.Death, ago);
            particles.RemoveDead();
        }
        if (!emits)
            return;
        double end = Math.Min(until, EmissionEnd);
        double begin = Math.Max(start, main.startDelay);
        if (end < begin)
            return;

        int first = particles.Count;
        var births = new Births(this);
        foreach (ParticleBurst burst in emission.bursts)
            for (int i = BurstsUntil(end, burst.time) - BurstsUntil(start, burst.time); i > 0 && births.HaveRoom; i--)
            for (int n = 0; n < burst.count && births.HaveRoom; n++)
                births.Add(from + way, 0f);

        // Distribute the births over the step and move each particle for the remaining time.
        float wanted = emission.rate * (float)(end - begin) + (main.inWorld ? emission.rateOverDistance * way.magnitude : 0f);
        // Invalid positions of the object must not emit particles.
        if (!float.IsFinite(wanted))
            wanted = 0f;
        for (float next = 1f - due; next <= wanted && births.HaveRoom; next++)
        {
            float when = (float)((begin + (end - begin) * (next / wanted) - start) / length);
            births.Add(from + way * when, (1f - when) * length);
        }
        due = (due + wanted) % 1f;
        if (particles.Count > first && sentOut.Length > 0)
            Announce(SubEmitterMoment.Birth, ago, first);
    }

    /// <summary>Returns the number of times a burst has occurred until a time.</summary>
    int BurstsUntil(double now, float time)
    {
        double since = now - main.startDelay - time;
        if (since < 0.0 || time > main.duration)
            return 0;
        return main.loop && main.duration > 0f ? 1 + (int)(since / main.duration) : 1;
    }

    void Announce(SubEmitterMoment moment, float ago, int first = 0)
    {
        foreach (SubEmitter sub in sentOut)
        {
            if (sub.moment != moment || !sub.system.Exists() || sub.system == this)
                continue;
            for (int i = first; i < particles.Count; i++)
            {
                if (moment == SubEmitterMoment.Birth || particles.IsDead(i))
                    sub.system.SendBursts(
                        main.inWorld ? particles.PlaceOf(i) : transform.TransformPoint(particles.PlaceOf(i)),
                        ago
                    );
            }
        }
    }

    /// <summary>Returns a random number from 0 (inclusive) to 1 (exclusive).</summary>
    float Draw()
    {
        lot = lot * 747796405u + 2891336453u;
        return (Mix(lot) >> 8) * (1f / 0x1000000);
    }

    static uint Mix(uint x)
    {
        x = (x ^ x >> 16) * 0x7FEB352Du;
        x = (x ^ x >> 15) * 0x846CA68Bu;
        return x ^ x >> 16;
    }

    /// <summary>Creates particles from the settings, in the space of the particles.</summary>
    readonly ref struct Births(ParticleSystem system)
    {
        readonly Matrix4x4 world = system.transform.World;
        readonly float scale = system.main.inWorld ? MathF.Abs(system.transform.lossyScale.x) : 1f;

        /// <summary>
        /// Gets whether another particle can be created. Must be checked before each one: a fast object can request an unlimited
        /// number of particles.
        /// </summary>
        public bool HaveRoom => system.particles.Alive < Math.Min(system.main.maxParticles, Limits.Particles.Most);

        /// <param name="position">The object's world position at the time of birth.</param>
        /// <param name="age">The number of seconds since the birth.</param>
        public void Add(Vector3 position, float age)
        {
            ParticleMain main = system.main;
            var (place, direction) = FromShape(system.shape);
            Vector3 velocity = direction * main.startSpeed.At(system.Draw());
            if (main.inWorld)
            {
                place = position + world.MultiplyVector(place);
                velocity = world.MultiplyVector(velocity);
            }
            else if (!position.Equals((Vector3)world.GetColumn(3)))
                place += system.transform.InverseTransformPoint(position);
            system.particles.Add(
                place + velocity * age,
                velocity,
                age,
                main.lifetime.At(system.Draw()),
                main.startSize.At(system.Draw()) * scale,
                main.startRotation.At(system.Draw()) * Mathf.Deg2Rad,
                system.motion.spin.At(system.Draw()) * Mathf.Deg2Rad,
                Color.Lerp(main.startColor, main.otherStartColor, system.Draw()),
                system.Draw()
            );
        }

        (Vector3 Place, Vector3 Direction) FromShape(ParticleShape shape)
        {
            switch (shape.kind)
            {
                case ParticleShapeKind.Box:
                    var half = new Vector3(system.Draw() - 0.5f, system.Draw() - 0.5f, system.Draw() - 0.5f);
                    return (Vector3.Scale(half, shape.box), Vector3.forward);
                case ParticleShapeKind.Cone:
                    float turn = system.Draw() * MathF.Tau;
                    float away = MathF.Sqrt(system.Draw());
                    var (sin, cos) = MathF.SinCos(turn);
                    var (lean, ahead) = MathF.SinCos(shape.angle * away * Mathf.Deg2Rad);
                    float radius = shape.radius * away;
                    return (new(cos * radius, sin * radius, 0f), new(cos * lean, sin * lean, ahead));
                default:
                    float height = system.Draw() * 2f - 1f;
                    var (y, x) = MathF.SinCos(system.Draw() * MathF.Tau);
                    float ring = MathF.Sqrt(1f - height * height);
                    var outward = new Vector3(x * ring, y * ring, height);
                    float reach = shape.kind == ParticleShapeKind.Sphere ? shape.radius * MathF.Cbrt(system.Draw()) : 0f;
                    return (outward * reach, outward);
            }
        }
    }
}
