using Engine;
using Interpreter.Binding;

namespace Modules.Aoi;

/// <summary>A cell of the map, by column and row.</summary>
readonly record struct Cell(int X, int Z)
{
    /// <summary>The cell of units that are not on the map. No cell of the map is next to it.</summary>
    public static readonly Cell None = new(-9, -9);

    /// <summary>Returns whether the cells are equal or neighbors, so that their units can see each other.</summary>
    public bool IsNear(Cell other) => Math.Abs(X - other.X) <= 1 && Math.Abs(Z - other.Z) <= 1;
}

/// <summary>
/// The cells of the map and their units. The units of a cell form a linked list, so that moving a unit costs the same in an empty
/// cell and in a crowd.
/// </summary>
sealed class GridAOISystem
{
    readonly int columns;
    readonly int rows;
    readonly float cellSize;
    readonly Unit?[] firstUnits;

    public GridAOISystem(long width, long height, long cellSize)
    {
        if (cellSize <= 0 || width < cellSize || height < cellSize)
            throw PyError.ValueError($"A map of {width} x {height} cannot be divided into cells of size {cellSize}.");
        columns = checked((int)(width / cellSize));
        rows = checked((int)(height / cellSize));
        this.cellSize = cellSize;
        firstUnits = new Unit?[checked(columns * rows)];
    }

    /// <summary>Finds the cell of a position. Returns false if the position is outside the map.</summary>
    public bool TryGetCell(Vector3 position, out Cell cell)
    {
        float x = position.x / cellSize,
            z = position.z / cellSize;
        // The conversion truncates toward zero, so the first column and row extend one cell size below 0.
        bool isInside = x > -1 && x < columns && z > -1 && z < rows;
        cell = isInside ? new((int)x, (int)z) : Cell.None;
        return isInside;
    }

    public void Add(Unit unit, Cell cell)
    {
        ref Unit? head = ref firstUnits[cell.X + columns * cell.Z];
        (unit.Cell, unit.Next, unit.Previous) = (cell, head, null);
        if (head is not null)
            head.Previous = unit;
        head = unit;
    }

    /// <summary>Removes a unit from its cell, if it is on the map.</summary>
    public void Remove(Unit unit)
    {
        if (unit.Cell == Cell.None)
            return;
        if (unit.Previous is null)
            firstUnits[unit.Cell.X + columns * unit.Cell.Z] = unit.Next;
        else
            unit.Previous.Next = unit.Next;
        if (unit.Next is not null)
            unit.Next.Previous = unit.Previous;
        unit.Cell = Cell.None;
    }

    /// <summary>
    /// Collects the units that are visible from the cell <paramref name="from"/>, but not from the cell
    /// <paramref name="except"/>.
    /// </summary>
    public void Collect(Cell from, Cell except, List<Unit> results)
    {
        for (int z = Math.Max(from.Z - 1, 0); z <= Math.Min(from.Z + 1, rows - 1); z++)
        for (int x = Math.Max(from.X - 1, 0); x <= Math.Min(from.X + 1, columns - 1); x++)
            if (!except.IsNear(new(x, z)))
                for (Unit? unit = firstUnits[x + columns * z]; unit is not null; unit = unit.Next)
                    results.Add(unit);
    }
}
