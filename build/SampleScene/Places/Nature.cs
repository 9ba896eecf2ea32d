/*
 * Fills the landscape in a fixed order: terrain chunks, water, trees, bushes, rocks. Plants and
 * rocks are scattered by trial: each loop draws a random position, rejects unsuitable ground and
 * stops at a target count or after a maximum number of attempts. One seeded random generator
 * serves all of these loops, so a draw that is added, removed or moved changes everything placed
 * after it. Shades and boulders are also recorded in the shared Placing, where other code can read
 * them.
 */
using Engine;
using NimbraRenderer;
using SampleScene.Shapes;
using SampleScene.Textures;

namespace SampleScene.Places;

/// <summary>Adds the terrain, the water, woods and rocks.</summary>
sealed class Nature(Placing placing, Materials materials)
{
    /// <summary>The distance from the center of the valley at which the firs start.</summary>
    const float FirstFirs = 80f;

    /// <summary>The name of the child objects that display parts of a chunk.</summary>
    public const string PartOfGround = "Part";

    readonly Random random = new(33);
    /// <summary>
    /// Holds only the trees of the woods, for the spacing test and the limit. Garden trees are not
    /// in it.
    /// </summary>
    readonly List<Vector2> trees = [];

    public void Build()
    {
        AddGround();
        var (middle, surface) = Water.Surface();
        AddLand(surface, middle, materials.Water, materials.WaterFromBelow).sceneObject.tag = "SSPRPlane";
        AddTrees();
        AddBushes();
        AddRocks();
    }

    /// <summary>
    /// Adds a mesh without shadows. The sun is higher than the slopes are steep, so the terrain casts no shadows on itself.
    /// </summary>
    MeshRenderer AddLand(Mesh mesh, Vector3 place, params Material[] surfaces)
    {
        MeshRenderer land = placing.Show(placing.Add("Land", mesh.name, place, Quaternion.identity), mesh, surfaces);
        land.shadowCastingMode = ShadowCastingMode.Off;
        return land;
    }

    /// <summary>Adds the chunks of the terrain. The terrain is painted into tiles, which its shader reads.</summary>
    void AddGround()
    {
        SceneObject tiles = placing.Root("RVTVolume-Sample");
        SandboxRVT map = tiles.AddComponent<SandboxRVT>();
        // This is -256, outside the terrain's edge at -200, because the eight chunks per side span
        // 512 units.
        const float Corner = -Ground.ChunkSize * Ground.ChunksPerSide / 2f;
        map.m_MapOrigin = new(Corner, 0f, Corner);
        map.m_MapChunkSize = Ground.ChunkSize;
        map.m_MapSizeInChunks = new(Ground.ChunksPerSide, Ground.ChunksPerSide);
        map.LODSettings = [16, 32, 64, 128, 256, 512];
        Paths paths = new(placing, materials);
        foreach (var (chunk, place, mesh) in Ground.Chunks())
        {
            MeshRenderer whole = AddLand(mesh, place, materials.Ground);
            SceneObject land = whole.sceneObject;
            // Parts is empty unless too many lamps reach the chunk. Otherwise the parts replace
            // the whole mesh, whose renderer is turned off so that the same ground is not drawn
            // twice. Its object stays, as it is the parent of the parts and carries the terrain
            // component.
            foreach (Mesh part in Ground.Parts(place, mesh.name))
            {
                MeshRenderer shown = placing.ShowPart(land, PartOfGround, part, materials.Ground);
                shown.shadowCastingMode = ShadowCastingMode.Off;
                shown.sceneObject.layer = LayerMask.NameToLayer("Terrain");
                whole.enabled = false;
            }
            // The volume name is taken from the tiles object, so the two agree. The chunk indices
            // run from -4 to 3.
            SandBoxTerrain ground = land.AddComponent<SandBoxTerrain>();
            (ground.m_VolumeName, ground.m_PositionID) = (tiles.name, chunk);
            paths.LayOn(land);
        }
    }

    void AddTrees()
    {
        Mesh[] broad = [Tree.Broadleaf("Oak", 1, 11f), Tree.Broadleaf("Lime", 2, 13f), Tree.Broadleaf("AppleTree", 3, 6.5f)];
        Mesh[] firs = [Tree.Fir("Fir", 4, 15f), Tree.Fir("TallFir", 5, 20f)];
        // Ends at 340 trees or after 2600 attempts, so crowded or unsuitable ground cannot make it
        // run forever.
        for (int i = 0; i < 2600 && trees.Count < 340; i++)
        {
            float x = Next(Ground.Size - 12f);
            float z = Next(Ground.Size - 12f);
            float height = Ground.Height(x, z);
            // Distance from the center adds up to 0.25 to the noise. To reach 0.56, the noise
            // alone must suffice in the valley, but 0.31 is enough on the outer hills.
            float wood =
                Noise.Layers(x / 512f + 0.5f, z / 512f + 0.5f, 9, 3, 301)
                + Surfaces.Ramp(70f, 150f, MathF.Sqrt(x * x + z * z)) * 0.25f;
            if (height < 1.6f || wood < 0.56f || Ground.Normal(x, z).y < 0.78f || IsBuiltUp(x, z) || !HasRoom(x, z))
                continue;
            trees.Add(new(x, z));
            // Height favors firs: at 20 units it adds 0.24, so noise above 0.38 is enough.
            bool isFir =
                x * x + z * z > FirstFirs * FirstFirs
                && Noise.Layers(x / 512f + 0.5f, z / 512f + 0.5f, 7, 2, 303) + height * 0.012f > 0.62f;
            // Next(2) leaves out the apple tree, which only the garden uses.
            Mesh mesh = isFir ? firs[random.Next(firs.Length)] : broad[random.Next(2)];
            // Of the eight equally likely draws, one selects leaves 2, three select leaves 1 and
            // four select leaves 0.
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
            (31f, 8.5f),
            (-10f, 16f),
            (56f, 22f),
            (2f, 4f),
        ];
        // These hand-picked spots skip the tests for slope, buildings and spacing, since many lie
        // inside the area that IsBuiltUp keeps free of woods.
        foreach (var (x, z) in garden)
            AddTree(broad[random.Next(3)], x, z, materials.Leaves[random.Next(2)]);
    }

    void AddTree(Mesh mesh, float x, float z, Material foliage)
    {
        // The shade is a circle on the ground, given by its middle and radius. FarShore tests such
        // circles to keep its buildings clear of trees.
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

    void AddBushes()
    {
        Mesh[] bushes = [Tree.Bush("Bush", 11), Tree.Bush("LowBush", 12)];
        int placed = 0;
        for (int i = 0; i < 1500 && placed < 110; i++)
        {
            // The range is shifted toward the village: x runs from -77 to 93, z from -85 to 85.
            float x = Next(170f) + 8f;
            float z = Next(170f);
            if (
                Ground.Height(x, z) < 1.5f
                || Ground.DistanceToPath(x, z) < 2.6f
                || Ground.Normal(x, z).y < 0.85f
                || Village.IsInHouse(x, z)
            )
                continue;
            // The random turn applies first, around the bush's own axis, and then the tilt onto
            // the slope. In the reverse order, the turn would swing the bush away from the normal.
            Quaternion turn =
                Quaternion.FromToRotation(Vector3.up, Ground.Normal(x, z)) * Quaternion.Euler(0f, random.NextSingle() * 360f, 0f);
            float size = 0.8f + random.NextSingle() * 0.6f;
            placing.Shades.Add((new(x, z), size * 1.4f, 0.5f));
            placing.Show(
                placing.Add("Plants", "Bush", Placing.OnGround(x, z), turn, size),
                bushes[random.Next(2)],
                materials.Leaves[random.Next(2)]
            );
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
            // The cube makes small rocks common: a draw of 0.5 gives 0.675, while the largest
            // approach 2.95.
            float size = 0.35f + MathF.Pow(random.NextSingle(), 3f) * 2.6f;
            // In the water, only use rocks that are partly above the surface.
            bool fits = height < 0.8f ? height + size * 0.5f > 0.15f : Ground.Normal(x, z).y < 0.86f;
            // On land, only slopes steeper than about 30 degrees get rocks. The clearance from the
            // path grows with the size, so large boulders do not reach into it.
            if (!fits || Ground.DistanceToPath(x, z) < 2.5f + size || Village.IsInHouse(x, z))
                continue;
            var turn = Quaternion.Euler(Next(30f), random.NextSingle() * 360f, Next(30f));
            // Sinks the rock by 15% of its size, so that it does not appear to rest on a point.
            Vector3 place = Placing.OnGround(x, z, -size * 0.15f);
            placing.Boulders.Add((place, size));
            placing.Show(placing.Add("Land", "Boulder", place, turn, size), boulders[random.Next(3)], materials.Boulder);
            placed++;
        }
    }

    /// <summary>Determines whether a tree at a position would have enough distance from the existing trees.</summary>
    bool HasRoom(float x, float z) => trees.TrueForAll(tree => (tree - new Vector2(x, z)).magnitude >= 5.94f);

    /// <summary>
    /// Keeps the woods out of two circles, around the village and the chapel, and off a strip of 6
    /// units on each side of the path.
    /// </summary>
    static bool IsBuiltUp(float x, float z) =>
        (new Vector2(x, z) - new Vector2(21f, 9f)).magnitude < 44f
        || (new Vector2(x, z) - new Vector2(78f, 72f)).magnitude < 17f
        || Ground.DistanceToPath(x, z) < 6f;

    /// <summary>
    /// Returns a value centered on zero: Next(260) lies between -130 and 130.
    /// </summary>
    float Next(float size) => (random.NextSingle() - 0.5f) * size;
}
