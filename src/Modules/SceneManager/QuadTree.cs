namespace Modules.SceneManager;

/// <summary>
/// A rectangular area of the ground with the units in it. An area with too many units is split into four quadrants, which
/// receive the units that are completely inside one of them. Units on the borders between the quadrants stay in the divided
/// area. The outermost quadrants also contain everything beyond the outer edge.
/// </summary>
/// <param name="id">The number of the node. The root has 0, and the quadrants of node n have 4n + 1 to 4n + 4.</param>
/// <param name="capacity">The number of units at which the area is split.</param>
sealed partial class QuadTree(
    float centerX,
    float centerZ,
    float width,
    float height,
    int capacity,
    int maxLevel,
    long id = 0,
    int level = 0
)
{
    readonly List<Unit> units = [];

    /// <summary>The quadrants in the order -x +z, +x +z, -x -z, +x -z, or null before the split.</summary>
    QuadTree[]? quadrants;

    public void Add(Unit unit)
    {
        QuadTree node = this;
        while (node.FindContainingQuadrant(unit) is { } quadrant)
            node = quadrant;
        node.AddToNode(unit);
    }

    public static void Remove(Unit unit)
    {
        List<Unit> units = unit.Node!.units;
        Unit lastUnit = units[^1];
        units[unit.Index] = lastUnit;
        lastUnit.Index = unit.Index;
        units.RemoveAt(units.Count - 1);
        unit.Node = null;
    }

    /// <summary>Collects the units that touch a circle and have exactly the given collide mask.</summary>
    public void Collect(float x, float z, float radius, long collideMask, List<Unit> results)
    {
        foreach (Unit unit in units)
        {
            float dx = unit.Position.x - x,
                dz = unit.Position.z - z,
                maxDistance = unit.Radius + radius;
            if (unit.CollideMask == collideMask && dx * dx + dz * dz <= maxDistance * maxDistance)
                results.Add(unit);
        }
        if (quadrants is null)
            return;
        bool left = x - radius <= centerX,
            right = x + radius >= centerX;
        if (z + radius >= centerZ)
        {
            if (left)
                quadrants[0].Collect(x, z, radius, collideMask, results);
            if (right)
                quadrants[1].Collect(x, z, radius, collideMask, results);
        }
        if (z - radius <= centerZ)
        {
            if (left)
                quadrants[2].Collect(x, z, radius, collideMask, results);
            if (right)
                quadrants[3].Collect(x, z, radius, collideMask, results);
        }
    }

    /// <summary>Returns the quadrant that completely contains a unit, or null if there is none.</summary>
    QuadTree? FindContainingQuadrant(Unit unit)
    {
        if (quadrants is null)
            return null;
        float x = unit.Position.x,
            z = unit.Position.z,
            radius = unit.Radius;
        int column =
            x + radius < centerX ? 0
            : x - radius > centerX ? 1
            : -1;
        int row =
            z - radius > centerZ ? 0
            : z + radius < centerZ ? 2
            : -1;
        return column < 0 || row < 0 ? null : quadrants[row + column];
    }

    void AddToNode(Unit unit)
    {
        unit.Node = this;
        unit.Index = units.Count;
        units.Add(unit);
        if (quadrants is null && level < maxLevel && units.Count >= capacity && IsDivisible)
            Split();
    }

    /// <summary>
    /// Gets whether the centers of the quadrants would differ. If they do not, a further split would not separate the units
    /// beyond the edge, and would be repeated forever.
    /// </summary>
    bool IsDivisible => centerX + width / 4 > centerX && centerZ + height / 4 > centerZ;

    void Split()
    {
        quadrants = [CreatePart(0, -1, 1), CreatePart(1, 1, 1), CreatePart(2, -1, -1), CreatePart(3, 1, -1)];
        Unit[] allUnits = [.. units];
        units.Clear();
        foreach (Unit unit in allUnits)
            (FindContainingQuadrant(unit) ?? this).AddToNode(unit);
    }

    QuadTree CreatePart(int index, int signX, int signZ) =>
        new(
            centerX + signX * width / 4,
            centerZ + signZ * height / 4,
            width / 2,
            height / 2,
            capacity,
            maxLevel,
            4 * id + index + 1,
            level + 1
        );
}
