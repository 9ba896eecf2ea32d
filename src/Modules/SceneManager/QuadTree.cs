namespace Modules.SceneManager;

/// <summary>
/// A rectangle of the ground with the units in it. When it holds too many it is split into four, which take over the units that
/// lie wholly inside one of them; those on the lines between stay. Beyond the outer edge the outermost parts go on for ever.
/// </summary>
/// <param name="id">0 for the root; the parts of n are 4n + 1 to 4n + 4.</param>
/// <param name="capacity">How many units it takes to split.</param>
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

    /// <summary>-x +z, +x +z, -x -z, +x -z; null until the split.</summary>
    QuadTree[]? parts;

    public void Add(Unit unit)
    {
        QuadTree node = this;
        while (node.PartAround(unit) is { } part)
            node = part;
        node.Keep(unit);
    }

    public static void Remove(Unit unit)
    {
        List<Unit> units = unit.Node!.units;
        Unit last = units[^1];
        units[unit.Index] = last;
        last.Index = unit.Index;
        units.RemoveAt(units.Count - 1);
        unit.Node = null;
    }

    /// <summary>Collects the units of a group that touch a circle.</summary>
    public void Collect(float x, float z, float radius, long collideMask, List<Unit> found)
    {
        foreach (Unit unit in units)
        {
            float dx = unit.Position.x - x,
                dz = unit.Position.z - z,
                reach = unit.Radius + radius;
            if (unit.CollideMask == collideMask && dx * dx + dz * dz <= reach * reach)
                found.Add(unit);
        }
        if (parts is null)
            return;
        bool left = x - radius <= centerX,
            right = x + radius >= centerX;
        if (z + radius >= centerZ)
        {
            if (left)
                parts[0].Collect(x, z, radius, collideMask, found);
            if (right)
                parts[1].Collect(x, z, radius, collideMask, found);
        }
        if (z - radius <= centerZ)
        {
            if (left)
                parts[2].Collect(x, z, radius, collideMask, found);
            if (right)
                parts[3].Collect(x, z, radius, collideMask, found);
        }
    }

    /// <summary>The part that a unit lies in wholly, if there is one.</summary>
    QuadTree? PartAround(Unit unit)
    {
        if (parts is null)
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
        return column < 0 || row < 0 ? null : parts[row + column];
    }

    void Keep(Unit unit)
    {
        unit.Node = this;
        unit.Index = units.Count;
        units.Add(unit);
        if (parts is null && level < maxLevel && units.Count >= capacity && IsDivisible)
            Split();
    }

    /// <summary>Parts can become too small for their centres to differ; units beyond the edge would be split for ever.</summary>
    bool IsDivisible => centerX + width / 4 > centerX && centerZ + height / 4 > centerZ;

    void Split()
    {
        parts = [Part(0, -1, 1), Part(1, 1, 1), Part(2, -1, -1), Part(3, 1, -1)];
        Unit[] all = [.. units];
        units.Clear();
        foreach (Unit unit in all)
            (PartAround(unit) ?? this).Keep(unit);
    }

    QuadTree Part(int index, int sideX, int sideZ) =>
        new(
            centerX + sideX * width / 4,
            centerZ + sideZ * height / 4,
            width / 2,
            height / 2,
            capacity,
            maxLevel,
            4 * id + index + 1,
            level + 1
        );
}
