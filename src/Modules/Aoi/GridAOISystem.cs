using Engine;
using Interpreter.Binding;

namespace Modules.Aoi;

/// <summary>A square of the map, by column and row.</summary>
readonly record struct Cell(int X, int Z)
{
    /// <summary>Off the map, and next to no cell of it.</summary>
    public static readonly Cell None = new(-9, -9);

    /// <summary>Whether units in the two cells can see each other.</summary>
    public bool IsNear(Cell other) => Math.Abs(X - other.X) <= 1 && Math.Abs(Z - other.Z) <= 1;
}

/// <summary>
/// The cells of the map with the units in them. The units of a cell are linked to each other, so that moving one costs the
/// same in an empty cell and in a crowd.
/// </summary>
sealed class GridAOISystem
{
    readonly int across;
    readonly int down;
    readonly float cellSize;
    readonly Unit?[] first;

    public GridAOISystem(long width, long height, long cellSize)
    {
        if (cellSize <= 0 || width < cellSize || height < cellSize)
            throw PyError.ValueError($"a map of {width} x {height} has no cells of size {cellSize}");
        across = checked((int)(width / cellSize));
        down = checked((int)(height / cellSize));
        this.cellSize = cellSize;
        first = new Unit?[checked(across * down)];
    }

    /// <summary>The cell of a position; false outside the map.</summary>
    public bool TryFind(Vector3 position, out Cell cell)
    {
        float x = position.x / cellSize,
            z = position.z / cellSize;
        // Cut towards zero, so the first column and row reach one cell size below 0.
        bool inside = x > -1 && x < across && z > -1 && z < down;
        cell = inside ? new((int)x, (int)z) : Cell.None;
        return inside;
    }

    public void Put(Unit unit, Cell cell)
    {
        ref Unit? head = ref first[cell.X + across * cell.Z];
        (unit.Cell, unit.Next, unit.Previous) = (cell, head, null);
        if (head is not null)
            head.Previous = unit;
        head = unit;
    }

    /// <summary>Takes a unit off the map, if it is on it.</summary>
    public void Take(Unit unit)
    {
        if (unit.Cell == Cell.None)
            return;
        if (unit.Previous is null)
            first[unit.Cell.X + across * unit.Cell.Z] = unit.Next;
        else
            unit.Previous.Next = unit.Next;
        if (unit.Next is not null)
            unit.Next.Previous = unit.Previous;
        unit.Cell = Cell.None;
    }

    /// <summary>Collects the units that can be seen from one cell but not from the other.</summary>
    public void Collect(Cell from, Cell except, List<Unit> found)
    {
        for (int z = Math.Max(from.Z - 1, 0); z <= Math.Min(from.Z + 1, down - 1); z++)
        for (int x = Math.Max(from.X - 1, 0); x <= Math.Min(from.X + 1, across - 1); x++)
            if (!except.IsNear(new(x, z)))
                for (Unit? unit = first[x + across * z]; unit is not null; unit = unit.Next)
                    found.Add(unit);
    }
}
