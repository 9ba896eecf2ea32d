namespace Modules.NavMesh;

/// <summary>Heights of the ground in squares of 1 by 1, a byte each above a base, row after row.</summary>
sealed class HeightMap(byte[] heights, float baseHeight, long width, long depth, float originX, float originZ)
{
    static readonly Dictionary<string, HeightMap> maps = [];

    /// <summary>The height at a place, 0 outside the map.</summary>
    public float GetHeight(float x, float z)
    {
        long column = (long)(x - originX),
            row = (long)(z - originZ);
        bool isInside = column >= 0 && column < width && row >= 0 && row < depth;
        long index = isInside ? column + width * row : -1;
        return index >= 0 && index < heights.Length ? baseHeight + heights[index] : 0f;
    }

    /// <summary>Keeps a map for all meshes, for the rest of the run.</summary>
    public static void Add(string name, HeightMap map) => maps[name] = map;

    public static HeightMap? Find(string name) => maps.GetValueOrDefault(name);
}
