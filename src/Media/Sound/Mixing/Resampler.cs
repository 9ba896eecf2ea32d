using System.Runtime.CompilerServices;
using System.Runtime.Intrinsics;
using System.Runtime.Intrinsics.X86;

namespace Engine.Sound;

/// <summary>
/// Adds samples to the mix with resampling and linearly changing volume. Values between two samples are interpolated linearly.
/// </summary>
static unsafe class Resampler
{
    /// <summary>
    /// The number of bits for the fraction in a 32-bit sample position. The other bits are the index of the sample.
    /// </summary>
    public const int FractionBits = 20;

    const float FractionScale = 1f / (1 << FractionBits);

    /// <summary>Converts 16-bit samples to numbers from -1 to 1.</summary>
    const float SampleScale = 1f / 32768f;

    /// <summary>Adds one channel to both sides of the mix.</summary>
    /// <param name="samples">The samples, including the one after the last position for interpolation.</param>
    public static void Add(ReadOnlySpan<short> samples, uint position, uint step, MixChannel left, MixChannel right)
    {
        int count = left.Mix.Length;
        int frame = 0;
        fixed (short* source = samples)
        fixed (
            float* l = left.Mix,
                r = right.Mix
        )
        {
            if (Avx2.IsSupported)
            {
                var (lGain, lStep) = left.GetGains();
                var (rGain, rStep) = right.GetGains();
                var positions = Vector256.Create(position) + Vector256.Create(0u, 1, 2, 3, 4, 5, 6, 7) * step;
                for (; frame <= count - 8; frame += 8)
                {
                    var values = Interpolate(source, positions);
                    (Vector256.Load(l + frame) + values * lGain).Store(l + frame);
                    (Vector256.Load(r + frame) + values * rGain).Store(r + frame);
                    lGain += lStep;
                    rGain += rStep;
                    positions += Vector256.Create(step * 8);
                }
            }
            for (; frame < count; frame++)
            {
                float value = Interpolate(source, position + (uint)frame * step);
                l[frame] += value * left.GetGain(frame);
                r[frame] += value * right.GetGain(frame);
            }
        }
    }

    /// <summary>Adds one channel to one side of the mix.</summary>
    public static void Add(ReadOnlySpan<short> samples, uint position, uint step, MixChannel channel)
    {
        int count = channel.Mix.Length;
        int frame = 0;
        fixed (short* source = samples)
        fixed (float* mix = channel.Mix)
        {
            if (Avx2.IsSupported)
            {
                var (gain, gainStep) = channel.GetGains();
                var positions = Vector256.Create(position) + Vector256.Create(0u, 1, 2, 3, 4, 5, 6, 7) * step;
                for (; frame <= count - 8; frame += 8)
                {
                    (Vector256.Load(mix + frame) + Interpolate(source, positions) * gain).Store(mix + frame);
                    gain += gainStep;
                    positions += Vector256.Create(step * 8);
                }
            }
            for (; frame < count; frame++)
                mix[frame] += Interpolate(source, position + (uint)frame * step) * channel.GetGain(frame);
        }
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static Vector256<float> Interpolate(short* source, Vector256<uint> positions)
    {
        // A single read loads a sample and its successor as the two halves of a 32-bit number.
        var pairs = Avx2.GatherVector256((int*)source, (positions >> FractionBits).AsInt32(), sizeof(short));
        var current = Vector256.ConvertToSingle((pairs << 16) >> 16);
        var next = Vector256.ConvertToSingle(pairs >> 16);
        var fraction =
            Vector256.ConvertToSingle((positions & Vector256.Create((1u << FractionBits) - 1)).AsInt32()) * FractionScale;
        return current + (next - current) * fraction;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static float Interpolate(short* source, uint position)
    {
        uint i = position >> FractionBits;
        float fraction = (position & ((1u << FractionBits) - 1)) * FractionScale;
        return source[i] + (source[i + 1] - source[i]) * fraction;
    }

    /// <summary>A section of one side of the mix, with the volume at its start and end.</summary>
    public readonly ref struct MixChannel(Span<float> mix, float startGain, float endGain)
    {
        readonly float startGain = startGain * SampleScale;
        readonly float step = (endGain - startGain) * SampleScale / mix.Length;

        public Span<float> Mix { get; } = mix;

        public float GetGain(int frame) => startGain + step * frame;

        /// <summary>Returns the volumes of the first eight frames, and the increase for each further eight frames.</summary>
        public (Vector256<float> First, Vector256<float> Step) GetGains() =>
            (Vector256.Create(startGain) + Vector256.Create(0f, 1, 2, 3, 4, 5, 6, 7) * step, Vector256.Create(step * 8f));
    }
}
