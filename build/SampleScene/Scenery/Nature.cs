/*
 * Builds the landscape in a fixed order: terrain chunks with their paving, the lake, trees, bushes
 * and rocks. Plants and rocks are scattered by drawing random positions and rejecting unsuitable
 * ones, with a limit on the attempts, so that the loops end even if few positions fit. These steps
 * share one seeded random sequence, so an additional draw changes what is placed after it. Trees
 * and bushes leave their shaded areas in the scene builder, and rocks their positions. The search
 * for building sites on the far shore reads such areas.
 */
using Engine;
using NimbraRenderer;
using SampleScene.Shapes;
using SampleScene.Textures;

namespace SampleScene.Scenery;

/// <summary>Adds the terrain, the water, woods and rocks.</summary>
sealed class Nature(SceneBuilder builder, Materials materials)
{
    /// <summary>The distance from the center of the valley at which the firs start.</summary>
    const float FirDistance = 80f;

    /// <summary>The name of the child objects that display parts of a terrain chunk.</summary>
    public const string ChunkPartName = "Part";

    readonly Random random = new(33);
    /// <summary>
    /// Holds only the randomly scattered trees, not those of the garden. Both HasSpace and the
    /// limit of 340 depend on it.
    /// </summary>
    readonly List<Vector2> trees = [];

    public void Build()
    {
        AddTerrain();
        var (center, surface) = LakeSurface.Create();
        AddMesh(surface, center, materials.Water, materials.WaterFromBelow).sceneObject.tag = "SSPRPlane";
        AddTrees();
        AddBushes();
        AddRocks();
    }

    /// <summary>
    /// Adds a mesh that casts no shadows. The terrain needs none, because the sun is too high for hills to shade each other.
    /// </summary>
    MeshRenderer AddMesh(Mesh mesh, Vector3 position, params Material[] materialList)
    {
        MeshRenderer renderer = builder.AddRenderer(
            builder.Add("Land", mesh.name, position, Quaternion.identity),
            mesh,
            materialList
        );
        renderer.shadowCastingMode = ShadowCastingMode.Off;
        return renderer;
    }

    /// <summary>Adds the chunks of the terrain. The terrain is painted into tiles, which its shader reads.</summary>
    void AddTerrain()
    {
        SceneObject tiles = builder.AddRoot("RVTVolume-Sample");
        SandboxRVT map = tiles.AddComponent<SandboxRVT>();
        // This is half of the total width on the negative side, so the tile map is centered on the
        // origin.
        const float Corner = -Terrain.ChunkSize * Terrain.ChunksPerSide / 2f;
        map.m_MapOrigin = new(Corner, 0f, Corner);
        map.m_MapChunkSize = Terrain.ChunkSize;
        map.m_MapSizeInChunks = new(Terrain.ChunksPerSide, Terrain.ChunksPerSide);
        map.LODSettings = [16, 32, 64, 128, 256, 512];
        PathPaving paths = new(builder, materials);
        foreach (var (chunk, position, mesh) in Terrain.CreateChunks())
        {
            MeshRenderer chunkRenderer = AddMesh(mesh, position, materials.Ground);
            SceneObject chunkObject = chunkRenderer.sceneObject;
            foreach (Mesh part in Terrain.CreateParts(position, mesh.name))
            {
                MeshRenderer partRenderer = builder.AddVisiblePart(chunkObject, ChunkPartName, part, materials.Ground);
                partRenderer.shadowCastingMode = ShadowCastingMode.Off;
                partRenderer.sceneObject.layer = LayerMask.NameToLayer("Terrain");
                // The parts replace the mesh of the whole chunk, which would otherwise be drawn in
                // addition to them. A chunk without parts keeps its own renderer enabled.
                chunkRenderer.enabled = false;
            }
            // The chunk refers to the tile volume by name. Reading the name from the root object
            // keeps both equal if it is changed.
            SandBoxTerrain ground = chunkObject.AddComponent<SandBoxTerrain>();
            (ground.m_VolumeName, ground.m_PositionID) = (tiles.name, chunk);
            // The paving takes its offset and its mesh names from the chunk object, so the chunk
            // must already be placed and named.
            paths.AddTo(chunkObject);
        }
    }

    void AddTrees()
    {
        Mesh[] broadleaves =
        [
            Tree.CreateBroadleaf("Oak", 1, 11f),
            Tree.CreateBroadleaf("Lime", 2, 13f),
            Tree.CreateBroadleaf("AppleTree", 3, 6.5f),
        ];
        Mesh[] firs = [Tree.CreateFir("Fir", 4, 15f), Tree.CreateFir("TallFir", 5, 20f)];
        for (int i = 0; i < 2600 && trees.Count < 340; i++)
        {
            float x = NextCentered(Terrain.Size - 12f);
            float z = NextCentered(Terrain.Size - 12f);
            float height = Terrain.GetHeight(x, z);
            // Noise forms the woods, and the second term makes them denser toward the edge. It
            // rises from 0 at a distance of 70 to 0.25 at 150, where noise of 0.31 is enough to
            // reach the limit of 0.56.
            float wood =
                Noise.GetFractal(x / 512f + 0.5f, z / 512f + 0.5f, 9, 3, 301)
                + SurfaceTextures.SmoothStep(70f, 150f, MathF.Sqrt(x * x + z * z)) * 0.25f;
            if (height < 1.6f || wood < 0.56f || Terrain.GetNormal(x, z).y < 0.78f || IsBuiltUp(x, z) || !HasSpace(x, z))
                continue;
            trees.Add(new(x, z));
            // High ground favors firs. At a height of 20, noise above 0.38 is enough, while at 0
            // it must exceed 0.62.
            bool isFir =
                x * x + z * z > FirDistance * FirDistance
                && Noise.GetFractal(x / 512f + 0.5f, z / 512f + 0.5f, 7, 2, 303) + height * 0.012f > 0.62f;
            // The upper bound of 2 leaves out the apple tree, which only the garden uses.
            Mesh mesh = isFir ? firs[random.Next(firs.Length)] : broadleaves[random.Next(2)];
            // Of eight equally likely values, 0 selects the third foliage, 1 to 3 the second and 4
            // to 7 the first. Firs skip this draw.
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
        // These fixed positions are all within the circle of 44 around (21, 9), which IsBuiltUp
        // keeps free of random trees. They go through none of the checks above.
        foreach (var (x, z) in garden)
            AddTree(broadleaves[random.Next(3)], x, z, materials.Leaves[random.Next(2)]);
    }

    void AddTree(Mesh mesh, float x, float z, Material foliage)
    {
        // The radius follows from the unscaled mesh, because the random scale is only drawn below.
        builder.ShadedAreas.Add((new(x, z), mesh.bounds.extents.x * 1.1f, 0.5f));
        builder.AddRenderer(
            builder.Add(
                "Plants",
                mesh.name,
                SceneBuilder.GetTerrainPosition(x, z),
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
        Mesh[] bushes = [Tree.CreateBush("Bush", 11), Tree.CreateBush("LowBush", 12)];
        int bushCount = 0;
        for (int i = 0; i < 1500 && bushCount < 110; i++)
        {
            // The shift moves the area to x from -77 to 93, while z stays between -85 and 85.
            float x = NextCentered(170f) + 8f;
            float z = NextCentered(170f);
            if (
                Terrain.GetHeight(x, z) < 1.5f
                || Terrain.GetDistanceToPath(x, z) < 2.6f
                || Terrain.GetNormal(x, z).y < 0.85f
                || Village.IsInHouse(x, z)
            )
                continue;
            // The right factor applies first, so the bush turns around its own axis and is then
            // tilted to stand upright on the slope.
            Quaternion rotation =
                Quaternion.FromToRotation(Vector3.up, Terrain.GetNormal(x, z))
                * Quaternion.Euler(0f, random.NextSingle() * 360f, 0f);
            float size = 0.8f + random.NextSingle() * 0.6f;
            builder.ShadedAreas.Add((new(x, z), size * 1.4f, 0.5f));
            builder.AddRenderer(
                builder.Add("Plants", "Bush", SceneBuilder.GetTerrainPosition(x, z), rotation, size),
                bushes[random.Next(2)],
                materials.Leaves[random.Next(2)]
            );
            bushCount++;
        }
    }

    void AddRocks()
    {
        Mesh[] boulders =
        [
            Rock.CreateBoulder("Boulder1", 401),
            Rock.CreateBoulder("Boulder2", 402),
            Rock.CreateBoulder("Boulder3", 403),
        ];
        int rockCount = 0;
        for (int i = 0; i < 3000 && rockCount < 90; i++)
        {
            float x = NextCentered(260f);
            float z = NextCentered(260f);
            float height = Terrain.GetHeight(x, z);
            // The cube makes large rocks rare. A draw of 0.5 gives a size of only 0.675, while the
            // upper limit is 2.95.
            float size = 0.35f + MathF.Pow(random.NextSingle(), 3f) * 2.6f;
            // In the water, only use rocks that are partly above the surface.
            bool isSuitable = height < 0.8f ? height + size * 0.5f > 0.15f : Terrain.GetNormal(x, z).y < 0.86f;
            // From a height of 0.8, rocks need a slope steeper than about 31 degrees. Below it, a
            // rock of size 1 is accepted down to a height of -0.35. The distance to the path grows
            // with the size, so that large rocks do not reach onto it.
            if (!isSuitable || Terrain.GetDistanceToPath(x, z) < 2.5f + size || Village.IsInHouse(x, z))
                continue;
            var rotation = Quaternion.Euler(NextCentered(30f), random.NextSingle() * 360f, NextCentered(30f));
            Vector3 position = SceneBuilder.GetTerrainPosition(x, z, -size * 0.15f);
            builder.Boulders.Add((position, size));
            builder.AddRenderer(
                builder.Add("Land", "Boulder", position, rotation, size),
                boulders[random.Next(3)],
                materials.Boulder
            );
            rockCount++;
        }
    }

    /// <summary>Determines whether a tree at a position would have enough distance from the existing trees.</summary>
    bool HasSpace(float x, float z) => trees.TrueForAll(tree => (tree - new Vector2(x, z)).magnitude >= 5.94f);

    /// <summary>
    /// Only trees use these wide limits. Bushes and rocks have narrower ones of their own and can
    /// stand between the houses.
    /// </summary>
    static bool IsBuiltUp(float x, float z) =>
        (new Vector2(x, z) - new Vector2(21f, 9f)).magnitude < 44f
        || (new Vector2(x, z) - new Vector2(78f, 72f)).magnitude < 17f
        || Terrain.GetDistanceToPath(x, z) < 6f;

    /// <summary>
    /// Returns a value between -size / 2 and size / 2 and takes one draw from the shared sequence,
    /// even if the caller then rejects the position.
    /// </summary>
    float NextCentered(float size) => (random.NextSingle() - 0.5f) * size;
}
