using Engine;
using SampleScene.Shapes;
using SampleScene.Textures;

namespace SampleScene.Places;

/// <summary>
/// The shape of the terrain: a lake next to a village, meadows around them, and a ring of wooded hills that limits the view.
/// The water surface has the height 0.
/// </summary>
static class Ground
{
    /// <summary>
    /// The length of the terrain's side. It is also the default of _LandArea in the shaders Objects/Ground and Objects/Water.
    /// </summary>
    public const float Size = 400f;
    public const float HalfSize = Size / 2f;
    const float Cell = 2f;
    const int Cells = (int)(Size / Cell);

    /// <summary>
    /// The length of a chunk's side. The terrain is divided at multiples of it, starting at the center. Tiles cover 2 units, so
    /// their number must be a power of two.
    /// </summary>
    public const int ChunkSize = 64;
    public const int ChunksPerSide = 8;

    /// <summary>The maximum number of lights that can affect a single renderer.</summary>
    const int MostLamps = 8;
    const float NoiseSpan = 1024f;

    public static readonly Vector2 Lake = new(-52f, -24f);

    /// <summary>The points of the path from the pier through the village and up to the chapel.</summary>
    public static readonly Vector2[] Path =
    [
        new(-16f, -14f),
        new(-4f, -6f),
        new(8f, 2f),
        new(20f, 8f),
        new(34f, 14f),
        new(46f, 26f),
        new(54f, 42f),
        new(66f, 54f),
        new(74f, 68f),
    ];

    static readonly Vector2 middleOfVillage = new(20f, 10f);

    /// <summary>The heights at the corners of the cells, row by row.</summary>
    static readonly float[] heights = Rise();

    /// <summary>
    /// Returns the height of the terrain as it is drawn, with flat triangles between the corners of the cells.
    /// </summary>
    public static float Height(float x, float z)
    {
        float column = Math.Clamp((x + HalfSize) / Cell, 0f, Cells - 0.001f);
        float row = Math.Clamp((z + HalfSize) / Cell, 0f, Cells - 0.001f);
        int corner = (int)row * (Cells + 1) + (int)column;
        float right = column % 1f;
        float up = row % 1f;
        float lowest = heights[corner];
        float highest = heights[corner + Cells + 2];
        return up > right
            ? lowest + (heights[corner + Cells + 1] - lowest) * up + (highest - heights[corner + Cells + 1]) * right
            : lowest + (heights[corner + 1] - lowest) * right + (highest - heights[corner + 1]) * up;
    }

    public static Vector3 Normal(float x, float z) =>
        new Vector3(Height(x - Cell, z) - Height(x + Cell, z), 2f * Cell, Height(x, z - Cell) - Height(x, z + Cell)).normalized;

    static float[] Rise()
    {
        float[] levels = Array.ConvertAll(Village.Sites, site => Lie(site.x, site.y));
        var heights = new float[(Cells + 1) * (Cells + 1)];
        for (int i = 0; i < heights.Length; i++)
            heights[i] = Levelled(i % (Cells + 1) * Cell - HalfSize, i / (Cells + 1) * Cell - HalfSize, levels);
        return heights;
    }

    /// <summary>
    /// Returns the height after the building sites have been leveled. Between two houses, the closer one has more weight.
    /// </summary>
    static float Levelled(float x, float z, float[] levels)
    {
        float most = 0f;
        float sum = 0f;
        float weights = 0.0001f;
        for (int i = 0; i < levels.Length; i++)
        {
            float share = Surfaces.Ramp(10.5f, 6f, Distance(x, z, Village.Sites[i]));
            float weight = MathF.Pow(share, 4f);
            most = MathF.Max(most, share);
            sum += levels[i] * weight;
            weights += weight;
        }
        float height = Lie(x, z);
        return height + (sum / weights - height) * most;
    }

    /// <summary>Returns the natural height, without building sites.</summary>
    static float Lie(float x, float z)
    {
        float u = x / NoiseSpan + 0.5f;
        float v = z / NoiseSpan + 0.5f;
        float waves = Noise.Layers(u, v, 14, 5, 201) - 0.5f;
        float fromCenter = MathF.Sqrt(x * x + z * z);
        float hills = Surfaces.Ramp(95f, 210f, fromCenter);
        float height = 4f + waves * 9f + hills * (22f + waves * 60f);

        // A hill for the chapel, and a flat area for the houses.
        height += 13f * Surfaces.Ramp(42f, 4f, Distance(x, z, new(74f, 70f)));
        float flat = Surfaces.Ramp(46f, 18f, Distance(x, z, middleOfVillage));
        height += (3.2f + (x - middleOfVillage.x) * 0.05f + waves * 1.5f - height) * flat;

        // The shoreline is irregular, and the lake bed falls slowly, so that the depth of the water is visible.
        float shore = Distance(x, z, Lake) + (Noise.Layers(u, v, 26, 3, 205) - 0.5f) * 26f;
        float bed = -8f * Surfaces.Ramp(48f, 18f, shore) - 0.5f;
        return height + (bed - height) * Surfaces.Ramp(56f, 37f, shore);
    }

    public static float DistanceToPath(float x, float z)
    {
        float nearest = float.MaxValue;
        for (int i = 1; i < Path.Length; i++)
        {
            Vector2 along = Path[i] - Path[i - 1];
            Vector2 from = new Vector2(x, z) - Path[i - 1];
            float t = Mathf.Clamp01(Vector2.Dot(from, along) / along.sqrMagnitude);
            nearest = MathF.Min(nearest, (from - along * t).magnitude);
        }
        return nearest;
    }

    /// <summary>
    /// Returns the square chunks of the terrain with their indices. The origin of each mesh is the center of the chunk. The
    /// outer chunks are cut off at the edge of the terrain.
    /// </summary>
    public static IEnumerable<(Vector2Int chunk, Vector3 place, Mesh mesh)> Chunks()
    {
        for (int row = -ChunksPerSide / 2; row < ChunksPerSide / 2; row++)
        {
            for (int column = -ChunksPerSide / 2; column < ChunksPerSide / 2; column++)
            {
                Vector3 place = new((column + 0.5f) * ChunkSize, 0f, (row + 0.5f) * ChunkSize);
                string name = $"Ground{row + ChunksPerSide / 2}{column + ChunksPerSide / 2}";
                yield return (new(column, row), place, Piece(place, new(place.x, place.z), ChunkSize, name));
            }
        }
    }

    /// <summary>
    /// Returns smaller meshes for a chunk that is in range of more lights than a renderer can have. Empty for other chunks.
    /// </summary>
    public static IEnumerable<Mesh> Parts(Vector3 place, string name)
    {
        Vector2 middle = new(place.x, place.z);
        return Village.LampsIn(middle, ChunkSize) > MostLamps ? Cut(place, middle, ChunkSize, name) : [];
    }

    static IEnumerable<Mesh> Cut(Vector3 place, Vector2 middle, float size, string name)
    {
        if (Village.LampsIn(middle, size) <= MostLamps)
            return [Piece(place, middle, size, name)];
        float quarter = size / 4f;
        return Enumerable
            .Range(0, 4)
            .SelectMany(i =>
            {
                Vector2 way = new(i % 2 == 0 ? -quarter : quarter, i < 2 ? -quarter : quarter);
                return Cut(place, middle + way, size / 2f, $"{name}-{i}");
            });
    }

    /// <summary>
    /// Creates the mesh of a square. Its coarser meshes have the same border, so there are no gaps between different levels of
    /// detail.
    /// </summary>
    /// <param name="place">The origin of the mesh.</param>
    static Mesh Piece(Vector3 place, Vector2 middle, float size, string name)
    {
        static float Within(float at) => Math.Clamp(at, -HalfSize, HalfSize);

        var builder = new MeshBuilder();
        float half = size / 2f;
        var (left, near) = (Within(middle.x - half), Within(middle.y - half));
        int columns = (int)((Within(middle.x + half) - left) / Cell);
        int rows = (int)((Within(middle.y + half) - near) / Cell);
        for (int j = 0; j <= rows; j++)
        {
            for (int i = 0; i <= columns; i++)
            {
                var (x, z) = (left + i * Cell, near + j * Cell);
                builder.Add(new(x - place.x, Height(x, z), z - place.z), Normal(x, z), new(x, z));
            }
        }
        for (int j = 0; j < rows; j++)
        {
            for (int i = 0; i < columns; i++)
            {
                int corner = j * (columns + 1) + i;
                builder.Quad(corner, corner + columns + 1, corner + columns + 2, corner + 1);
            }
        }
        Mesh chunk = builder.Build(name);
        bool IsBorder(int corner) =>
            corner % (columns + 1) is var i && (i == 0 || i == columns)
            || corner / (columns + 1) is var j && (j == 0 || j == rows);
        chunk.coarser = Simpler(chunk, name + "Far1", place, IsBorder, 2.0);
        chunk.coarser.coarser = Simpler(chunk, name + "Far2", place, IsBorder, 15.0);
        return chunk;
    }

    /// <summary>Returns the mesh with fewer triangles.</summary>
    /// <param name="stays">Returns whether a vertex must not be removed.</param>
    /// <param name="missed">The maximum error of a vertex.</param>
    static Mesh Simpler(Mesh land, string name, Vector3 place, Predicate<int> stays, double missed)
    {
        Vector3[] corners = land.vertices;
        Vector3[] normals = land.normals;
        int[] all = land.triangles;
        var (triangles, _) = Simplifier.Simplify(corners, all, new Color[all.Length / 3], 0, stays, missed);
        var builder = new MeshBuilder();
        var known = new Dictionary<int, int>();
        int Corner(int corner)
        {
            if (known.TryGetValue(corner, out int there))
                return there;
            Vector3 at = corners[corner];
            Vector3 normal = stays(corner) ? normals[corner] : WideNormal(at.x + place.x, at.z + place.z);
            return known[corner] = builder.Add(at, normal, new(at.x + place.x, at.z + place.z));
        }
        for (int i = 0; i < triangles.Length; i += 3)
            builder.Triangle(Corner(triangles[i]), Corner(triangles[i + 1]), Corner(triangles[i + 2]));
        return builder.Build(name);
    }

    /// <summary>
    /// Returns the average normal of an area. It is used for coarse meshes, whose vertices represent larger areas.
    /// </summary>
    static Vector3 WideNormal(float x, float z)
    {
        Vector3 sum = default;
        for (int i = 0; i < 25; i++)
            sum += Normal(x + (i % 5 - 2) * Cell, z + (i / 5 - 2) * Cell);
        return sum.normalized;
    }

    /// <summary>Returns the fractions of earth (red), rock (green) and sand (blue). The remainder is grass.</summary>
    public static Color Cover(float x, float z)
    {
        float waves = Noise.Layers(x / NoiseSpan + 0.5f, z / NoiseSpan + 0.5f, 90, 3, 207) - 0.5f;
        float height = Height(x, z);
        float sand = Surfaces.Ramp(1.1f, 0.5f, height + waves * 1.5f);
        float rock = Surfaces.Ramp(0.84f, 0.72f, Normal(x, z).y + waves * 0.15f) * (1f - sand);
        float earth = Surfaces.Ramp(2.9f, 1.3f, DistanceToPath(x, z) + waves * 2f);
        earth = MathF.Max(earth, Surfaces.Ramp(0.2f, 0.42f, waves) * 0.7f) * (1f - sand) * (1f - rock);
        return new(earth, rock, sand);
    }

    /// <summary>Returns the fractions for the entire terrain, row by row.</summary>
    public static Color[] Covers(int size)
    {
        var covers = new Color[size * size];
        float At(int texel) => (texel + 0.5f) / size * Size - HalfSize;
        Parallel.For(0, covers.Length, i => covers[i] = Cover(At(i % size), At(i / size)));
        return covers;
    }

    static float Distance(float x, float z, Vector2 from) => (new Vector2(x, z) - from).magnitude;
}
