using Engine;
using SampleScene.Shapes;
using SampleScene.Textures;

namespace SampleScene.Places;

/// <summary>Land, water, woods and rocks.</summary>
sealed class Nature(Placing placing, Materials materials)
{
    readonly Random random = new(33);
    readonly List<(float x, float z, float radius)> taken = [];

    public void Build()
    {
        foreach (var (place, mesh) in Ground.Chunks())
            placing.Show(placing.Add("Land", mesh.name, place, Quaternion.identity), mesh, materials.Ground);
        var (middle, surface) = Water.Surface();
        placing.Show(placing.Add("Land", "Water", middle, Quaternion.identity), surface, materials.Water).shadowCastingMode =
            ShadowCastingMode.Off;
        AddTrees();
        AddUndergrowth();
        AddRocks();
    }

    void AddTrees()
    {
        Mesh[] broad = [Tree.Broadleaf("Oak", 1, 11f), Tree.Broadleaf("Lime", 2, 13f), Tree.Broadleaf("AppleTree", 3, 6.5f)];
        Mesh[] firs = [Tree.Fir("Fir", 4, 15f), Tree.Fir("TallFir", 5, 20f)];
        for (int i = 0; i < 2600 && taken.Count < 340; i++)
        {
            float x = Next(2f * Ground.HalfSize - 12f);
            float z = Next(2f * Ground.HalfSize - 12f);
            float height = Ground.Height(x, z);
            float wood =
                Noise.Layers(x / 512f + 0.5f, z / 512f + 0.5f, 9, 3, 301)
                + Surfaces.Ramp(70f, 150f, MathF.Sqrt(x * x + z * z)) * 0.25f;
            if (height < 1.6f || wood < 0.56f || Ground.Normal(x, z).y < 0.78f || IsBuiltUp(x, z) || !Take(x, z, 4.2f))
                continue;
            bool isFir = Noise.Layers(x / 512f + 0.5f, z / 512f + 0.5f, 7, 2, 303) + height * 0.012f > 0.62f;
            Mesh mesh = isFir ? firs[random.Next(firs.Length)] : broad[random.Next(2)];
            AddTree(
                mesh,
                x,
                z,
                isFir
                    ? materials.Needles
                    : materials.Leaves[
                        random.Next(8) switch
                        {
                            0 => 2,
                            < 4 => 1,
                            _ => 0,
                        }
                    ]
            );
        }
        (float x, float z)[] garden =
        [
            (-8f, 24f),
            (-4f, 38f),
            (4f, 44f),
            (22f, 48f),
            (40f, 48f),
            (52f, 0f),
            (34f, -20f),
            (12f, -28f),
            (26f, 11f),
            (-10f, 16f),
            (56f, 22f),
            (2f, 4f),
        ];
        foreach (var (x, z) in garden)
            AddTree(broad[random.Next(3)], x, z, materials.Leaves[random.Next(2)]);
    }

    void AddTree(Mesh mesh, float x, float z, Material foliage)
    {
        placing.Shades.Add((new(x, z), mesh.bounds.extents.x * 1.1f, 0.5f));
        placing.Show(
            placing.Add(
                "Plants",
                mesh.name,
                Placing.OnGround(x, z),
                Quaternion.Euler(0f, random.NextSingle() * 360f, 0f),
                0.8f + random.NextSingle() * 0.45f
            ),
            mesh,
            materials.Bark,
            foliage
        );
    }

    void AddUndergrowth()
    {
        Mesh[] bushes = [Tree.Bush("Bush", 11), Tree.Bush("LowBush", 12)];
        Mesh tufts = Tree.Tufts("Tufts", 13, 60, 2.8f, 0.34f);
        Mesh reeds = Tree.Tufts("Reeds", 14, 26, 1.8f, 1.25f);
        int placed = 0;
        for (int i = 0; i < 4000 && placed < 420; i++)
        {
            float x = Next(170f) + 8f;
            float z = Next(170f);
            float height = Ground.Height(x, z);
            if (Ground.DistanceToPath(x, z) < 2.6f || IsInHouse(x, z) || height < -0.5f || Ground.Normal(x, z).y < 0.85f)
                continue;
            bool isShore = height < 0.45f;
            if (isShore && random.Next(3) == 0 || height is > 0.45f and < 1.5f)
                continue;
            Quaternion turn =
                Quaternion.FromToRotation(Vector3.up, Ground.Normal(x, z)) * Quaternion.Euler(0f, random.NextSingle() * 360f, 0f);
            bool isBush = !isShore && random.Next(4) == 0;
            SceneObject plant = placing.Add(
                "Plants",
                isShore ? "Reeds"
                    : isBush ? "Bush"
                    : "Tufts",
                Placing.OnGround(x, z),
                turn,
                0.8f + random.NextSingle() * 0.6f
            );
            MeshRenderer shown = placing.Show(
                plant,
                isShore ? reeds
                    : isBush ? bushes[random.Next(2)]
                    : tufts,
                isBush ? materials.Leaves[random.Next(2)] : materials.Blades
            );
            if (!isBush)
                shown.shadowCastingMode = ShadowCastingMode.Off;
            placed++;
        }
    }

    void AddRocks()
    {
        Mesh[] boulders = [Rock.Boulder("Boulder1", 401), Rock.Boulder("Boulder2", 402), Rock.Boulder("Boulder3", 403)];
        int placed = 0;
        for (int i = 0; i < 3000 && placed < 90; i++)
        {
            float x = Next(260f);
            float z = Next(260f);
            float height = Ground.Height(x, z);
            bool fits = height is > -1.2f and < 0.8f || Ground.Normal(x, z).y < 0.86f;
            if (!fits || Ground.DistanceToPath(x, z) < 3f || IsInHouse(x, z))
                continue;
            float size = 0.35f + MathF.Pow(random.NextSingle(), 3f) * 2.6f;
            Quaternion turn = Quaternion.Euler(Next(30f), random.NextSingle() * 360f, Next(30f));
            placing.Show(
                placing.Add("Land", "Boulder", Placing.OnGround(x, z, -size * 0.15f), turn, size),
                boulders[random.Next(3)],
                materials.Boulder
            );
            placed++;
        }
    }

    /// <summary>Keeps a distance to what has been placed before.</summary>
    bool Take(float x, float z, float radius)
    {
        foreach (var other in taken)
        {
            float reach = radius + other.radius;
            if ((x - other.x) * (x - other.x) + (z - other.z) * (z - other.z) < reach * reach * 0.5f)
                return false;
        }
        taken.Add((x, z, radius));
        return true;
    }

    static bool IsBuiltUp(float x, float z) =>
        (new Vector2(x, z) - new Vector2(21f, 9f)).magnitude < 44f
        || (new Vector2(x, z) - new Vector2(78f, 72f)).magnitude < 17f
        || Ground.DistanceToPath(x, z) < 6f;

    static bool IsInHouse(float x, float z)
    {
        foreach (var (houseX, houseZ, _, _) in Village.Houses)
        {
            if ((new Vector2(x, z) - new Vector2(houseX, houseZ)).magnitude < 6.5f)
                return true;
        }
        return (new Vector2(x, z) - new Vector2(79f, 71f)).magnitude < 11f
            || (new Vector2(x, z) - new Vector2(-7f, 8f)).magnitude < 5f;
    }

    float Next(float size) => (random.NextSingle() - 0.5f) * size;
}
