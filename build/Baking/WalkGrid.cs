/*
 * Works out in its constructor which cells a character can stand on. It samples the terrain at the
 * center of each cell, blocks cells that obstacles cross, widens the blocked parts by the
 * character's radius and keeps one connected area. The steps share isWalkable, and after the
 * sampling each one can only clear cells, so their order matters. Cells are stored row by row at z
 * * Width + x.
 */
using Engine;

namespace Baking;

/// <summary>A grid of cells that stores which parts of the terrain are walkable.</summary>
sealed class WalkGrid
{
    readonly WalkSettings settings;
    readonly float[] heights;
    bool[] isWalkable;

    public WalkGrid(WalkSettings settings, TerrainIndex terrain, IEnumerable<Triangle> obstacles)
    {
        this.settings = settings;
        // Rounds up to complete tiles.
        int GetCellCount(float length) => (int)MathF.Ceiling(length / settings.CellSize / settings.TileSize) * settings.TileSize;
        (Width, Depth) = (GetCellCount(settings.Area.width), GetCellCount(settings.Area.height));
        // With cells of 0.25 and tiles of 48, a length of 50 needs 200 cells or 4.17 tiles, which
        // becomes 5 tiles or 240 cells. The grid can thus reach beyond the area.
        heights = new float[Width * Depth];
        isWalkable = new bool[Width * Depth];
        // Each iteration writes to its own index, so no lock is needed. A cell without terrain
        // keeps height 0 and stays blocked.
        Parallel.For(
            0,
            heights.Length,
            i =>
            {
                Vector3 center = GetPosition(i % Width + 0.5f, i / Width + 0.5f);
                if (terrain.FindHighest(center.x, center.z) is not var (height, normal))
                    return;
                heights[i] = height;
                isWalkable[i] = normal.y >= settings.MinNormalY && height >= settings.MinGroundHeight;
            }
        );
        foreach (Triangle obstacle in obstacles)
            BlockCells(obstacle);
        // Must precede the search for the largest area, because widening can close narrow passages
        // and split an area in two.
        BlockNearObstacles();
        KeepLargestArea();
    }

    public int Width { get; }
    public int Depth { get; }

    /// <summary>
    /// The casts turn negative coordinates into huge values, so one comparison covers both ends.
    /// Without the check of x, -1 would read the end of the previous row.
    /// </summary>
    public bool this[int x, int z] => (uint)x < (uint)Width && (uint)z < (uint)Depth && isWalkable[z * Width + x];

    /// <summary>
    /// Returns the position at the given grid coordinates, with a height of 0. Whole numbers refer to the corners of cells.
    /// </summary>
    public Vector3 GetPosition(float x, float z) =>
        new(settings.Area.x + x * settings.CellSize, 0f, settings.Area.y + z * settings.CellSize);

    void BlockCells(Triangle obstacle)
    {
        var (min, max) = (obstacle.Min, obstacle.Max);
        // The first cell can be truncated because negative values are clamped to 0 anyway. The
        // last cell needs Floor: an obstacle ending at -0.5 gives -1 and an empty loop, not column
        // 0.
        int firstX = Math.Max((int)((min.x - settings.Area.x) / settings.CellSize), 0),
            firstZ = Math.Max((int)((min.z - settings.Area.y) / settings.CellSize), 0),
            lastX = Math.Min((int)MathF.Floor((max.x - settings.Area.x) / settings.CellSize), Width - 1),
            lastZ = Math.Min((int)MathF.Floor((max.z - settings.Area.y) / settings.CellSize), Depth - 1);
        for (int z = firstZ; z <= lastZ; z++)
        for (int x = firstX; x <= lastX; x++)
        {
            int cell = z * Width + x;
            // With the default settings and ground at 10, an obstacle blocks the cell if it
            // reaches into the range from 10.3 to 11.8.
            float step = heights[cell] + settings.MaxStepHeight,
                head = heights[cell] + settings.Height;
            if (!isWalkable[cell] || min.y > head || max.y < step)
                continue;
            // Clockwise when seen from above, as Clip requires.
            ReadOnlySpan<Vector3> corners =
            [
                GetPosition(x, z),
                GetPosition(x, z + 1),
                GetPosition(x + 1, z + 1),
                GetPosition(x + 1, z),
            ];
            List<Vector3> clipped = obstacle.Clip(corners);
            // Tests just the part above this cell, so a sloping triangle blocks only where it is
            // low enough. Min and Max would throw on an empty list, hence the count comes first.
            if (clipped.Count > 0 && clipped.Min(p => p.y) <= head && clipped.Max(p => p.y) >= step)
                isWalkable[cell] = false;
        }
    }

    /// <summary>Blocks all cells within the radius of a character around blocked cells and the border of the grid.</summary>
    void BlockNearObstacles()
    {
        int cellRadius = (int)MathF.Ceiling(settings.Radius / settings.CellSize);
        // In cells, squared: the defaults give 1.4 * 1.4 = 1.96, so a blocked cell affects its
        // direct neighbors (1) but not the diagonal ones (2).
        float squaredRadius = settings.Radius * settings.Radius / (settings.CellSize * settings.CellSize);
        // A separate array, because writing to isWalkable during the loop would let newly blocked
        // cells block further ones.
        var walkable = new bool[isWalkable.Length];
        Parallel.For(
            0,
            isWalkable.Length,
            i =>
            {
                bool isFree = isWalkable[i];
                for (int z = -cellRadius; z <= cellRadius && isFree; z++)
                for (int x = -cellRadius; x <= cellRadius && isFree; x++)
                    isFree = x * x + z * z > squaredRadius || this[i % Width + x, i / Width + z];
                walkable[i] = isFree;
            }
        );
        isWalkable = walkable;
    }

    /// <summary>Keeps only the largest connected area. This removes unreachable parts, such as the insides of houses.</summary>
    void KeepLargestArea()
    {
        var regions = new int[isWalkable.Length];
        // Region 0 stands for cells not assigned to a region. Its size stays 0, and real regions
        // start at 1.
        var sizes = new List<int> { 0 };
        var pendingCells = new Stack<int>();
        for (int i = 0; i < isWalkable.Length; i++)
        {
            if (!isWalkable[i] || regions[i] != 0)
                continue;
            int region = sizes.Count;
            sizes.Add(0);
            regions[i] = region;
            pendingCells.Push(i);
            while (pendingCells.TryPop(out int cell))
            {
                sizes[region]++;
                var (x, z) = (cell % Width, cell / Width);
                foreach (var (neighborX, neighborZ) in ((int, int)[])[(x - 1, z), (x + 1, z), (x, z - 1), (x, z + 1)])
                    if (this[neighborX, neighborZ] && regions[neighborZ * Width + neighborX] == 0)
                    {
                        // Marked when pushed, not when popped, so that no cell is pushed and
                        // counted twice.
                        regions[neighborZ * Width + neighborX] = region;
                        pendingCells.Push(neighborZ * Width + neighborX);
                    }
            }
        }
        // The first region wins a tie. Without walkable cells this is 0, and the grid stays
        // entirely blocked.
        int largestRegion = sizes.IndexOf(sizes.Max());
        for (int i = 0; i < isWalkable.Length; i++)
            isWalkable[i] &= regions[i] == largestRegion;
    }
}
