/*
 * Turns fixed tables of coordinates into scene objects, which enter the scene through the shared
 * Placing. Build is the entry point: it prepares one HouseParts per design, then places the
 * houses, chapel, greenhouse, pier, square and fences in turn. The static members need no instance
 * and answer layout questions from the same tables, such as where plants may not grow or how many
 * lamps reach a square. Random turns and offsets come from one seeded generator, so the order of
 * the steps in Build affects the result.
 */
using Engine;
using SampleScene.Shapes;

namespace SampleScene.Places;

/// <summary>Adds the houses and the objects around them, the chapel on its hill, and the pier.</summary>
sealed class Village(Placing placing, Materials materials)
{
    /// <summary>The position of each house, the direction of its front door and the index of its design.</summary>
    static readonly (float x, float z, float turn, int design)[] houses =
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
    /// Static initializers run from top to bottom, so greenhouse and fireside have to stay above
    /// Sites and lamps. Below them, they would still be (0, 0) when those arrays copy them.
    /// </summary>
    static readonly Vector2 greenhouse = new(-7f, 8f);
    static readonly Vector2 fireside = new(-14f, -3.5f);

    /// <summary>
    /// Paths centers its round paving here too, but the standing points in Ways.Make are separate
    /// numbers that have to be moved along with the well.
    /// </summary>
    public static readonly Vector2 Well = new(24f, 6.5f);

    /// <summary>The centers of the building sites, which are leveled.</summary>
    public static readonly Vector2[] Sites = [.. houses.Select(house => new Vector2(house.x, house.z)), greenhouse];

    /// <summary>
    /// The positions of the lights after dark: two on each lamp post, one behind the window next to each front door, and the
    /// fire. A script turns most of them on.
    /// </summary>
    static readonly Vector2[] lamps =
    [
        .. Posts(),
        .. Posts(),
        .. houses.Select(static house =>
        {
            // The offset is given in the frame of the house, then turned with it, so a new turn in
            // the table also moves this light.
            Vector3 window = Quaternion.Euler(0f, house.turn, 0f) * new Vector3(-2f, 0f, 4.2f);
            return new Vector2(house.x + window.x, house.z + window.z);
        }),
        fireside,
    ];

    /// <summary>
    /// The fixed seed repeats the same layout on each run. An extra draw shifts the values of
    /// everything placed after it: first the seedlings, then the well, then the barrels and crates.
    /// </summary>
    readonly Random random = new(21);

    /// <summary>Determines whether a position is in a house, the chapel or the greenhouse, where no plants grow.</summary>
    public static bool IsInHouse(float x, float z)
    {
        foreach (var (houseX, houseZ, _, _) in houses)
        {
            // The circle ignores the turn and design of the house. For the house at (8, 14), the
            // point (12, 18) is 5.7 away and inside, while (13, 19) is 7.1 away and outside.
            if ((new Vector2(x, z) - new Vector2(houseX, houseZ)).magnitude < 6.5f)
                return true;
        }
        // The chapel's circle has its own center, which is not derived from the position in
        // AddChapel. Moving the chapel means changing both.
        return (new Vector2(x, z) - new Vector2(79f, 71f)).magnitude < 11f || (new Vector2(x, z) - greenhouse).magnitude < 5f;
    }

    /// <summary>Returns the number of lights whose range includes a part of a square.</summary>
    public static int LampsIn(Vector2 middle, float size)
    {
        // This is slightly more than the range of 9 that AddSquare gives the lights on the posts.
        const float Reach = 10f;
        int count = 0;
        foreach (Vector2 lamp in lamps)
        {
            // Per axis, this is the distance from the lamp to the edge of the square, negative
            // between the edges. Clamping negatives to zero leaves the distance to the nearest
            // point of the square. With size 16 around (0, 0), a lamp at (14, 3) gives (6, -5),
            // then (6, 0), and counts; one at (17, 17) gives (9, 9), which is 12.7 away, and does
            // not.
            Vector2 beside = new(MathF.Abs(lamp.x - middle.x) - size / 2f, MathF.Abs(lamp.y - middle.y) - size / 2f);
            count += Vector2.Max(beside, default).magnitude < Reach ? 1 : 0;
        }
        return count;
    }

    /// <summary>Returns the positions of the lamp posts, which are on alternating sides of the path.</summary>
    static IEnumerable<Vector2> Posts()
    {
        // The first and last path points get no post, because the direction is taken from the
        // neighbors on both sides.
        for (int i = 1; i < Ground.Path.Length - 1; i++)
        {
            Vector2 along = (Ground.Path[i + 1] - Ground.Path[i - 1]).normalized;
            // Swapping the components and negating one gives the perpendicular. Where the path
            // runs along +x, even points get a post 2.3 toward -z and odd points one 2.3 toward
            // +z.
            yield return Ground.Path[i] + new Vector2(along.y, -along.x) * (i % 2 == 0 ? 2.3f : -2.3f);
        }
    }

    public void Build()
    {
        // The design numbers in houses are indices into this array, and the chapel's nave uses
        // index 2, so reordering it changes buildings.
        House[] designs =
        [
            new("Cottage", 8.5f, 6.5f, 3.1f, 0.95f, timbered: true),
            new("TownHouse", 8f, 7f, 5.8f, 0.9f, timbered: true),
            new("FarmHouse", 11f, 7.5f, 3.3f, 0.85f, timbered: false),
            new("SmallHouse", 6.5f, 5.8f, 3f, 1f, timbered: false),
        ];
        HouseParts[] parts = Array.ConvertAll(designs, design => new HouseParts(design, placing, materials));
        for (int i = 0; i < houses.Length; i++)
        {
            var (x, z, turn, design) = houses[i];
            AddHouse($"House {i + 1}", parts[design], x, z, turn, i);
        }
        AddChapel(parts[2]);
        AddGreenhouse();
        AddPier();
        AddSquare();
        AddFences();
    }

    void AddHouse(string name, HouseParts parts, float x, float z, float turn, int number)
    {
        placing.Shades.Add((new(x, z), 8f, 0.75f));
        SceneObject house = placing.Add("Houses", name, Placing.OnGround(x, z, 0.15f), Quaternion.Euler(0f, turn, 0f));
        // The house number picks the materials, without random draws. Number 3, for example, gets
        // slate and Shutters[0], while even numbers get dark wood instead of a shutter color.
        parts.Show(
            house,
            materials.Plasters[number * 7 % materials.Plasters.Length],
            number % 5 == 3 ? materials.Slate : materials.Roof,
            number % 2 == 0 ? materials.DarkWood : materials.Shutters[number % 3]
        );
    }

    void AddChapel(HouseParts nave)
    {
        const float Turn = 215f;
        Vector3 place = Placing.OnGround(76f, 72f);
        var turn = Quaternion.Euler(0f, Turn, 0f);
        SceneObject chapel = placing.Add("Houses", "Chapel", place, turn);
        placing.ShowPart(chapel, "Tower", Chapel.Tower(), materials.Masonry);
        placing.ShowPart(chapel, "Spire", Chapel.SpireRoof(), materials.Slate);
        placing.ShowPart(chapel, "Louvres", Chapel.Louvres(), materials.DarkWood).shadowCastingMode = ShadowCastingMode.Off;
        // The nave is a separate object rather than a child of the tower, so its offset is turned
        // by hand. Its height follows the ground at the tower, not the ground below the nave.
        SceneObject body = placing.Add("Houses", "Nave", place + turn * new Vector3(7f, 0.1f, 0f), turn);
        nave.Show(body, materials.Plasters[0], materials.Slate, materials.DarkWood);
    }

    void AddGreenhouse()
    {
        SceneObject house = placing.Add(
            "Houses",
            "Greenhouse",
            Placing.OnGround(greenhouse.x, greenhouse.y, 0.1f),
            Quaternion.Euler(0f, 60f, 0f)
        );
        placing.ShowPart(house, "Base", Greenhouse.Base(), materials.Masonry);
        placing.ShowPart(house, "Frame", Greenhouse.Frame(), materials.Iron);
        placing.ShowPart(house, "Panes", Greenhouse.Panes(), materials.Glass).shadowCastingMode = ShadowCastingMode.Off;
        Mesh bush = Tree.Bush("Seedlings", 5);
        for (int i = 0; i < 8; i++)
        {
            // This makes two rows of four: i = 5 gives x = -0.9 and z = 1.2. The integer division
            // i / 4 has to come before the multiplication. The point is converted to world space
            // because the seedlings belong to the Plants group, not to the greenhouse.
            Vector3 place = house.transform.TransformPoint(new(i % 4 * 1.8f - 2.7f, 0.1f, i / 4 * 2.4f - 1.2f));
            placing.Show(placing.Add("Plants", "Seedling", place, Turned(), 0.9f), bush, materials.Leaves[i % 3]);
        }
    }

    void AddPier()
    {
        var outward = Quaternion.Euler(0f, 240f, 0f);
        // Height 0 is the level of the lake surface that Water.Surface creates, so neither the
        // pier nor the boats use the terrain height.
        Vector3 shore = new(-9f, 0f, -9.9f);
        foreach (Mesh section in Props.Pier())
            placing.Show(placing.Add("Things", "Pier", shore, outward), section, materials.Wood);
        Mesh boat = Props.Boat();
        (Vector3 at, float turn)[] boats = [(new(2.1f, 0f, 18.2f), 8f), (new(-2f, 0f, 20.7f), -14f), (new(14f, 0f, 33.2f), 70f)];
        for (int i = 0; i < boats.Length; i++)
        {
            // Positions and turns of the boats are relative to the pier, so they follow if shore
            // or outward changes.
            Quaternion turn = outward * Quaternion.Euler(0f, boats[i].turn, 0f);
            placing.Show(placing.Add("Things", "Boat", shore + outward * boats[i].at, turn), boat, materials.Shutters[i]);
        }
    }

    void AddSquare()
    {
        placing.Show(
            placing.Add("Things", "Well", Placing.OnGround(Well.x, Well.y), Turned()),
            Props.Well(),
            materials.Masonry,
            materials.DarkWood,
            materials.Roof
        );
        SceneObject firePlace = placing.Add(
            "Things",
            "Fire Place",
            Placing.OnGround(fireside.x, fireside.y),
            Quaternion.identity
        );
        placing.Show(firePlace, Props.FirePlace(), materials.DarkWood, materials.Boulder);
        Mesh lamp = Props.Lamp();
        // Posts yields the same positions that lamps counts, so LampsIn stays in step with the
        // posts placed here.
        foreach (Vector2 at in Posts())
        {
            SceneObject post = placing.Add("Things", "Lamp", Placing.OnGround(at.x, at.y), Quaternion.identity);
            placing.Show(post, lamp, materials.Iron, materials.Flame);
            Light light = Placing.AddPart(post, "Light", new(0f, 3.3f, 0f)).AddComponent<Light>();
            light.color = new(1f, 0.72f, 0.42f);
            light.intensity = 9f;
            light.range = 9f;
        }
        // Players who start at the shore see the board. A script adds the notes.
        placing.Show(
            placing.Add("Things", "Notice Board", Placing.OnGround(-8.3f, -32.4f), Quaternion.Euler(0f, 66f, 0f)),
            Props.NoticeBoard(),
            materials.DarkWood,
            materials.Wood,
            materials.Roof
        );
        Mesh barrel = Props.Barrel();
        Mesh crate = Props.Crate();
        foreach (var (x, z, turn, _) in houses)
        {
            // The negative z puts the pile on the side opposite the front window in lamps.
            Vector3 beside = Quaternion.Euler(0f, turn, 0f) * new Vector3(2.6f, 0f, -4.6f);
            for (int i = 0; i < 3; i++)
            {
                // Each coordinate varies by up to 0.8 either way.
                float atX = x + beside.x + Next(1.6f);
                float atZ = z + beside.z + Next(1.6f);
                bool isCrate = random.Next(2) == 0;
                placing.Show(
                    placing.Add("Things", isCrate ? "Crate" : "Barrel", Placing.OnGround(atX, atZ, -0.03f), Turned()),
                    isCrate ? crate : barrel,
                    materials.Wood
                );
            }
        }
    }

    void AddFences()
    {
        Mesh fence = Props.Fence();
        (Vector2 from, Vector2 to)[] runs =
        [
            (new(-12f, 18f), new(-14f, 42f)),
            (new(-14f, 42f), new(6f, 52f)),
            (new(6f, 52f), new(40f, 56f)),
            (new(52f, -8f), new(60f, 12f)),
            (new(8f, -34f), new(36f, -36f)),
            (new(36f, -36f), new(52f, -26f)),
        ];
        foreach (var (from, to) in runs)
        {
            Vector2 way = (to - from).normalized;
            // Only whole sections of 4 are placed, and a shorter rest stays open. The run from
            // (52, -8) to (60, 12) is 21.5 long and gets five sections.
            for (float along = 0f; along + 4f <= (to - from).magnitude; along += 4f)
            {
                Vector2 start = from + way * along;
                Vector2 end = start + way * 4f;
                // Taking the ground height at both ends tilts the section with the slope, and each
                // section starts where the former one ended.
                Vector3 left = Placing.OnGround(start.x, start.y);
                Vector3 right = Placing.OnGround(end.x, end.y);
                // The mesh extends along the x axis.
                Quaternion turn = Quaternion.LookRotation(right - left) * Quaternion.Euler(0f, -90f, 0f);
                placing.Show(placing.Add("Things", "Fence", left, turn), fence, materials.Wood);
            }
        }
    }

    /// <summary>
    /// Returns a value from -size / 2 up to, but not including, size / 2.
    /// </summary>
    float Next(float size) => (random.NextSingle() - 0.5f) * size;

    Quaternion Turned() => Quaternion.Euler(0f, random.NextSingle() * 360f, 0f);
}
