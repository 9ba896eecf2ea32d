using Engine;

namespace Modules.PixelMesh.Data;

partial class PixelMeshData
{
    /// <summary>
    /// The maximum distance, in cells, by which a walking unit may enter a blocked cell at its corners and edges. Paths lead
    /// exactly through corners and along edges, where a rounding error would otherwise stop the unit.
    /// </summary>
    const double MaxPenetration = 0.01;

    /// <summary>Returns whether no cell blocks the straight line between two positions.</summary>
    public bool IsClear(Vector3 from, Vector3 to) => TraceLine(from, to, 0, out _);

    /// <summary>
    /// Follows the straight line between two positions. Returns false if a cell blocks the line. The first position may be in an
    /// obstacle, so that a unit can leave an obstacle that was placed on it.
    /// </summary>
    /// <param name="end">The end of the line, or the last position before the cell that blocks it.</param>
    public bool Raycast(Vector3 from, Vector3 to, out Vector3 end) => TraceLine(from, to, MaxPenetration, out end);

    bool TraceLine(Vector3 from, Vector3 to, double tolerance, out Vector3 end)
    {
        end = from;
        if (!TryGetCell(from, out var cell) || !float.IsFinite(to.x) || !float.IsFinite(to.z))
            return false;
        var x = new Axis(cell.X, ToCellX(from), ToCellX(to));
        var z = new Axis(cell.Z, ToCellZ(from), ToCellZ(to));
        // The steps of a slow unit must be longer than the tolerance. Otherwise the unit would be stuck at a wall.
        tolerance = Math.Min(tolerance, (Math.Abs(x.Length) + Math.Abs(z.Length)) / 4);
        while (!x.IsAtEnd || !z.IsAtEnd)
        {
            bool alongX = x.NextCrossing <= z.NextCrossing;
            ref Axis next = ref (alongX ? ref x : ref z);
            ref Axis other = ref (alongX ? ref z : ref x);
            double crossing = next.NextCrossing;
            next.Enter();
            if (IsFree(x.Cell, z.Cell))
                continue;
            if (next.DepthAt(other.NextCrossing) < tolerance || other.GapAt(crossing) < tolerance)
            {
                other.Enter();
                if (IsFree(x.Cell, z.Cell))
                {
                    other.EndInsideEnteredCell(tolerance);
                    continue;
                }
                other.Leave();
            }
            if (next.DepthAt(1) < tolerance)
            {
                next.Leave();
                next.EndBefore(tolerance);
                continue;
            }
            next.Leave();
            next.StopBefore(tolerance);
            other.StopAt(crossing, tolerance);
            Vector3 contactPosition = GetEnd(x, z, from);
            if (!IsObstacle(contactPosition))
                end = contactPosition;
            return false;
        }
        end = GetEnd(x, z, to);
        return true;
    }

    Vector3 GetEnd(in Axis x, in Axis z, Vector3 originalEnd) =>
        new(
            x.IsMoved ? (float)(MinX + x.End * PixelSize) : originalEnd.x,
            originalEnd.y,
            z.IsMoved ? (float)(MinZ + z.End * PixelSize) : originalEnd.z
        );

    /// <summary>
    /// The movement of the line along x or z, in cells. Fractions refer to the length of the line, from 0 to 1.
    /// </summary>
    struct Axis(int cell, double start, double end)
    {
        /// <summary>
        /// The direction of the line: 1 or -1. If the line does not move along this axis, this is the side of the nearest
        /// neighboring cell.
        /// </summary>
        readonly int direction = end > start || (end == start && start - Math.Floor(start) > 0.5) ? 1 : -1;
        int lastCell = (int)Math.Floor(end);

        public readonly double Length => end - start;
        public int Cell { get; private set; } = cell;
        public double End { get; private set; }

        /// <summary>Gets whether the line ends at <see cref="End"/> instead of at its original end.</summary>
        public bool IsMoved { get; private set; }

        public readonly bool IsAtEnd => Cell == lastCell;

        /// <summary>Gets the fraction of the line at which it enters the next cell, or infinity if it ends before.</summary>
        public readonly double NextCrossing =>
            IsAtEnd ? double.PositiveInfinity : (GetEntryBorder(Cell + direction) - start) / Length;

        readonly double GetEntryBorder(int enteredCell) => direction > 0 ? enteredCell : enteredCell + 1;

        public void Enter() => Cell += direction;

        public void Leave() => Cell -= direction;

        /// <summary>
        /// Returns the distance between a point of the line and the border over which the line has entered the cell.
        /// </summary>
        public readonly double DepthAt(double fraction) => Math.Abs(start + Length * fraction - GetEntryBorder(Cell));

        /// <summary>Returns the distance between a point of the line and the border of the next cell.</summary>
        public readonly double GapAt(double fraction) => Math.Abs(GetEntryBorder(Cell + direction) - (start + Length * fraction));

        /// <summary>Ends the line in the current cell, near the border of the next cell.</summary>
        public void EndBefore(double distance) => MoveEnd(GetEntryBorder(Cell + direction) - direction * distance);

        /// <summary>
        /// Moves the end of the line into the cell that was just entered, if the line would have ended in the previous cell.
        /// </summary>
        public void EndInsideEnteredCell(double distance)
        {
            if (lastCell == Cell - direction)
                MoveEnd(GetEntryBorder(Cell) + direction * distance);
        }

        /// <summary>
        /// Ends the line just before the border of the next cell, so that the end still belongs to the current cell.
        /// </summary>
        public void StopBefore(double distance)
        {
            double position = GetEntryBorder(Cell + direction) - direction * distance;
            MoveEnd(direction > 0 ? Math.Max(position, start) : Math.Min(position, start));
        }

        /// <summary>Ends the line at a fraction of its length, inside the current cell.</summary>
        public void StopAt(double fraction, double distance) =>
            MoveEnd(Math.Clamp(start + Length * fraction, Cell + distance, Cell + 1 - distance));

        void MoveEnd(double position)
        {
            (End, IsMoved, lastCell) = (position, true, Cell);
        }
    }
}
