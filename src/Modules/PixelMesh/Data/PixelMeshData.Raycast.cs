using Engine;

namespace Modules.PixelMesh.Data;

partial class PixelMeshData
{
    /// <summary>
    /// The maximum distance, in cells, by which a walking unit may enter a blocked cell at its corners and edges. Paths lead
    /// exactly through corners and along edges, where a rounding error would otherwise stop the unit.
    /// </summary>
    const double MostSlack = 0.01;

    /// <summary>Returns whether no cell blocks the straight line between two positions.</summary>
    public bool IsClear(Vector3 from, Vector3 to) => Follow(from, to, 0, out _);

    /// <summary>
    /// Follows the straight line between two positions. Returns false if a cell blocks the line. The first position may be in an
    /// obstacle, so that a unit can leave an obstacle that was placed on it.
    /// </summary>
    /// <param name="reached">The end of the line, or the last position before the cell that blocks it.</param>
    public bool Raycast(Vector3 from, Vector3 to, out Vector3 reached) => Follow(from, to, MostSlack, out reached);

    bool Follow(Vector3 from, Vector3 to, double slack, out Vector3 reached)
    {
        reached = from;
        if (!TryGetCell(from, out var cell) || !float.IsFinite(to.x) || !float.IsFinite(to.z))
            return false;
        var x = new Axis(cell.X, CellsAlongX(from), CellsAlongX(to));
        var z = new Axis(cell.Z, CellsAlongZ(from), CellsAlongZ(to));
        // The steps of a slow unit must be longer than the tolerance. Otherwise the unit would be stuck at a wall.
        slack = Math.Min(slack, (Math.Abs(x.Length) + Math.Abs(z.Length)) / 4);
        while (!x.IsAtEnd || !z.IsAtEnd)
        {
            bool alongX = x.NextLine <= z.NextLine;
            ref Axis next = ref (alongX ? ref x : ref z);
            ref Axis other = ref (alongX ? ref z : ref x);
            double line = next.NextLine;
            next.Enter();
            if (IsFree(x.Cell, z.Cell))
                continue;
            if (next.DepthAt(other.NextLine) < slack || other.GapAt(line) < slack)
            {
                other.Enter();
                if (IsFree(x.Cell, z.Cell))
                {
                    other.EndBehind(slack);
                    continue;
                }
                other.Leave();
            }
            if (next.DepthAt(1) < slack)
            {
                next.Leave();
                next.EndBefore(slack);
                continue;
            }
            next.Leave();
            next.StopBefore(slack);
            other.StopAt(line, slack);
            Vector3 touch = GetEnd(x, z, from);
            if (!IsObstacle(touch))
                reached = touch;
            return false;
        }
        reached = GetEnd(x, z, to);
        return true;
    }

    Vector3 GetEnd(in Axis x, in Axis z, Vector3 meant) =>
        new(
            x.IsMoved ? (float)(MinX + x.End * PixelSize) : meant.x,
            meant.y,
            z.IsMoved ? (float)(MinZ + z.End * PixelSize) : meant.z
        );

    /// <summary>
    /// The part of the line along x or z, in cells. Moments on the line are fractions of its length, from 0 to 1.
    /// </summary>
    struct Axis(int cell, double start, double end)
    {
        /// <summary>
        /// The direction of the line: 1 or -1. If the line does not move along this axis, this is the side of the nearest
        /// neighboring cell.
        /// </summary>
        readonly int step = end > start || (end == start && start - Math.Floor(start) > 0.5) ? 1 : -1;
        int lastCell = (int)Math.Floor(end);

        public readonly double Length => end - start;
        public int Cell { get; private set; } = cell;
        public double End { get; private set; }

        /// <summary>Gets whether the line ends at <see cref="End"/> instead of at its original end.</summary>
        public bool IsMoved { get; private set; }

        public readonly bool IsAtEnd => Cell == lastCell;

        /// <summary>Gets the moment at which the line enters the next cell, or infinity if it ends before.</summary>
        public readonly double NextLine => IsAtEnd ? double.PositiveInfinity : (LineInto(Cell + step) - start) / Length;

        readonly double LineInto(int entered) => step > 0 ? entered : entered + 1;

        public void Enter() => Cell += step;

        public void Leave() => Cell -= step;

        /// <summary>Returns the distance at a moment from the border over which the line has entered the cell.</summary>
        public readonly double DepthAt(double moment) => Math.Abs(start + Length * moment - LineInto(Cell));

        /// <summary>Returns the distance at a moment from the border of the next cell.</summary>
        public readonly double GapAt(double moment) => Math.Abs(LineInto(Cell + step) - (start + Length * moment));

        /// <summary>Ends the line in the current cell, near the border of the next one.</summary>
        public void EndBefore(double distance) => MoveEnd(LineInto(Cell + step) - step * distance);

        /// <summary>Moves the end into the cell that was just entered, if the line was to end in the cell before.</summary>
        public void EndBehind(double distance)
        {
            if (lastCell == Cell - step)
                MoveEnd(LineInto(Cell) + step * distance);
        }

        /// <summary>
        /// Ends the line just before the border of the next cell, so that the end still belongs to the current cell.
        /// </summary>
        public void StopBefore(double distance)
        {
            double place = LineInto(Cell + step) - step * distance;
            MoveEnd(step > 0 ? Math.Max(place, start) : Math.Min(place, start));
        }

        /// <summary>Ends the line at a moment, inside the current cell.</summary>
        public void StopAt(double moment, double distance) =>
            MoveEnd(Math.Clamp(start + Length * moment, Cell + distance, Cell + 1 - distance));

        void MoveEnd(double place)
        {
            (End, IsMoved, lastCell) = (place, true, Cell);
        }
    }
}
