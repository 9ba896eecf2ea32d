using Engine;

namespace Modules.PixelMesh.Data;

partial class PixelMeshData
{
    /// <summary>
    /// The most, in cells, by which a walking unit may cut the corner of a blocked cell or rub along its edge. Ways lead exactly
    /// through corners and along edges, and without this the rounding of positions would stop a unit there.
    /// </summary>
    const double MostSlack = 0.01;

    /// <summary>Whether nothing blocks the straight way between two positions.</summary>
    public bool IsClear(Vector3 from, Vector3 to) => Follow(from, to, 0, out _);

    /// <summary>
    /// Follows the straight way between two positions, of which the first may lie in an obstacle: a unit that an obstacle was
    /// put on can leave it.
    /// </summary>
    /// <param name="reached">The end, or the last place before the cell that blocks the way.</param>
    public bool Raycast(Vector3 from, Vector3 to, out Vector3 reached) => Follow(from, to, MostSlack, out reached);

    bool Follow(Vector3 from, Vector3 to, double slack, out Vector3 reached)
    {
        reached = from;
        if (!TryGetCell(from, out var cell) || !float.IsFinite(to.x) || !float.IsFinite(to.z))
            return false;
        var x = new Axis(cell.X, CellsAlongX(from), CellsAlongX(to));
        var z = new Axis(cell.Z, CellsAlongZ(from), CellsAlongZ(to));
        // A slow unit's steps must stay longer than the slack, or it would rub at a wall for ever.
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

    /// <summary>The way along x or z, in cells. Moments on it are shares of the whole way, from 0 to 1.</summary>
    struct Axis(int cell, double start, double end)
    {
        /// <summary>Along an edge it is the side of the nearer cell beside the way.</summary>
        readonly int step = end > start || (end == start && start - Math.Floor(start) > 0.5) ? 1 : -1;
        int lastCell = (int)Math.Floor(end);

        public readonly double Length => end - start;
        public int Cell { get; private set; } = cell;
        public double End { get; private set; }

        /// <summary>Whether the way ends at <see cref="End"/> and not where it was meant to.</summary>
        public bool IsMoved { get; private set; }

        public readonly bool IsAtEnd => Cell == lastCell;

        /// <summary>When the way crosses into the next cell; never when it ends before.</summary>
        public readonly double NextLine => IsAtEnd ? double.PositiveInfinity : (LineInto(Cell + step) - start) / Length;

        readonly double LineInto(int entered) => step > 0 ? entered : entered + 1;

        public void Enter() => Cell += step;

        public void Leave() => Cell -= step;

        /// <summary>How far the way is behind the line by which it has entered the cell.</summary>
        public readonly double DepthAt(double moment) => Math.Abs(start + Length * moment - LineInto(Cell));

        /// <summary>How far it is before the next line.</summary>
        public readonly double GapAt(double moment) => Math.Abs(LineInto(Cell + step) - (start + Length * moment));

        /// <summary>Ends the way in the cell that it is in, close to the next line.</summary>
        public void EndBefore(double distance) => MoveEnd(LineInto(Cell + step) - step * distance);

        /// <summary>Has the way end in the cell just entered, when it was to end before.</summary>
        public void EndBehind(double distance)
        {
            if (lastCell == Cell - step)
                MoveEnd(LineInto(Cell) + step * distance);
        }

        /// <summary>Ends the way at the next line, so little before it that the place belongs to the cell.</summary>
        public void StopBefore(double distance)
        {
            double place = LineInto(Cell + step) - step * distance;
            MoveEnd(step > 0 ? Math.Max(place, start) : Math.Min(place, start));
        }

        /// <summary>Ends the way at a moment, inside of the cell.</summary>
        public void StopAt(double moment, double distance) =>
            MoveEnd(Math.Clamp(start + Length * moment, Cell + distance, Cell + 1 - distance));

        void MoveEnd(double place)
        {
            (End, IsMoved, lastCell) = (place, true, Cell);
        }
    }
}
