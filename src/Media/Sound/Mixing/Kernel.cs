using System.Runtime.CompilerServices;
using System.Runtime.Intrinsics;
using System.Runtime.Intrinsics.X86;

namespace Engine.Sound;

/// <summary>
/// Adds samples to the mix with resampling and linearly changing volume. Values between two samples are interpolated linearly.
/// </summary>
static unsafe class Kernel
{
    /// <summary>
    /// The number of bits for the fraction in a 32-bit sample position. The other bits are the index of the sample.
    /// </summary>
    public const int FractionBits = 20;

    const float Fraction = 1f / (1 << FractionBits);

    /// <summary>Converts 16-bit samples to numbers from -1 to 1.</summary>
    const float Scale = 1f / 32768f;

    /// <summary>Adds one channel to both sides of the mix.</summary>
    /// <param name="samples">The samples, including the one after the last position for interpolation.</param>
    public static void Add(ReadOnlySpan<short> samples, uint at, uint step, Side left, Side right)
    {
        int count = left.Mix.Length;
        int done = 0;
        fixed (short* from = samples)
        fixed (
            float* l = left.Mix,
                r = right.Mix
        )
        {
            if (Avx2.IsSupported)
            {
                var (lGain, lStep) = left.Gains();
                var (rGain, rStep) = right.Gains();
                var places = Vector256.Create(at) + Vector256.Create(0u, 1, 2, 3, 4, 5, 6, 7) * step;
                for (; done <= count - 8; done += 8)
                {
                    var values = Sample(from, places);
                    (Vector256.Load(l + done) + values * lGain).Store(l + done);
                    (Vector256.Load(r + done) + values * rGain).Store(r + done);
                    lGain += lStep;
                    rGain += rStep;
                    places += Vector256.Create(step * 8);
                }
            }
            for (; done < count; done++)
            {
                float value = Sample(from, at + (uint)done * step);
                l[done] += value * left.GainAt(done);
                r[done] += value * right.GainAt(done);
            }
        }
    }

    /// <summary>Adds one channel to one side of the mix.</summary>
    public static void Add(ReadOnlySpan<short> samples, uint at, uint step, Side side)
    {
        int count = side.Mix.Length;
        int done = 0;
        fixed (short* from = samples)
        fixed (float* mix = side.Mix)
        {
            if (Avx2.IsSupported)
            {
                var (gain, gainStep) = side.Gains();
                var places = Vector256.Create(at) + Vector256.Create(0u, 1, 2, 3, 4, 5, 6, 7) * step;
                for (; done <= count - 8; done += 8)
                {
                    (Vector256.Load(mix + done) + Sample(from, places) * gain).Store(mix + done);
                    gain += gainStep;
                    places += Vector256.Create(step * 8);
                }
            }
            for (; done < count; done++)
                mix[done] += Sample(from, at + (uint)done * step) * side.GainAt(done);
        }
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static Vector256<float> Sample(short* from, Vector256<uint> places)
    {
        // A single read loads a sample and its successor as the two halves of a 32-bit number.
        var pairs = Avx2.GatherVector256((int*)from, (places >> FractionBits).AsInt32(), sizeof(short));
        var here = Vector256.ConvertToSingle((pairs << 16) >> 16);
        var next = Vector256.ConvertToSingle(pairs >> 16);
        var part = Vector256.ConvertToSingle((places & Vector256.Create((1u << FractionBits) - 1)).AsInt32()) * Fraction;
        return here + (next - here) * part;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static float Sample(short* from, uint place)
    {
        uint i = place >> FractionBits;
        float part = (place & ((1u << FractionBits) - 1)) * Fraction;
        return from[i] + (from[i + 1] - from[i]) * part;
    }

    /// <summary>A section of one side of the mix, with the volume at its start and end.</summary>
    public readonly ref struct Side(Span<float> mix, float from, float to)
    {
        readonly float from = from * Scale;
        readonly float step = (to - from) * Scale / mix.Length;

        public Span<float> Mix { get; } = mix;

        public float GainAt(int frame) => from + step * frame;

        /// <summary>Returns the volumes of the first eight frames, and the increase for each further eight frames.</summary>
        public (Vector256<float> First, Vector256<float> Step) Gains() =>
            (Vector256.Create(from) + Vector256.Create(0f, 1, 2, 3, 4, 5, 6, 7) * step, Vector256.Create(step * 8f));
    }
}
