using Engine;
using SampleScene.Textures;

namespace SampleScene.Shapes;

/// <summary>Creates boulders: spheres that are deformed by noise and have a flat side.</summary>
static class Rock
{
    const int Rings = 8;
    const int Sides = 12;

    public static Mesh CreateBoulder(string name, int seed)
    {
        Mesh boulder = MeshBuilder.BuildWithDetailLevels(name, 1, builder => AddBoulder(builder, seed, 1 << builder.DetailLevel));
        boulder.coarserFrom = 1.5f;
        return boulder;
    }

    /// <param name="interval">
    /// The interval at which rings and sides are used: 1 for the full mesh, 2 for the coarser mesh. The coarser mesh is slightly
    /// smaller, because shadows use it earlier than the camera does, and the full mesh would otherwise be in its own shadow.
    /// </param>
    static void AddBoulder(MeshBuilder builder, int seed, int interval)
    {
        float size = interval > 1 ? 0.88f : 1f;
        Vector3 GetPoint(int ring, int side)
        {
            float v = (float)ring / Rings;
            float u = (float)(side % Sides) / Sides;
            var (sin, cos) = MathF.SinCos(u * MathF.Tau);
            float ringRadius = MathF.Sin(v * MathF.PI);
            Vector3 direction = new(cos * ringRadius, -MathF.Cos(v * MathF.PI), sin * ringRadius);
            // Sample the noise at positions that match at the seam and the poles.
            float bumps = Noise.GetFractal(
                direction.x * 0.15f + direction.z * 0.1f + 0.5f,
                direction.y * 0.15f - direction.z * 0.12f + 0.5f,
                12,
                3,
                seed
            );
            float flattening = MathF.Min(
                1f,
                0.75f / MathF.Max(0.1f, Vector3.Dot(direction, new Vector3(0.5f, 0.7f, -0.4f).normalized))
            );
            return Vector3.Scale(direction, new(1.15f, 0.75f, 0.95f)) * ((0.6f + bumps * 0.8f) * flattening * size);
        }
        for (int ring = 0; ring <= Rings; ring += interval)
        {
            for (int side = 0; side <= Sides; side += interval)
            {
                Vector3 position = GetPoint(ring, side);
                Vector3 up = GetPoint(Math.Min(ring + 1, Rings), side) - GetPoint(Math.Max(ring - 1, 0), side);
                Vector3 ringRadius = GetPoint(ring, side + 1) - GetPoint(ring, side + Sides - 1);
                Vector3 normal = Vector3.Cross(up, ringRadius).normalized;
                // The texture is projected from the top. Its distortion at the bottom is not visible.
                var (sin, cos) = MathF.SinCos(side * MathF.Tau / Sides);
                Vector2 uv = new Vector2(cos, sin) * (1.4f * (Rings - ring) / Rings);
                builder.Add(position, normal == default ? position.normalized : normal, uv);
            }
        }
        int sides = Sides / interval;
        for (int ring = 0; ring < Rings / interval; ring++)
        {
            for (int side = 0; side < sides; side++)
            {
                int corner = ring * (sides + 1) + side;
                builder.AddQuad(corner, corner + sides + 1, corner + sides + 2, corner + 1);
            }
        }
    }
}
