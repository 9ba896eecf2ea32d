/*
 * Places buildings and props at fixed positions, and tells the terrain where they are. The static
 * half is tables and queries: Terrain levels the ground at BuildingSites and divides its meshes
 * according to CountLights, while IsInHouse tests positions against circles. The instance half
 * starts at Build, which creates one set of house parts per design and then calls the Add methods.
 * These take heights from the finished terrain and put objects into the shared SceneBuilder. The
 * random numbers come from one seeded sequence, so the order of the calls determines the layout.
 */
using Engine;
using SampleScene.Shapes;

namespace SampleScene.Scenery;

/// <summary>Adds the houses and the objects around them, the chapel on its hill, and the pier.</summary>
sealed class Village(SceneBuilder builder, Materials materials)
{
    /// <summary>
    /// The position of each house, its rotation in degrees and the index of its design. The front door is on the side of -z.
    /// </summary>
    static readonly (float x, float z, float angle, int design)[] houses =
    [
        (8f, 14f, 150f, 0),
        (21f, 20f, 170f, 1),
        (34f, 25f, 205f, 2),
        (2f, -14f, -15f, 2),
        (15f, -11f, -20f, 1),
        (29f, -4f, -30f, 0),
        (42f, 4f, -45f, 3),
        (48f, 34f, 130f, 3),
        (-2f, 30f, 140f, 3),
        (14f, 37f, 180f, 2),
        (32f, 42f, 190f, 0),
        (24f, -26f, 5f, 3),
        (44f, -16f, -60f, 1),
    ];

    /// <summary>
    /// Static fields are initialized from top to bottom, so this field must stay above
    /// BuildingSites, and BuildingSites above lightPositions. The initializer of lightPositions
    /// reads Terrain.PathPoints, which can start the initialization of Terrain, and that reads
    /// BuildingSites to calculate the heights. In the reverse order it would find null.
    /// </summary>
    static readonly Vector2 greenhouse = new(-7f, 8f);
    static readonly Vector2 fireside = new(-14f, -3.5f);

    public static readonly Vector2 Well = new(24f, 6.5f);

    /// <summary>The centers of the building sites, which are leveled.</summary>
    public static readonly Vector2[] BuildingSites = [.. houses.Select(house => new Vector2(house.x, house.z)), greenhouse];

    /// <summary>
    /// The positions of the lights after dark: two on each lamp post, one outside a window at the back of each house, and the
    /// fire. A script turns most of them on.
    /// </summary>
    static readonly Vector2[] lightPositions =
    [
        .. GetLampPosts(),
        .. GetLampPosts(),
        .. houses.Select(static house =>
        {
            // The front is at -z, so a positive z is behind the house. The offset is turned with
            // the house before its position is added.
            Vector3 window = Quaternion.Euler(0f, house.angle, 0f) * new Vector3(-2f, 0f, 4.2f);
            return new Vector2(house.x + window.x, house.z + window.z);
        }),
        fireside,
    ];

    /// <summary>
    /// The fixed seed gives the same layout on each run. An additional draw anywhere changes
    /// everything that is placed after it.
    /// </summary>
    readonly Random random = new(21);

    /// <summary>Determines whether a position is in a house, the chapel or the greenhouse, where no plants grow.</summary>
    public static bool IsInHouse(float x, float z)
    {
        foreach (var (houseX, houseZ, _, _) in houses)
        {
            // A circle ignores the rotation and the design of the house. For the house at (8, 14),
            // the point (12, 18) is 5.7 units away and inside, but (13, 19) is 7.1 units away and
            // outside.
            if ((new Vector2(x, z) - new Vector2(houseX, houseZ)).magnitude < 6.5f)
                return true;
        }
        return (new Vector2(x, z) - new Vector2(79f, 71f)).magnitude < 11f || (new Vector2(x, z) - greenhouse).magnitude < 5f;
    }

    /// <summary>Returns the number of lights whose range includes a part of a square.</summary>
    public static int CountLights(Vector2 center, float size)
    {
        // Terrain divides a square until at most 8 lights are counted. If more than 8 lights were
        // within this range of a single point, the division would never end, so keep that in mind
        // when moving lights or path points.
        const float LightRange = 10f;
        int count = 0;
        foreach (Vector2 lightPosition in lightPositions)
        {
            // On each axis, this is the distance beyond the square's edge, negative if the light
            // is within the edges. Negative values become 0 below, which leaves the distance to
            // the nearest point of the square. With a size of 64 around (0, 0), a light at (35,
            // 36) gives (3, 4), a distance of 5, and is counted.
            Vector2 outside = new(
                MathF.Abs(lightPosition.x - center.x) - size / 2f,
                MathF.Abs(lightPosition.y - center.y) - size / 2f
            );
            count += Vector2.Max(outside, default).magnitude < LightRange ? 1 : 0;
        }
        return count;
    }

    /// <summary>Returns the positions of the lamp posts, which are on alternating sides of the path.</summary>
    static IEnumerable<Vector2> GetLampPosts()
    {
        // The first and last points have no lamp, because the direction at a point is taken from
        // both of its neighbors. Nine points give seven posts.
        for (int i = 1; i < Terrain.PathPoints.Length - 1; i++)
        {
            Vector2 direction = (Terrain.PathPoints[i + 1] - Terrain.PathPoints[i - 1]).normalized;
            yield return Terrain.PathPoints[i] + new Vector2(direction.y, -direction.x) * (i % 2 == 0 ? 2.3f : -2.3f);
        }
    }

    /// <summary>
    /// Must run before TerrainColorMap.Paint, which reads the shaded areas of the houses as soon as
    /// it is called.
    /// </summary>
    public void Build()
    {
        // The design numbers in the houses table are indices into this array, and the chapel uses
        // index 2 for its nave. Reordering the designs changes all of them.
        House[] designs =
        [
            new("Cottage", 8.5f, 6.5f, 3.1f, 0.95f, isTimbered: true),
            new("TownHouse", 8f, 7f, 5.8f, 0.9f, isTimbered: true),
            new("FarmHouse", 11f, 7.5f, 3.3f, 0.85f, isTimbered: false),
            new("SmallHouse", 6.5f, 5.8f, 3f, 1f, isTimbered: false),
        ];
        HouseMeshes[] parts = Array.ConvertAll(designs, design => new HouseMeshes(design, builder, materials));
        for (int i = 0; i < houses.Length; i++)
        {
            var (x, z, angle, design) = houses[i];
            AddHouse($"House {i + 1}", parts[design], x, z, angle, i);
        }
        AddChapel(parts[2]);
        AddGreenhouse();
        AddPier();
        AddSquare();
        AddFences();
    }

    void AddHouse(string name, HouseMeshes parts, float x, float z, float angle, int index)
    {
        // The ground keeps 1 - 0.75 = 0.25 of its light at the center and all of it from 8 units
        // on. Where areas overlap, their factors are multiplied.
        builder.ShadedAreas.Add((new(x, z), 8f, 0.75f));
        SceneObject house = builder.Add(
            "Houses",
            name,
            SceneBuilder.GetTerrainPosition(x, z, 0.15f),
            Quaternion.Euler(0f, angle, 0f)
        );
        // The index varies the materials without random draws. Indices 3 and 8 get slate roofs.
        // Odd indices use shutter colors 0 to 2, so at least three must exist.
        parts.AddTo(
            house,
            materials.Plasters[index * 7 % materials.Plasters.Length],
            index % 5 == 3 ? materials.Slate : materials.Roof,
            index % 2 == 0 ? materials.DarkWood : materials.Shutters[index % 3]
        );
    }

    void AddChapel(HouseMeshes nave)
    {
        const float Angle = 215f;
        // The chapel is not one of the BuildingSites, so the ground is not leveled for it. This
        // single height also serves the nave.
        Vector3 position = SceneBuilder.GetTerrainPosition(76f, 72f);
        var rotation = Quaternion.Euler(0f, Angle, 0f);
        SceneObject chapel = builder.Add("Houses", "Chapel", position, rotation);
        builder.AddVisiblePart(chapel, "Tower", Chapel.CreateTower(), materials.Masonry);
        builder.AddVisiblePart(chapel, "Spire", Chapel.CreateSpire(), materials.Slate);
        builder.AddVisiblePart(chapel, "Louvres", Chapel.CreateLouvers(), materials.DarkWood).shadowCastingMode =
            ShadowCastingMode.Off;
        SceneObject body = builder.Add("Houses", "Nave", position + rotation * new Vector3(7f, 0.1f, 0f), rotation);
        nave.AddTo(body, materials.Plasters[0], materials.Slate, materials.DarkWood);
    }

    void AddGreenhouse()
    {
        SceneObject house = builder.Add(
            "Houses",
            "Greenhouse",
            SceneBuilder.GetTerrainPosition(greenhouse.x, greenhouse.y, 0.1f),
            Quaternion.Euler(0f, 60f, 0f)
        );
        builder.AddVisiblePart(house, "Base", Greenhouse.CreateBase(), materials.Masonry);
        builder.AddVisiblePart(house, "Frame", Greenhouse.CreateFrame(), materials.Iron);
        builder.AddVisiblePart(house, "Panes", Greenhouse.CreatePanes(), materials.Glass).shadowCastingMode =
            ShadowCastingMode.Off;
        Mesh bush = Tree.CreateBush("Seedlings", 5);
        for (int i = 0; i < 8; i++)
        {
            // Two rows of four, centered on the greenhouse: i = 5 is column 1 of row 1, at (-0.9,
            // 0.1, 1.2). The conversion to world space is needed because Add expects a world
            // position and the plants are not children of the greenhouse.
            Vector3 position = house.transform.TransformPoint(new(i % 4 * 1.8f - 2.7f, 0.1f, i / 4 * 2.4f - 1.2f));
            builder.AddRenderer(
                builder.Add("Plants", "Seedling", position, GetRandomRotation(), 0.9f),
                bush,
                materials.Leaves[i % 3]
            );
        }
    }

    void AddPier()
    {
        var outward = Quaternion.Euler(0f, 240f, 0f);
        // The height is 0, the water surface, rather than the terrain's height, so that the pier
        // and the boats are level with the water.
        Vector3 shore = new(-9f, 0f, -9.9f);
        foreach (Mesh section in Props.CreatePier())
            builder.AddRenderer(builder.Add("Things", "Pier", shore, outward), section, materials.Wood);
        Mesh boat = Props.CreateBoat();
        (Vector3 offset, float angle)[] boats =
        [
            (new(2.1f, 0f, 18.2f), 8f),
            (new(-2f, 0f, 20.7f), -14f),
            (new(14f, 0f, 33.2f), 70f),
        ];
        for (int i = 0; i < boats.Length; i++)
        {
            // Offsets and angles are relative to the pier, whose z axis points out over the lake.
            // The first boat is therefore turned by 240 + 8 = 248 degrees.
            Quaternion rotation = outward * Quaternion.Euler(0f, boats[i].angle, 0f);
            builder.AddRenderer(
                builder.Add("Things", "Boat", shore + outward * boats[i].offset, rotation),
                boat,
                materials.Shutters[i]
            );
        }
    }

    void AddSquare()
    {
        builder.AddRenderer(
            builder.Add("Things", "Well", SceneBuilder.GetTerrainPosition(Well.x, Well.y), GetRandomRotation()),
            Props.CreateWell(),
            materials.Masonry,
            materials.DarkWood,
            materials.Roof
        );
        SceneObject firePlace = builder.Add(
            "Things",
            "Fire Place",
            SceneBuilder.GetTerrainPosition(fireside.x, fireside.y),
            Quaternion.identity
        );
        builder.AddRenderer(firePlace, Props.CreateFirePlace(), materials.DarkWood, materials.Boulder);
        Mesh lamp = Props.CreateLamp();
        // Uses the same positions as lightPositions, so the counted lights move along with the
        // posts.
        foreach (Vector2 position in GetLampPosts())
        {
            SceneObject post = builder.Add(
                "Things",
                "Lamp",
                SceneBuilder.GetTerrainPosition(position.x, position.y),
                Quaternion.identity
            );
            builder.AddRenderer(post, lamp, materials.Iron, materials.Flame);
            Light light = SceneBuilder.AddPart(post, "Light", new(0f, 3.3f, 0f)).AddComponent<Light>();
            light.color = new(1f, 0.72f, 0.42f);
            light.intensity = 9f;
            // Must not exceed LightRange in CountLights, or a light could reach a piece of terrain
            // that does not count it.
            light.range = 9f;
        }
        // Players who start at the shore see the board. A script adds the notes.
        builder.AddRenderer(
            builder.Add("Things", "Notice Board", SceneBuilder.GetTerrainPosition(-8.3f, -32.4f), Quaternion.Euler(0f, 66f, 0f)),
            Props.CreateNoticeBoard(),
            materials.DarkWood,
            materials.Wood,
            materials.Roof
        );
        Mesh barrel = Props.CreateBarrel();
        Mesh crate = Props.CreateCrate();
        foreach (var (x, z, angle, _) in houses)
        {
            // A spot in front of the house, to one side of its middle. Each prop is then shifted
            // by up to 0.8 units along x and z.
            Vector3 offset = Quaternion.Euler(0f, angle, 0f) * new Vector3(2.6f, 0f, -4.6f);
            for (int i = 0; i < 3; i++)
            {
                float propX = x + offset.x + NextCentered(1.6f);
                float propZ = z + offset.z + NextCentered(1.6f);
                bool isCrate = random.Next(2) == 0;
                builder.AddRenderer(
                    builder.Add(
                        "Things",
                        isCrate ? "Crate" : "Barrel",
                        SceneBuilder.GetTerrainPosition(propX, propZ, -0.03f),
                        GetRandomRotation()
                    ),
                    isCrate ? crate : barrel,
                    materials.Wood
                );
            }
        }
    }

    void AddFences()
    {
        Mesh fenceMesh = Props.CreateFence();
        (Vector2 from, Vector2 to)[] fences =
        [
            (new(-12f, 18f), new(-14f, 42f)),
            (new(-14f, 42f), new(6f, 52f)),
            (new(6f, 52f), new(40f, 56f)),
            (new(52f, -8f), new(60f, 12f)),
            (new(8f, -34f), new(36f, -36f)),
            (new(36f, -36f), new(52f, -26f)),
        ];
        foreach (var (from, to) in fences)
        {
            Vector2 direction = (to - from).normalized;
            // Only whole sections of 4 units are placed, and a shorter rest stays open. The third
            // fence is 34.2 units long, so it gets 8 sections and 2.2 units remain.
            for (float distance = 0f; distance + 4f <= (to - from).magnitude; distance += 4f)
            {
                Vector2 start = from + direction * distance;
                Vector2 end = start + direction * 4f;
                // The height is taken at both ends, so that each section tilts with the slope and
                // meets the next one.
                Vector3 left = SceneBuilder.GetTerrainPosition(start.x, start.y);
                Vector3 right = SceneBuilder.GetTerrainPosition(end.x, end.y);
                // The mesh extends along the x axis.
                Quaternion rotation = Quaternion.LookRotation(right - left) * Quaternion.Euler(0f, -90f, 0f);
                builder.AddRenderer(builder.Add("Things", "Fence", left, rotation), fenceMesh, materials.Wood);
            }
        }
    }

    /// <summary>
    /// Returns a value from -size / 2 up to, but not including, size / 2.
    /// </summary>
    float NextCentered(float size) => (random.NextSingle() - 0.5f) * size;

    Quaternion GetRandomRotation() => Quaternion.Euler(0f, random.NextSingle() * 360f, 0f);
}
