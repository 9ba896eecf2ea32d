namespace Modules.NavMesh;

/// <summary>
/// A height map of the terrain with cells of 1 by 1 unit. Each cell is a byte, which is added to the base height. The cells are
/// stored row by row.
/// </summary>
sealed class HeightMap(byte[] heights, float baseHeight, long width, long depth, float originX, float originZ)
{
    static readonly Dictionary<string, HeightMap> maps = [];

    /// <summary>Returns the height at a position, or 0 outside the map.</summary>
    public float GetHeight(float x, float z)
    {
        long column = (long)(x - originX),
            row = (long)(z - originZ);
        bool isInside = column >= 0 && column < width && row >= 0 && row < depth;
        long index = isInside ? column + width * row : -1;
        return index >= 0 && index < heights.Length ? baseHeight + heights[index] : 0f;
    }

    /// <summary>Makes a map available to all meshes until the program ends.</summary>
    public static void Add(string name, HeightMap map) => maps[name] = map;

    public static HeightMap? Find(string name) => maps.GetValueOrDefault(name);
}
