using Engine;
using SampleScene.Shapes;
using SampleScene.Textures;

namespace SampleScene.Scenery;

/// <summary>
/// The shape of the terrain: a lake next to a village, meadows around them, and a ring of wooded hills that limits the view.
/// The water surface has the height 0.
/// </summary>
static class Terrain
{
    /// <summary>
    /// The length of the terrain's side. It is also the default of _LandArea in the shaders Objects/Ground and Objects/Water.
    /// </summary>
    public const float Size = 400f;
    public const float HalfSize = Size / 2f;
    const float CellSize = 2f;
    const int CellsPerSide = (int)(Size / CellSize);

    /// <summary>
    /// The length of a chunk's side. The terrain is divided at multiples of it, starting at the center. Tiles cover 2 units, so
    /// their number must be a power of two.
    /// </summary>
    public const int ChunkSize = 64;
    public const int ChunksPerSide = 8;

    /// <summary>The maximum number of lights that can affect a single renderer.</summary>
    const int MaxLights = 8;
    const float NoiseSize = 1024f;

    public static readonly Vector2 Lake = new(-52f, -24f);

    /// <summary>The points of the path from the pier through the village and up to the chapel.</summary>
    public static readonly Vector2[] PathPoints =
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

    static readonly Vector2 villageCenter = new(20f, 10f);

    /// <summary>The heights at the corners of the cells, row by row.</summary>
    static readonly float[] heights = CalculateHeights();

    /// <summary>
    /// Returns the height of the terrain as it is drawn, with flat triangles between the corners of the cells.
    /// </summary>
    public static float GetHeight(float x, float z)
    {
        float column = Math.Clamp((x + HalfSize) / CellSize, 0f, CellsPerSide - 0.001f);
        float row = Math.Clamp((z + HalfSize) / CellSize, 0f, CellsPerSide - 0.001f);
        int index = (int)row * (CellsPerSide + 1) + (int)column;
        float fractionX = column % 1f;
        float fractionZ = row % 1f;
        float lowest = heights[index];
        float highest = heights[index + CellsPerSide + 2];
        return fractionZ > fractionX
            ? lowest
                + (heights[index + CellsPerSide + 1] - lowest) * fractionZ
                + (highest - heights[index + CellsPerSide + 1]) * fractionX
            : lowest + (heights[index + 1] - lowest) * fractionX + (highest - heights[index + 1]) * fractionZ;
    }

    public static Vector3 GetNormal(float x, float z) =>
        new Vector3(
            GetHeight(x - CellSize, z) - GetHeight(x + CellSize, z),
            2f * CellSize,
            GetHeight(x, z - CellSize) - GetHeight(x, z + CellSize)
        ).normalized;

    static float[] CalculateHeights()
    {
        float[] levels = Array.ConvertAll(Village.BuildingSites, site => GetNaturalHeight(site.x, site.y));
        var heights = new float[(CellsPerSide + 1) * (CellsPerSide + 1)];
        for (int i = 0; i < heights.Length; i++)
            heights[i] = GetLeveledHeight(
                i % (CellsPerSide + 1) * CellSize - HalfSize,
                i / (CellsPerSide + 1) * CellSize - HalfSize,
                levels
            );
        return heights;
    }

    /// <summary>
    /// Returns the height after the building sites have been leveled. Between two houses, the closer one has more weight.
    /// </summary>
    static float GetLeveledHeight(float x, float z, float[] levels)
    {
        float maxInfluence = 0f;
        float sum = 0f;
        float weights = 0.0001f;
        for (int i = 0; i < levels.Length; i++)
        {
            float influence = SurfaceTextures.SmoothStep(10.5f, 6f, GetDistance(x, z, Village.BuildingSites[i]));
            float weight = MathF.Pow(influence, 4f);
            maxInfluence = MathF.Max(maxInfluence, influence);
            sum += levels[i] * weight;
            weights += weight;
        }
        float height = GetNaturalHeight(x, z);
        return height + (sum / weights - height) * maxInfluence;
    }

    /// <summary>Returns the natural height, without building sites.</summary>
    static float GetNaturalHeight(float x, float z)
    {
        float u = x / NoiseSize + 0.5f;
        float v = z / NoiseSize + 0.5f;
        float waves = Noise.GetFractal(u, v, 14, 5, 201) - 0.5f;
        float fromCenter = MathF.Sqrt(x * x + z * z);
        float hills = SurfaceTextures.SmoothStep(95f, 210f, fromCenter);
        float height = 4f + waves * 9f + hills * (22f + waves * 60f);

        // A hill for the chapel, and a flat area for the houses.
        height += 13f * SurfaceTextures.SmoothStep(42f, 4f, GetDistance(x, z, new(74f, 70f)));
        float flat = SurfaceTextures.SmoothStep(46f, 18f, GetDistance(x, z, villageCenter));
        height += (3.2f + (x - villageCenter.x) * 0.05f + waves * 1.5f - height) * flat;

        // The shoreline is irregular, and the lake bed falls slowly, so that the depth of the water is visible.
        float shore = GetDistance(x, z, Lake) + (Noise.GetFractal(u, v, 26, 3, 205) - 0.5f) * 26f;
        float bed = -8f * SurfaceTextures.SmoothStep(48f, 18f, shore) - 0.5f;
        return height + (bed - height) * SurfaceTextures.SmoothStep(56f, 37f, shore);
    }

    public static float GetDistanceToPath(float x, float z)
    {
        float nearest = float.MaxValue;
        for (int i = 1; i < PathPoints.Length; i++)
        {
            Vector2 segment = PathPoints[i] - PathPoints[i - 1];
            Vector2 toPoint = new Vector2(x, z) - PathPoints[i - 1];
            float t = Mathf.Clamp01(Vector2.Dot(toPoint, segment) / segment.sqrMagnitude);
            nearest = MathF.Min(nearest, (toPoint - segment * t).magnitude);
        }
        return nearest;
    }

    /// <summary>
    /// Returns the square chunks of the terrain with their indices. The origin of each mesh is the center of the chunk. The
    /// outer chunks are cut off at the edge of the terrain.
    /// </summary>
    public static IEnumerable<(Vector2Int chunk, Vector3 position, Mesh mesh)> CreateChunks()
    {
        for (int row = -ChunksPerSide / 2; row < ChunksPerSide / 2; row++)
        {
            for (int column = -ChunksPerSide / 2; column < ChunksPerSide / 2; column++)
            {
                Vector3 center = new((column + 0.5f) * ChunkSize, 0f, (row + 0.5f) * ChunkSize);
                string name = $"Ground{row + ChunksPerSide / 2}{column + ChunksPerSide / 2}";
                yield return (new(column, row), center, CreateSquare(center, new(center.x, center.z), ChunkSize, name));
            }
        }
    }

    /// <summary>
    /// Returns smaller meshes for a chunk that is in range of more lights than a renderer can have. Empty for other chunks.
    /// </summary>
    public static IEnumerable<Mesh> CreateParts(Vector3 origin, string name)
    {
        Vector2 center = new(origin.x, origin.z);
        return Village.CountLights(center, ChunkSize) > MaxLights ? DivideByLights(origin, center, ChunkSize, name) : [];
    }

    static IEnumerable<Mesh> DivideByLights(Vector3 origin, Vector2 center, float size, string name)
    {
        if (Village.CountLights(center, size) <= MaxLights)
            return [CreateSquare(origin, center, size, name)];
        float quarter = size / 4f;
        return Enumerable
            .Range(0, 4)
            .SelectMany(i =>
            {
                Vector2 offset = new(i % 2 == 0 ? -quarter : quarter, i < 2 ? -quarter : quarter);
                return DivideByLights(origin, center + offset, size / 2f, $"{name}-{i}");
            });
    }

    /// <summary>
    /// Creates the mesh of a square. Its coarser meshes have the same border, so there are no gaps between different levels of
    /// detail.
    /// </summary>
    /// <param name="origin">The origin of the mesh.</param>
    static Mesh CreateSquare(Vector3 origin, Vector2 center, float size, string name)
    {
        static float ClampToTerrain(float coordinate) => Math.Clamp(coordinate, -HalfSize, HalfSize);

        var builder = new MeshBuilder();
        float half = size / 2f;
        var (left, front) = (ClampToTerrain(center.x - half), ClampToTerrain(center.y - half));
        int columns = (int)((ClampToTerrain(center.x + half) - left) / CellSize);
        int rows = (int)((ClampToTerrain(center.y + half) - front) / CellSize);
        for (int j = 0; j <= rows; j++)
        {
            for (int i = 0; i <= columns; i++)
            {
                var (x, z) = (left + i * CellSize, front + j * CellSize);
                builder.Add(new(x - origin.x, GetHeight(x, z), z - origin.z), GetNormal(x, z), new(x, z));
            }
        }
        for (int j = 0; j < rows; j++)
        {
            for (int i = 0; i < columns; i++)
            {
                int index = j * (columns + 1) + i;
                builder.AddQuad(index, index + columns + 1, index + columns + 2, index + 1);
            }
        }
        Mesh chunk = builder.Build(name);
        bool IsBorder(int index) =>
            index % (columns + 1) is var i && (i == 0 || i == columns) || index / (columns + 1) is var j && (j == 0 || j == rows);
        chunk.coarser = Simplify(chunk, name + "Far1", origin, IsBorder, 2.0);
        chunk.coarser.coarser = Simplify(chunk, name + "Far2", origin, IsBorder, 15.0);
        return chunk;
    }

    /// <summary>Returns the mesh with fewer triangles.</summary>
    /// <param name="isFixed">Returns whether a vertex must not be removed.</param>
    /// <param name="maxError">The maximum error of a removed vertex, as for <see cref="Simplifier.Simplify"/>.</param>
    static Mesh Simplify(Mesh mesh, string name, Vector3 origin, Predicate<int> isFixed, double maxError)
    {
        Vector3[] positions = mesh.vertices;
        Vector3[] normals = mesh.normals;
        int[] allTriangles = mesh.triangles;
        var (triangles, _) = Simplifier.Simplify(
            positions,
            allTriangles,
            new Color[allTriangles.Length / 3],
            0,
            isFixed,
            maxError
        );
        var builder = new MeshBuilder();
        var newIndices = new Dictionary<int, int>();
        int CopyVertex(int vertex)
        {
            if (newIndices.TryGetValue(vertex, out int existing))
                return existing;
            Vector3 position = positions[vertex];
            Vector3 normal = isFixed(vertex) ? normals[vertex] : GetAverageNormal(position.x + origin.x, position.z + origin.z);
            return newIndices[vertex] = builder.Add(position, normal, new(position.x + origin.x, position.z + origin.z));
        }
        for (int i = 0; i < triangles.Length; i += 3)
            builder.AddTriangle(CopyVertex(triangles[i]), CopyVertex(triangles[i + 1]), CopyVertex(triangles[i + 2]));
        return builder.Build(name);
    }

    /// <summary>
    /// Returns the average normal of an area. It is used for coarse meshes, whose vertices represent larger areas.
    /// </summary>
    static Vector3 GetAverageNormal(float x, float z)
    {
        Vector3 sum = default;
        for (int i = 0; i < 25; i++)
            sum += GetNormal(x + (i % 5 - 2) * CellSize, z + (i / 5 - 2) * CellSize);
        return sum.normalized;
    }

    /// <summary>Returns the fractions of earth (red), rock (green) and sand (blue). The remainder is grass.</summary>
    public static Color GetGroundTypes(float x, float z)
    {
        float waves = Noise.GetFractal(x / NoiseSize + 0.5f, z / NoiseSize + 0.5f, 90, 3, 207) - 0.5f;
        float height = GetHeight(x, z);
        float sand = SurfaceTextures.SmoothStep(1.1f, 0.5f, height + waves * 1.5f);
        float rock = SurfaceTextures.SmoothStep(0.84f, 0.72f, GetNormal(x, z).y + waves * 0.15f) * (1f - sand);
        float earth = SurfaceTextures.SmoothStep(2.9f, 1.3f, GetDistanceToPath(x, z) + waves * 2f);
        earth = MathF.Max(earth, SurfaceTextures.SmoothStep(0.2f, 0.42f, waves) * 0.7f) * (1f - sand) * (1f - rock);
        return new(earth, rock, sand);
    }

    /// <summary>Returns the ground types of the entire terrain, row by row.</summary>
    public static Color[] GetGroundTypeMap(int size)
    {
        var groundTypes = new Color[size * size];
        float GetCoordinate(int texel) => (texel + 0.5f) / size * Size - HalfSize;
        Parallel.For(
            0,
            groundTypes.Length,
            i => groundTypes[i] = GetGroundTypes(GetCoordinate(i % size), GetCoordinate(i / size))
        );
        return groundTypes;
    }

    static float GetDistance(float x, float z, Vector2 center) => (new Vector2(x, z) - center).magnitude;
}
