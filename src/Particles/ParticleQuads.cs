/*
 * Builds four vertices per live particle, facing the camera, and returns a box around them. For
 * each slot, Write combines the stored size with the factor and tint from the tables, derives two
 * half axes from the camera's directions, and turns or stretches them when the system asks for it.
 * Stretch overrides the turned axes, and Multiply applies the tint to the packed color before the
 * corners are written.
 */
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine.Particles;

/// <summary>Writes particles as quads that face the camera.</summary>
static class ParticleQuads
{
    /// <summary>Writes four vertices for each particle and returns the bounds of all.</summary>
    /// <param name="toTheRight">
    /// The camera's right direction in the space of the particles; <paramref name="up"/> is its up direction.
    /// </param>
    public static Bounds Write(
        Span<EffectVertex> corners,
        ParticleStore particles,
        ParticleTables tables,
        ParticleLooks looks,
        Vector3 toTheRight,
        Vector3 up
    )
    {
        // Both vectors are half a unit long if the camera directions are unit vectors, so
        // multiplying by the size gives the distance from center to edge.
        Vector128<float> toRight = EffectVertex.Wide(toTheRight) * 0.5f,
            toTop = EffectVertex.Wide(up) * 0.5f;
        Vector128<float> least = Vector128.Create(float.PositiveInfinity),
            most = -least,
            reach = Vector128<float>.Zero;
        bool isPlain = !particles.AreTurned && looks.stretch == 0f;
        // One block of sines and cosines, eight values each, is reused for the whole pass.
        Span<float> sines = stackalloc float[Vector256<float>.Count],
            cosines = stackalloc float[Vector256<float>.Count];

        ReadOnlySpan<float> x = particles.X,
            y = particles.Y,
            z = particles.Z,
            lived = particles.Lived,
            sizes = particles.Sizes,
            lots = particles.Lots;
        ReadOnlySpan<uint> colors = particles.Colors;
        // This is the only length check on the output: a span with fewer than four vertices per
        // live particle throws here, while the later writes through the reference are not checked.
        ref EffectVertex quad = ref MemoryMarshal.GetReference(corners[..(particles.Alive * 4)]);
        for (int i = 0; i < x.Length; i++)
        {
            int lane = i % Vector256<float>.Count;
            // The refill must come before the test for dead slots; otherwise a dead slot in lane 0
            // would leave the rest of the block with the values of the previous one.
            if (!isPlain && lane == 0)
                particles.Turns(i, sines, cosines);
            // A negative value marks a slot without a live particle. The output reference does not
            // advance, so the next live particle takes the next quad.
            if (lived[i] < 0f)
                continue;
            float size = sizes[i] * tables.SizeAt(lived[i], out Vector128<float> tint);
            var place = Vector128.Create(x[i], y[i], z[i], 0f);
            Vector128<float> along = toRight * size,
                across = toTop * size;
            // Both axes are computed from their old values in one assignment. With sine 1 and
            // cosine 0, along becomes the old across and across the negated old along, a quarter
            // turn counterclockwise.
            if (!isPlain)
            {
                (along, across) = (along * cosines[lane] + across * sines[lane], across * cosines[lane] - along * sines[lane]);
                if (looks.stretch != 0f)
                    Stretch(particles.SpeedOf(i), toTheRight, up, size, looks.stretch, ref along, ref across);
            }
            Vector128<float> color = EffectVertex.Wide(Multiply(colors[i], tint));
            Vector128<float> low = place - across,
                high = place + across;
            ReadOnlySpan<Vector64<float>> picture = tables.PictureAt(lived[i], lots[i]);
            quad = new(low - along, color, picture[0]);
            Unsafe.Add(ref quad, 1) = new(low + along, color, picture[1]);
            Unsafe.Add(ref quad, 2) = new(high - along, color, picture[2]);
            Unsafe.Add(ref quad, 3) = new(high + along, color, picture[3]);
            quad = ref Unsafe.Add(ref quad, 4);

            // Half axes of (1, 0, 0) and (0, 2, 0) reach 1 in x and 2 in y. The maximum over the
            // particles later widens the box of their centers.
            reach = Vector128.Max(reach, Vector128.Abs(along) + Vector128.Abs(across));
            least = Vector128.Min(least, place);
            most = Vector128.Max(most, place);
        }
        (least, most) = (least - reach, most + reach);
        Bounds box = default;
        box.SetMinMax(new(least[0], least[1], least[2]), new(most[0], most[1], most[2]));
        return box;
    }

    /// <summary>Aligns a quad with the velocity of its particle, as projected onto the camera plane.</summary>
    static void Stretch(
        Vector3 speed,
        Vector3 right,
        Vector3 up,
        float size,
        float stretch,
        ref Vector128<float> along,
        ref Vector128<float> across
    )
    {
        // Drops the part of the velocity that points toward or away from the camera; this requires
        // right and up to be perpendicular unit vectors.
        Vector3 seen = right * Vector3.Dot(speed, right) + up * Vector3.Dot(speed, up);
        float pace = seen.magnitude;
        // Returning early leaves the axes as the caller turned them, and keeps the division below
        // away from zero.
        if (pace < 1e-4f)
            return;
        Vector3 direction = seen / pace;
        Vector3 side = right * Vector3.Dot(direction, up) - up * Vector3.Dot(direction, right);
        along = EffectVertex.Wide(side) * (0.5f * size);
        // Only the axis along the motion grows with the pace; the side axis keeps half the size,
        // so faster particles look longer but not wider.
        across = EffectVertex.Wide(direction) * (0.5f * (size + pace * stretch));
    }

    static uint Multiply(uint color, Vector128<float> tint)
    {
        // Two widenings put each of the four color bytes into its own 32-bit lane, so that lane 0
        // of the tint scales the lowest byte.
        var channels = Vector128.WidenLower(Vector128.WidenLower(Vector128.CreateScalar(color).AsByte()));
        var whole = Vector128.ConvertToInt32Native(Vector128.ConvertToSingle(channels.AsInt32()) * tint);
        Vector128<uint> positive = Vector128.Max(whole, Vector128<int>.Zero).AsUInt32();
        // Saturation in both narrowing steps limits each channel to 255, so a bright tint cannot
        // wrap around or spill into the neighboring channel.
        var narrow = Vector128.NarrowWithSaturation(positive, positive);
        return Vector128.NarrowWithSaturation(narrow, narrow).AsUInt32()[0];
    }
}
