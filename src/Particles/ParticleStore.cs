using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine.Particles;

/// <summary>
/// The live particles of a system in the order of their emission. They are stored as a structure of arrays, so that the CPU
/// processes eight particles at once.
/// </summary>
sealed class ParticleStore
{
    const int Lanes = 8;

    float[] data = [];
    int capacity;

    enum Column
    {
        X,
        Y,
        Z,
        VelocityX,
        VelocityY,
        VelocityZ,

        /// <summary>The age as a fraction of the lifetime. A negative value marks a removed particle.</summary>
        Age,

        /// <summary>The increase of the age per second.</summary>
        AgeRate,
        Size,
        Angle,
        Spin,

        /// <summary>Four bytes: red, green, blue and alpha.</summary>
        Color,

        /// <summary>A random number from 0 to 1 that the particle keeps.</summary>
        RandomValue,
        Count,
    }

    /// <summary>The number of removed particles that still occupy a slot. They are removed from the arrays in batches.</summary>
    int removedCount;

    /// <summary>Gets the number of used slots, including those of removed particles.</summary>
    public int Count { get; private set; }

    public int AliveCount => Count - removedCount;

    /// <summary>Gets whether particles reached the end of their lifetime in the last step.</summary>
    public bool HasDead { get; private set; }

    /// <summary>Gets whether any particle may be rotated.</summary>
    public bool HasRotated { get; private set; }

    /// <summary>Gets the longest remaining lifetime in seconds.</summary>
    public float MaxRemainingLifetime
    {
        get
        {
            Span<float> ages = GetColumn(Column.Age),
                ageRates = GetColumn(Column.AgeRate);
            float result = 0f;
            for (int i = 0; i < ages.Length; i++)
                if (ages[i] >= 0f)
                    result = MathF.Max(result, (1f - ages[i]) / ageRates[i]);
            return result;
        }
    }

    public ReadOnlySpan<float> X => GetColumn(Column.X);
    public ReadOnlySpan<float> Y => GetColumn(Column.Y);
    public ReadOnlySpan<float> Z => GetColumn(Column.Z);
    public ReadOnlySpan<float> VelocityX => GetColumn(Column.VelocityX);
    public ReadOnlySpan<float> VelocityY => GetColumn(Column.VelocityY);
    public ReadOnlySpan<float> VelocityZ => GetColumn(Column.VelocityZ);
    public ReadOnlySpan<float> Ages => GetColumn(Column.Age);
    public ReadOnlySpan<float> Sizes => GetColumn(Column.Size);
    public ReadOnlySpan<float> RandomValues => GetColumn(Column.RandomValue);
    public ReadOnlySpan<uint> Colors => MemoryMarshal.Cast<float, uint>(GetColumn(Column.Color));

    public Vector3 GetPosition(int i) => new(X[i], Y[i], Z[i]);

    public Vector3 GetVelocity(int i) => new(VelocityX[i], VelocityY[i], VelocityZ[i]);

    /// <summary>
    /// Returns the sine and cosine of the rotation of eight particles. The first index must be a multiple of eight.
    /// </summary>
    public void GetRotations(int first, Span<float> sines, Span<float> cosines)
    {
        var angles = Vector256.Create<float>(data.AsSpan((int)Column.Angle * capacity + first, Lanes));
        var (sin, cos) = Vector256.SinCos(angles);
        sin.CopyTo(sines);
        cos.CopyTo(cosines);
    }

    public bool IsDead(int i) => Ages[i] >= 1f;

    public void Clear()
    {
        Count = removedCount = 0;
        HasDead = HasRotated = false;
    }

    public void Add(
        Vector3 position,
        Vector3 velocity,
        float age,
        float lifetime,
        float size,
        float angle,
        float spin,
        Color color,
        float randomValue
    )
    {
        if (Count == capacity)
            Grow();
        int i = Count++;
        float ageRate = 1f / MathF.Max(lifetime, 1e-4f);
        HasRotated |= angle != 0f || spin != 0f;
        ReadOnlySpan<float> values =
        [
            position.x,
            position.y,
            position.z,
            velocity.x,
            velocity.y,
            velocity.z,
            // A particle whose lifetime is already over ends in the next step.
            MathF.Min(age * ageRate, 1f),
            ageRate,
            size,
            angle + spin * age,
            spin,
            BitConverter.UInt32BitsToSingle(color.ToRgba32()),
            randomValue,
        ];
        for (int column = 0; column < values.Length; column++)
            data[column * capacity + i] = values[column];
    }

    /// <summary>Moves all particles and increases their ages.</summary>
    /// <param name="force">The acceleration in the space of the particles.</param>
    /// <param name="now">The time that animates the turbulence.</param>
    public void Move(float seconds, Vector3 force, ParticleMotion motion, float now)
    {
        float damping = MathF.Exp(-motion.drag * seconds);
        Vector3 velocityChange = force * (motion.drag > 0f ? (1f - damping) / motion.drag : seconds);
        bool isTurbulent = motion.turbulence != 0f;
        var maxAges = Vector256<float>.Zero;
        // Use references: creating a span for each column takes longer than the calculation.
        ref float first = ref MemoryMarshal.GetArrayDataReference(data);
        nuint column = (nuint)capacity;
        for (nuint i = 0; i < (nuint)Count; i += Lanes)
        {
            ref float group = ref Unsafe.Add(ref first, i);
            Vector256<float> ages = Load(ref group, column, Column.Age) + Load(ref group, column, Column.AgeRate) * seconds;
            ages.StoreUnsafe(ref group, column * (nuint)Column.Age);
            maxAges = Vector256.Max(maxAges, Vector256.ConditionalSelect(GetUsedMask((int)i), ages, Vector256<float>.Zero));

            Vector256<float> velocityX = Load(ref group, column, Column.VelocityX) * damping + Vector256.Create(velocityChange.x),
                velocityY = Load(ref group, column, Column.VelocityY) * damping + Vector256.Create(velocityChange.y),
                velocityZ = Load(ref group, column, Column.VelocityZ) * damping + Vector256.Create(velocityChange.z);
            velocityX.StoreUnsafe(ref group, column * (nuint)Column.VelocityX);
            velocityY.StoreUnsafe(ref group, column * (nuint)Column.VelocityY);
            velocityZ.StoreUnsafe(ref group, column * (nuint)Column.VelocityZ);

            Vector256<float> x = Load(ref group, column, Column.X),
                y = Load(ref group, column, Column.Y),
                z = Load(ref group, column, Column.Z);
            if (isTurbulent)
                ApplyTurbulence(ref x, ref y, ref z, motion, now, seconds);
            (x + velocityX * seconds).StoreUnsafe(ref group, column * (nuint)Column.X);
            (y + velocityY * seconds).StoreUnsafe(ref group, column * (nuint)Column.Y);
            (z + velocityZ * seconds).StoreUnsafe(ref group, column * (nuint)Column.Z);
            if (HasRotated)
                (Load(ref group, column, Column.Angle) + Load(ref group, column, Column.Spin) * seconds).StoreUnsafe(
                    ref group,
                    column * (nuint)Column.Angle
                );
        }
        HasDead = Vector256.GreaterThanOrEqualAny(maxAges, Vector256<float>.One);
    }

    /// <summary>Marks particles at the end of their lifetime as removed.</summary>
    public void RemoveDead()
    {
        Span<float> ages = GetColumn(Column.Age),
            ageRates = GetColumn(Column.AgeRate);
        for (int i = 0; i < ages.Length; i++)
        {
            if (ages[i] < 1f)
                continue;
            (ages[i], ageRates[i]) = (-1f, 0f);
            removedCount++;
        }
        HasDead = false;
        if (removedCount * 8 > Count)
            Compact();
    }

    /// <summary>Compacts the arrays. The order is kept, because it is the drawing order.</summary>
    void Compact()
    {
        Span<float> ages = GetColumn(Column.Age);
        int keptCount = 0;
        for (int start = 0; start < ages.Length; )
        {
            while (start < ages.Length && ages[start] < 0f)
                start++;
            int end = start;
            while (end < ages.Length && ages[end] >= 0f)
                end++;
            if (keptCount != start)
                for (int column = 0; column < (int)Column.Count; column++)
                    Array.Copy(data, column * capacity + start, data, column * capacity + keptCount, end - start);
            keptCount += end - start;
            start = end;
        }
        (Count, removedCount) = (keptCount, 0);
        HasRotated &= keptCount > 0;
    }

    /// <summary>
    /// Moves particles in a turbulent flow. Each component of the flow is independent of its own axis, so the flow is free of
    /// divergence: particles neither gather nor disperse.
    /// </summary>
    static void ApplyTurbulence(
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
        float distance = motion.turbulence * seconds * 0.7f;
        Vector256<float> a = x * scale,
            b = y * scale,
            c = z * scale;
        x += (ApproximateSine(b + time) + ApproximateSine(c * 1.7f + quarter)) * distance;
        y += (ApproximateSine(c + time) + ApproximateSine(a * 1.7f + quarter)) * distance;
        z += (ApproximateSine(a + time) + ApproximateSine(b * 1.7f + quarter)) * distance;
    }

    /// <summary>Approximates the sine of an angle in turns with an error of at most 0.001.</summary>
    static Vector256<float> ApproximateSine(Vector256<float> turns)
    {
        turns -= Vector256.Round(turns);
        var arc = turns * (Vector256.Create(8f) - Vector256.Abs(turns) * 16f);
        return arc * (Vector256.Create(0.775f) + Vector256.Abs(arc) * 0.225f);
    }

    /// <summary>Returns a mask of the used slots in a group of eight. Slots after the last particle contain old values.</summary>
    Vector256<float> GetUsedMask(int first) =>
        Vector256.LessThan(Vector256<int>.Indices, Vector256.Create(Count - first)).AsSingle();

    Span<float> GetColumn(Column column) => data.AsSpan((int)column * capacity, Count);

    static Vector256<float> Load(ref float group, nuint column, Column index) =>
        Vector256.LoadUnsafe(ref group, column * (nuint)index);

    void Grow()
    {
        int newCapacity = Math.Max(capacity * 2, Lanes * 2);
        var newData = new float[newCapacity * (int)Column.Count];
        for (int column = 0; column < (int)Column.Count; column++)
            Array.Copy(data, column * capacity, newData, column * newCapacity, capacity);
        (data, capacity) = (newData, newCapacity);
    }
}
