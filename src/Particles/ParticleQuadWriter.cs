/*
 * Turns the live particles of a store into camera-facing quads and computes bounds that enclose
 * them. Write makes one pass over the particle slots, scales the camera axes by each particle's
 * size, rotates them if needed and lets Stretch replace them for moving particles. Multiply tints
 * the packed color. Quads are packed without gaps, so a quad's index can differ from its
 * particle's slot.
 */
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine.Particles;

/// <summary>Writes particles as quads that face the camera.</summary>
static class ParticleQuadWriter
{
    /// <summary>Writes four vertices for each particle and returns the bounds of all particles.</summary>
    /// <param name="right">
    /// The camera's right direction in the space of the particles; <paramref name="up"/> is its up direction.
    /// </param>
    public static Bounds Write(
        Span<EffectVertex> vertices,
        ParticleStore particles,
        ParticleTables tables,
        ParticleLooks looks,
        Vector3 right,
        Vector3 up
    )
    {
        // Halved because a quad reaches half its size to each side of its center: size 2 gives
        // corners 1 unit away along each axis.
        Vector128<float> halfRight = EffectVertex.ToVector128(right) * 0.5f,
            halfUp = EffectVertex.ToVector128(up) * 0.5f;
        // The infinities make the first live particle set both limits; the bounds are finite only
        // if there is one.
        Vector128<float> min = Vector128.Create(float.PositiveInfinity),
            max = -min,
            maxExtents = Vector128<float>.Zero;
        // Without rotation and stretch the scaled camera axes are used as they are, which saves
        // the sine and cosine work.
        bool isAligned = !particles.HasRotated && looks.stretch == 0f;
        Span<float> sines = stackalloc float[Vector256<float>.Count],
            cosines = stackalloc float[Vector256<float>.Count];

        ReadOnlySpan<float> x = particles.X,
            y = particles.Y,
            z = particles.Z,
            ages = particles.Ages,
            sizes = particles.Sizes,
            randomValues = particles.RandomValues;
        ReadOnlySpan<uint> colors = particles.Colors;
        // The slice throws if the span is too short for the live particles. The writes below are
        // unchecked, so AliveCount must not be less than the number of slots with a nonnegative
        // age.
        ref EffectVertex quad = ref MemoryMarshal.GetReference(vertices[..(particles.AliveCount * 4)]);
        for (int i = 0; i < x.Length; i++)
        {
            int lane = i % Vector256<float>.Count;
            // Rotations are fetched per block of eight slots, before dead slots are skipped: if
            // slot 8 is dead, slot 9 still needs lane 1 of that block.
            if (!isAligned && lane == 0)
                particles.GetRotations(i, sines, cosines);
            if (ages[i] < 0f)
                continue;
            float size = sizes[i] * tables.GetSize(ages[i], out Vector128<float> tint);
            // The fourth component must be zero, because the vertex combines it with the color by
            // a bitwise OR.
            var position = Vector128.Create(x[i], y[i], z[i], 0f);
            Vector128<float> horizontal = halfRight * size,
                vertical = halfUp * size;
            if (!isAligned)
            {
                (horizontal, vertical) = (
                    horizontal * cosines[lane] + vertical * sines[lane],
                    vertical * cosines[lane] - horizontal * sines[lane]
                );
                if (looks.stretch != 0f)
                    Stretch(particles.GetVelocity(i), right, up, size, looks.stretch, ref horizontal, ref vertical);
            }
            Vector128<float> color = EffectVertex.ToVector128(Multiply(colors[i], tint));
            Vector128<float> bottom = position - vertical,
                top = position + vertical;
            ReadOnlySpan<Vector64<float>> tile = tables.GetTile(ages[i], randomValues[i]);
            // The corner order, lower left, lower right, upper left, upper right, must match the
            // indices of EffectMesh.CreateQuads.
            quad = new(bottom - horizontal, color, tile[0]);
            Unsafe.Add(ref quad, 1) = new(bottom + horizontal, color, tile[1]);
            Unsafe.Add(ref quad, 2) = new(top - horizontal, color, tile[2]);
            Unsafe.Add(ref quad, 3) = new(top + horizontal, color, tile[3]);
            quad = ref Unsafe.Add(ref quad, 4);

            // A corner is offset by plus or minus both half axes, so the sum of their absolute
            // values is its largest reach per component. The largest reach is added once after the
            // loop, which can make the box larger than needed but not smaller.
            maxExtents = Vector128.Max(maxExtents, Vector128.Abs(horizontal) + Vector128.Abs(vertical));
            min = Vector128.Min(min, position);
            max = Vector128.Max(max, position);
        }
        (min, max) = (min - maxExtents, max + maxExtents);
        Bounds bounds = default;
        bounds.SetMinMax(new(min[0], min[1], min[2]), new(max[0], max[1], max[2]));
        return bounds;
    }

    /// <summary>Aligns a quad with the velocity of its particle, as projected onto the camera plane.</summary>
    static void Stretch(
        Vector3 velocity,
        Vector3 right,
        Vector3 up,
        float size,
        float stretch,
        ref Vector128<float> horizontal,
        ref Vector128<float> vertical
    )
    {
        Vector3 projected = right * Vector3.Dot(velocity, right) + up * Vector3.Dot(velocity, up);
        float speed = projected.magnitude;
        // A particle that barely moves across the view has no usable direction, so it keeps its
        // rotated axes and the division by zero is avoided.
        if (speed < 1e-4f)
            return;
        Vector3 direction = projected / speed;
        // This is the direction turned a quarter clockwise: moving along up gives right, so the
        // corners keep their winding order.
        Vector3 side = right * Vector3.Dot(direction, up) - up * Vector3.Dot(direction, right);
        horizontal = EffectVertex.ToVector128(side) * (0.5f * size);
        // With size 1, speed 2 and stretch 0.5 the half length is 1, so the quad is 2 long and
        // still 1 wide.
        vertical = EffectVertex.ToVector128(direction) * (0.5f * (size + speed * stretch));
    }

    static uint Multiply(uint color, Vector128<float> tint)
    {
        var channels = Vector128.WidenLower(Vector128.WidenLower(Vector128.CreateScalar(color).AsByte()));
        var rounded = Vector128.ConvertToInt32Native(Vector128.ConvertToSingle(channels.AsInt32()) * tint);
        // Negative products become 0 here; as unsigned values they would be huge and saturate to
        // 255. The narrowing caps the top: 200 times 1.5 is 300 and becomes 255.
        Vector128<uint> positive = Vector128.Max(rounded, Vector128<int>.Zero).AsUInt32();
        var narrowed = Vector128.NarrowWithSaturation(positive, positive);
        return Vector128.NarrowWithSaturation(narrowed, narrowed).AsUInt32()[0];
    }
}
