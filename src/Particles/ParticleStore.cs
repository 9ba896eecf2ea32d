using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine.Particles;

/// <summary>
/// The live particles of a system as a structure of arrays, sorted by age, so that eight particles are processed at once.
/// </summary>
sealed class ParticleStore
{
    const int Lanes = 8;

    float[] numbers = [];
    int capacity;

    enum Column
    {
        X,
        Y,
        Z,
        SpeedX,
        SpeedY,
        SpeedZ,

        /// <summary>
        /// The age as a fraction of the lifetime, and its increase per second. A negative value marks a removed particle.
        /// </summary>
        Lived,
        Aging,
        Size,
        Angle,
        Spin,

        /// <summary>Four bytes: red, green, blue and alpha.</summary>
        Color,

        /// <summary>A random number from 0 to 1 that the particle keeps.</summary>
        Lot,
        Count,
    }

    /// <summary>The number of removed particles that still occupy a slot. They are removed from the arrays in batches.</summary>
    int buried;

    /// <summary>Gets the number of used slots, including those of removed particles.</summary>
    public int Count { get; private set; }

    public int Alive => Count - buried;

    /// <summary>Gets whether particles reached the end of their lifetime in the last step.</summary>
    public bool HasDead { get; private set; }

    /// <summary>Gets whether any particle is rotated.</summary>
    public bool AreTurned { get; private set; }

    /// <summary>Gets the longest remaining lifetime in seconds.</summary>
    public float LongestLeft
    {
        get
        {
            Span<float> lived = All(Column.Lived),
                aging = All(Column.Aging);
            float longest = 0f;
            for (int i = 0; i < lived.Length; i++)
                if (lived[i] >= 0f)
                    longest = MathF.Max(longest, (1f - lived[i]) / aging[i]);
            return longest;
        }
    }

    public ReadOnlySpan<float> X => All(Column.X);
    public ReadOnlySpan<float> Y => All(Column.Y);
    public ReadOnlySpan<float> Z => All(Column.Z);
    public ReadOnlySpan<float> SpeedX => All(Column.SpeedX);
    public ReadOnlySpan<float> SpeedY => All(Column.SpeedY);
    public ReadOnlySpan<float> SpeedZ => All(Column.SpeedZ);
    public ReadOnlySpan<float> Lived => All(Column.Lived);
    public ReadOnlySpan<float> Sizes => All(Column.Size);
    public ReadOnlySpan<float> Lots => All(Column.Lot);
    public ReadOnlySpan<uint> Colors => MemoryMarshal.Cast<float, uint>(All(Column.Color));

    public Vector3 PlaceOf(int i) => new(X[i], Y[i], Z[i]);

    public Vector3 SpeedOf(int i) => new(SpeedX[i], SpeedY[i], SpeedZ[i]);

    /// <summary>
    /// Returns the sine and cosine of the rotation of eight particles. The first index must be a multiple of eight.
    /// </summary>
    public void Turns(int first, Span<float> sines, Span<float> cosines)
    {
        var angles = Vector256.Create<float>(numbers.AsSpan((int)Column.Angle * capacity + first, Lanes));
        var (sin, cos) = Vector256.SinCos(angles);
        sin.CopyTo(sines);
        cos.CopyTo(cosines);
    }

    public bool IsDead(int i) => Lived[i] >= 1f;

    public void Clear()
    {
        Count = buried = 0;
        HasDead = AreTurned = false;
    }

    public void Add(
        Vector3 place,
        Vector3 speed,
        float age,
        float lifetime,
        float size,
        float angle,
        float spin,
        Color color,
        float lot
    )
    {
        if (Count == capacity)
            Grow();
        int i = Count++;
        float aging = 1f / MathF.Max(lifetime, 1e-4f);
        AreTurned |= angle != 0f || spin != 0f;
        ReadOnlySpan<float> values =
        [
            place.x,
            place.y,
            place.z,
            speed.x,
            speed.y,
            speed.z,
            // A particle whose lifetime is already over ends in the next step.
            MathF.Min(age * aging, 1f),
            aging,
            size,
            angle + spin * age,
            spin,
            BitConverter.UInt32BitsToSingle(color.ToRgba32()),
            lot,
        ];
        for (int column = 0; column < values.Length; column++)
            numbers[column * capacity + i] = values[column];
    }

    /// <summary>Moves all particles.</summary>
    /// <param name="force">The acceleration in the space of the particles.</param>
    /// <param name="now">The time that animates the turbulence.</param>
    public void Move(float seconds, Vector3 force, ParticleMotion motion, float now)
    {
        float kept = MathF.Exp(-motion.drag * seconds);
        Vector3 gained = force * (motion.drag > 0f ? (1f - kept) / motion.drag : seconds);
        bool swirls = motion.turbulence != 0f;
        var dead = Vector256<float>.Zero;
        // Use references: creating a span for each column takes longer than the calculation.
        ref float first = ref MemoryMarshal.GetArrayDataReference(numbers);
        nuint column = (nuint)capacity;
        for (nuint i = 0; i < (nuint)Count; i += Lanes)
        {
            ref float at = ref Unsafe.Add(ref first, i);
            Vector256<float> lived = Load(ref at, column, Column.Lived) + Load(ref at, column, Column.Aging) * seconds;
            lived.StoreUnsafe(ref at, column * (nuint)Column.Lived);
            dead = Vector256.Max(dead, Vector256.ConditionalSelect(Within((int)i), lived, Vector256<float>.Zero));

            Vector256<float> speedX = Load(ref at, column, Column.SpeedX) * kept + Vector256.Create(gained.x),
                speedY = Load(ref at, column, Column.SpeedY) * kept + Vector256.Create(gained.y),
                speedZ = Load(ref at, column, Column.SpeedZ) * kept + Vector256.Create(gained.z);
            speedX.StoreUnsafe(ref at, column * (nuint)Column.SpeedX);
            speedY.StoreUnsafe(ref at, column * (nuint)Column.SpeedY);
            speedZ.StoreUnsafe(ref at, column * (nuint)Column.SpeedZ);

            Vector256<float> x = Load(ref at, column, Column.X),
                y = Load(ref at, column, Column.Y),
                z = Load(ref at, column, Column.Z);
            if (swirls)
                Swirl(ref x, ref y, ref z, motion, now, seconds);
            (x + speedX * seconds).StoreUnsafe(ref at, column * (nuint)Column.X);
            (y + speedY * seconds).StoreUnsafe(ref at, column * (nuint)Column.Y);
            (z + speedZ * seconds).StoreUnsafe(ref at, column * (nuint)Column.Z);
            if (AreTurned)
                (Load(ref at, column, Column.Angle) + Load(ref at, column, Column.Spin) * seconds).StoreUnsafe(
                    ref at,
                    column * (nuint)Column.Angle
                );
        }
        HasDead = Vector256.GreaterThanOrEqualAny(dead, Vector256<float>.One);
    }

    /// <summary>Marks particles at the end of their lifetime as removed.</summary>
    public void RemoveDead()
    {
        Span<float> lived = All(Column.Lived),
            aging = All(Column.Aging);
        for (int i = 0; i < lived.Length; i++)
        {
            if (lived[i] < 1f)
                continue;
            (lived[i], aging[i]) = (-1f, 0f);
            buried++;
        }
        HasDead = false;
        if (buried * 8 > Count)
            CloseRanks();
    }

    /// <summary>Compacts the arrays. The order is kept, because it is the drawing order.</summary>
    void CloseRanks()
    {
        Span<float> lived = All(Column.Lived);
        int kept = 0;
        for (int from = 0; from < lived.Length; )
        {
            while (from < lived.Length && lived[from] < 0f)
                from++;
            int to = from;
            while (to < lived.Length && lived[to] >= 0f)
                to++;
            if (kept != from)
                for (int column = 0; column < (int)Column.Count; column++)
                    Array.Copy(numbers, column * capacity + from, numbers, column * capacity + kept, to - from);
            kept += to - from;
            from = to;
        }
        (Count, buried) = (kept, 0);
        AreTurned &= kept > 0;
    }

    /// <summary>
    /// Moves particles in a turbulent flow. Each component of the flow is independent of its own axis, so the flow is free of
    /// divergence: particles neither gather nor disperse.
    /// </summary>
    static void Swirl(
        ref Vector256<float> x,
        ref Vector256<float> y,
        ref Vector256<float> z,
        ParticleMotion motion,
        float now,
        float seconds
    )
    {
        float scale = 0.5f / MathF.Max(motion.eddySize, 0.01f);
        var time = Vector256.Create(now * motion.turbulence * scale * 0.5f);
        var quarter = Vector256.Create(0.25f) - time;
        float way = motion.turbulence * seconds * 0.7f;
        Vector256<float> a = x * scale,
            b = y * scale,
            c = z * scale;
        x += (Wave(b + time) + Wave(c * 1.7f + quarter)) * way;
        y += (Wave(c + time) + Wave(a * 1.7f + quarter)) * way;
        z += (Wave(a + time) + Wave(b * 1.7f + quarter)) * way;
    }

    /// <summary>Approximates the sine of an angle in turns with an error of at most 0.001.</summary>
    static Vector256<float> Wave(Vector256<float> turns)
    {
        turns -= Vector256.Round(turns);
        var arc = turns * (Vector256.Create(8f) - Vector256.Abs(turns) * 16f);
        return arc * (Vector256.Create(0.775f) + Vector256.Abs(arc) * 0.225f);
    }

    /// <summary>Returns a mask of the used slots in a group of eight. Slots after the last particle contain old values.</summary>
    Vector256<float> Within(int first) => Vector256.LessThan(Vector256<int>.Indices, Vector256.Create(Count - first)).AsSingle();

    Span<float> All(Column column) => numbers.AsSpan((int)column * capacity, Count);

    static Vector256<float> Load(ref float at, nuint column, Column which) => Vector256.LoadUnsafe(ref at, column * (nuint)which);

    void Grow()
    {
        int larger = Math.Max(capacity * 2, Lanes * 2);
        var moved = new float[larger * (int)Column.Count];
        for (int column = 0; column < (int)Column.Count; column++)
            Array.Copy(numbers, column * capacity, moved, column * larger, capacity);
        (numbers, capacity) = (moved, larger);
    }
}
