using System.Runtime.Intrinsics;

namespace Engine.Particles;

/// <summary>Writes particles as quads that face a camera.</summary>
static class ParticleQuads
{
    /// <summary>Writes four corners for each particle and answers the box around them.</summary>
    /// <param name="right">The right of the picture, in the space in which the particles live; <paramref name="up"/> likewise.</param>
    public static Bounds Write(
        Span<EffectVertex> corners,
        ParticleStore particles,
        ParticleTables tables,
        ParticleLooks looks,
        Vector3 right,
        Vector3 up
    )
    {
        Vector128<float> toRight = EffectVertex.Wide(right) * 0.5f,
            toTop = EffectVertex.Wide(up) * 0.5f;
        Vector128<float> least = Vector128.Create(float.PositiveInfinity),
            most = -least,
            reach = Vector128<float>.Zero;
        var pictures = new TileCutter(looks);
        bool isPlain = !particles.AreTurned && looks.stretch == 0f;
        Span<float> sines = stackalloc float[Vector256<float>.Count],
            cosines = stackalloc float[Vector256<float>.Count];

        ReadOnlySpan<float> x = particles.X,
            y = particles.Y,
            z = particles.Z,
            lived = particles.Lived,
            sizes = particles.Sizes,
            lots = particles.Lots;
        ReadOnlySpan<uint> colors = particles.Colors;
        for (int i = 0; i < x.Length; i++)
        {
            var (grown, tint) = tables.At(lived[i]);
            float size = sizes[i] * grown;
            Vector128<float> place = Vector128.Create(x[i], y[i], z[i], 0f);
            Vector128<float> along = toRight * size,
                across = toTop * size;
            if (!isPlain)
            {
                int lane = i % Vector256<float>.Count;
                if (lane == 0)
                    particles.Turns(i, sines, cosines);
                (along, across) = (along * cosines[lane] + across * sines[lane], across * cosines[lane] - along * sines[lane]);
                if (looks.stretch != 0f)
                    Stretch(particles.SpeedOf(i), right, up, size, looks.stretch, ref along, ref across);
            }
            Vector128<float> color = EffectVertex.Wide(Multiply(colors[i], tint));
            Span<EffectVertex> quad = corners.Slice(i * 4, 4);
            Vector128<float> low = place - across,
                high = place + across;
            quad[0].PlaceAndColor = EffectVertex.Join(low - along, color);
            quad[1].PlaceAndColor = EffectVertex.Join(low + along, color);
            quad[2].PlaceAndColor = EffectVertex.Join(high - along, color);
            quad[3].PlaceAndColor = EffectVertex.Join(high + along, color);
            pictures.Cut(quad, lived[i], lots[i]);

            reach = Vector128.Max(reach, Vector128.Abs(along) + Vector128.Abs(across));
            least = Vector128.Min(least, place);
            most = Vector128.Max(most, place);
        }
        (least, most) = (least - reach, most + reach);
        Bounds box = default;
        box.SetMinMax(new(least[0], least[1], least[2]), new(most[0], most[1], most[2]));
        return box;
    }

    /// <summary>Lays a quad along the way that its particle flies, as the camera sees that.</summary>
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
        Vector3 seen = right * Vector3.Dot(speed, right) + up * Vector3.Dot(speed, up);
        float pace = seen.magnitude;
        if (pace < 1e-4f)
            return;
        Vector3 direction = seen / pace;
        Vector3 side = right * Vector3.Dot(direction, up) - up * Vector3.Dot(direction, right);
        along = EffectVertex.Wide(side) * (0.5f * size);
        across = EffectVertex.Wide(direction) * (0.5f * (size + pace * stretch));
    }

    static uint Multiply(uint color, Vector128<float> tint)
    {
        Vector128<uint> channels = Vector128.WidenLower(Vector128.WidenLower(Vector128.CreateScalar(color).AsByte()));
        Vector128<int> whole = Vector128.ConvertToInt32(Vector128.ConvertToSingle(channels.AsInt32()) * tint);
        whole = Vector128.Min(Vector128.Max(whole, Vector128<int>.Zero), Vector128.Create(255));
        Vector128<short> narrow = Vector128.Narrow(whole, whole);
        return Vector128.Narrow(narrow, narrow).AsUInt32()[0];
    }
}

/// <summary>Finds the part of the texture that a particle shows.</summary>
readonly struct TileCutter(ParticleLooks looks)
{
    readonly int columns = Math.Max(looks.tiles.x, 1);
    readonly int count = Math.Max(looks.tiles.x, 1) * Math.Max(looks.tiles.y, 1);
    readonly float cycles = looks.tileCycles;
    readonly Vector2 size = new(1f / Math.Max(looks.tiles.x, 1), 1f / Math.Max(looks.tiles.y, 1));

    public void Cut(Span<EffectVertex> quad, float lived, float lot)
    {
        Vector2 corner = default;
        if (count > 1)
        {
            int tile = (int)((cycles > 0f ? lived * cycles : lot) * count) % count;
            corner = new(tile % columns * size.x, 1f - (tile / columns + 1) * size.y);
        }
        quad[0].UV = corner;
        quad[1].UV = new(corner.x + size.x, corner.y);
        quad[2].UV = new(corner.x, corner.y + size.y);
        quad[3].UV = new(corner.x + size.x, corner.y + size.y);
    }
}
