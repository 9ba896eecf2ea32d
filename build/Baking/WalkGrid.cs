using Engine;

namespace Baking;

/// <summary>A grid of cells that stores which parts of the terrain are walkable.</summary>
sealed class WalkGrid
{
    readonly WalkSettings settings;
    readonly float[] heights;
    bool[] isOpen;

    public WalkGrid(WalkSettings settings, Land land, IEnumerable<Triangle> obstacles)
    {
        this.settings = settings;
        // Rounds up to complete tiles.
        int Count(float length) => (int)MathF.Ceiling(length / settings.Cell / settings.Tile) * settings.Tile;
        (Width, Depth) = (Count(settings.Area.width), Count(settings.Area.height));
        heights = new float[Width * Depth];
        isOpen = new bool[Width * Depth];
        Parallel.For(
            0,
            heights.Length,
            i =>
            {
                Vector3 middle = PlaceOf(i % Width + 0.5f, i / Width + 0.5f);
                if (land.At(middle.x, middle.z) is not var (height, normal))
                    return;
                heights[i] = height;
                isOpen[i] = normal.y >= settings.Steepness && height >= settings.Shore;
            }
        );
        foreach (Triangle obstacle in obstacles)
            Block(obstacle);
        KeepAway();
        KeepLargest();
    }

    public int Width { get; }
    public int Depth { get; }

    public bool this[int x, int z] => (uint)x < (uint)Width && (uint)z < (uint)Depth && isOpen[z * Width + x];

    /// <summary>Returns the position of a corner between cells, with a height of 0.</summary>
    public Vector3 PlaceOf(float x, float z) => new(settings.Area.x + x * settings.Cell, 0f, settings.Area.y + z * settings.Cell);

    void Block(Triangle obstacle)
    {
        var (min, max) = (obstacle.Min, obstacle.Max);
        int firstX = Math.Max((int)((min.x - settings.Area.x) / settings.Cell), 0),
            firstZ = Math.Max((int)((min.z - settings.Area.y) / settings.Cell), 0),
            lastX = Math.Min((int)MathF.Floor((max.x - settings.Area.x) / settings.Cell), Width - 1),
            lastZ = Math.Min((int)MathF.Floor((max.z - settings.Area.y) / settings.Cell), Depth - 1);
        for (int z = firstZ; z <= lastZ; z++)
        for (int x = firstX; x <= lastX; x++)
        {
            int cell = z * Width + x;
            float step = heights[cell] + settings.Climb,
                head = heights[cell] + settings.Height;
            if (!isOpen[cell] || min.y > head || max.y < step)
                continue;
            ReadOnlySpan<Vector3> corners = [PlaceOf(x, z), PlaceOf(x, z + 1), PlaceOf(x + 1, z + 1), PlaceOf(x + 1, z)];
            List<Vector3> inside = obstacle.Cut(corners);
            if (inside.Count > 0 && inside.Min(p => p.y) <= head && inside.Max(p => p.y) >= step)
                isOpen[cell] = false;
        }
    }

    /// <summary>Blocks all cells that are closer to a blocked cell than the radius of a character.</summary>
    void KeepAway()
    {
        int reach = (int)MathF.Ceiling(settings.Radius / settings.Cell);
        float square = settings.Radius * settings.Radius / (settings.Cell * settings.Cell);
        var kept = new bool[isOpen.Length];
        Parallel.For(
            0,
            isOpen.Length,
            i =>
            {
                bool isFree = isOpen[i];
                for (int z = -reach; z <= reach && isFree; z++)
                for (int x = -reach; x <= reach && isFree; x++)
                    isFree = x * x + z * z > square || this[i % Width + x, i / Width + z];
                kept[i] = isFree;
            }
        );
        isOpen = kept;
    }

    /// <summary>Keeps only the largest connected area. This removes unreachable parts, such as the insides of houses.</summary>
    void KeepLargest()
    {
        var regions = new int[isOpen.Length];
        var sizes = new List<int> { 0 };
        var next = new Stack<int>();
        for (int i = 0; i < isOpen.Length; i++)
        {
            if (!isOpen[i] || regions[i] != 0)
                continue;
            int region = sizes.Count;
            sizes.Add(0);
            regions[i] = region;
            next.Push(i);
            while (next.TryPop(out int cell))
            {
                sizes[region]++;
                var (x, z) = (cell % Width, cell / Width);
                foreach (var (nearX, nearZ) in ((int, int)[])[(x - 1, z), (x + 1, z), (x, z - 1), (x, z + 1)])
                    if (this[nearX, nearZ] && regions[nearZ * Width + nearX] == 0)
                    {
                        regions[nearZ * Width + nearX] = region;
                        next.Push(nearZ * Width + nearX);
                    }
            }
        }
        int largest = sizes.IndexOf(sizes.Max());
        for (int i = 0; i < isOpen.Length; i++)
            isOpen[i] &= regions[i] == largest;
    }
}
