using Engine;

namespace Modules.NavMesh.Surfaces;

/// <summary>
/// Connects the polygons of tiles over their common edges and at the ends of jumps. The sides of a tile are numbered from 0 to 7,
/// starting at +x and continuing toward +z. Edges are only on the sides with even numbers.
/// </summary>
static class TileLinks
{
    /// <summary>
    /// The flag that marks a neighbor number as a side of the tile. Other numbers refer to the tile's polygons, starting at 1; 0
    /// is a wall.
    /// </summary>
    const int BorderFlag = 0x8000;

    /// <summary>The tolerance for the positions of edges on a border.</summary>
    const float BorderTolerance = 0.01f;

    static readonly (int X, int Z)[] neighborOffsets = [(1, 0), (1, 1), (0, 1), (-1, 1), (-1, 0), (-1, -1), (0, -1), (1, -1)];

    static int GetOppositeSide(int side) => (side + 4) & 7;

    /// <summary>Connects the polygons of a new tile with each other and with those of the existing tiles.</summary>
    /// <param name="getTiles">Returns the tiles at a position of the tile grid, including the new one.</param>
    public static void Connect(Tile tile, Func<int, int, IReadOnlyList<Tile>> getTiles)
    {
        ConnectPolygons(tile);
        ConnectJumpStarts(tile);
        ConnectJumpEnds(tile, tile, null);
        foreach (Tile layer in getTiles(tile.X, tile.Z))
            if (layer != tile)
                ConnectTiles(tile, layer, null);
        for (int side = 0; side < neighborOffsets.Length; side++)
            foreach (Tile other in getTiles(tile.X + neighborOffsets[side].X, tile.Z + neighborOffsets[side].Z))
                ConnectTiles(tile, other, side);
    }

    /// <param name="side">
    /// The side of the first tile at which the second one is, or null if they are layers at the same position.
    /// </param>
    static void ConnectTiles(Tile a, Tile b, int? side)
    {
        ConnectEdges(a, b, side);
        ConnectEdges(b, a, side is { } s ? GetOppositeSide(s) : null);
        ConnectJumpEnds(a, b, side);
        ConnectJumpEnds(b, a, side is { } t ? GetOppositeSide(t) : null);
    }

    static void ConnectPolygons(Tile tile)
    {
        foreach (Polygon polygon in tile.Polygons)
        {
            for (int edge = 0; edge < polygon.Neighbors.Length && !polygon.IsJump; edge++)
                if (polygon.Neighbors[edge] is not 0 and < BorderFlag and var neighbor)
                    polygon.Links.Add(new(tile.Polygons[neighbor - 1], edge, Link.Inside));
        }
    }

    /// <summary>Connects the edges of a tile with the edges of another tile that they touch.</summary>
    static void ConnectEdges(Tile from, Tile to, int? borderSide)
    {
        foreach (Polygon polygon in from.Polygons)
        {
            for (int edge = 0; edge < polygon.Vertices.Length; edge++)
            {
                int side = polygon.Neighbors[edge] & 0xff;
                if ((polygon.Neighbors[edge] & BorderFlag) == 0 || (borderSide ?? side) != side)
                    continue;
                var borderEdge = new BorderEdge(polygon, edge, side);
                int linkCount = 0;
                foreach (Polygon other in to.Polygons)
                {
                    if (linkCount == MaxLinksPerEdge)
                        break;
                    if (FindOverlap(borderEdge, other, side, to.Climb) is not var (min, max))
                        continue;
                    polygon.Links.Insert(0, new(other, edge, side, min, max));
                    linkCount++;
                }
            }
        }
    }

    /// <summary>Returns the part of an edge that leads to another polygon, or null if there is none.</summary>
    /// <param name="side">The side of the edge's tile at which the other polygon is.</param>
    static (byte Min, byte Max)? FindOverlap(in BorderEdge borderEdge, Polygon other, int side, float climb)
    {
        for (int edge = 0; edge < other.Neighbors.Length; edge++)
            if (
                other.Neighbors[edge] == (BorderFlag | GetOppositeSide(side))
                && borderEdge.Overlap(new BorderEdge(other, edge, side), climb) is var (min, max)
                && min <= max
            )
                return (min, max);
        return null;
    }

    /// <summary>The maximum number of polygons in another tile to which an edge can lead.</summary>
    const int MaxLinksPerEdge = 4;

    /// <summary>Connects jumps with the ground on which they start.</summary>
    static void ConnectJumpStarts(Tile tile)
    {
        foreach (JumpData jump in tile.Jumps)
        {
            Polygon polygon = tile.Polygons[jump.Polygon];
            if (FindGround(tile, jump.From, jump.Radius, tile.Climb) is not var (ground, position))
                continue;
            polygon.Vertices[0] = position;
            polygon.Links.Insert(0, new(ground, 0, Link.Inside));
            ground.Links.Insert(0, new(polygon, Link.NoEdge, Link.Inside));
        }
    }

    /// <summary>Connects the jumps of a tile with the ground on which they end.</summary>
    /// <param name="side">
    /// The side of <paramref name="to"/> at which the tile with the jumps is, or null if the tiles have the same position.
    /// </param>
    static void ConnectJumpEnds(Tile to, Tile from, int? side)
    {
        int exitSide = side is { } s ? GetOppositeSide(s) : Link.Inside;
        foreach (JumpData jump in from.Jumps)
        {
            Polygon polygon = from.Polygons[jump.Polygon];
            if (jump.Side != exitSide || polygon.Links.Count == 0)
                continue;
            if (FindGround(to, jump.To, jump.Radius, from.Climb) is not var (ground, position))
                continue;
            polygon.Vertices[1] = position;
            polygon.Links.Insert(0, new(ground, 1, exitSide));
            if (jump.IsBidirectional)
                ground.Links.Insert(0, new(polygon, Link.NoEdge, side ?? Link.Inside));
        }
    }

    static (Polygon, Vector3)? FindGround(Tile tile, Vector3 position, float radius, float climb)
    {
        float minDistance = float.MaxValue;
        (Polygon, Vector3 Point)? nearest = null;
        tile.FindNearest(position, new(radius, climb, radius), QueryFilter.Any, ref minDistance, ref nearest);
        return
            nearest is { Point: var point }
            && (point.x - position.x) * (point.x - position.x) + (point.z - position.z) * (point.z - position.z)
                <= radius * radius
            ? nearest
            : null;
    }

    /// <summary>An edge on the border of a tile, as a range along that border.</summary>
    readonly struct BorderEdge
    {
        readonly float borderCoordinate;
        readonly float start;
        readonly float end;
        readonly (float Position, float Height) low;
        readonly (float Position, float Height) high;

        public BorderEdge(Polygon polygon, int edge, int side)
        {
            bool alongZ = side is 0 or 4;
            Vector3 a = polygon.Vertices[edge],
                b = polygon.Vertices[(edge + 1) % polygon.Vertices.Length];
            borderCoordinate = alongZ ? a.x : a.z;
            (start, end) = alongZ ? (a.z, b.z) : (a.x, b.x);
            (low, high) = start < end ? ((start, a.y), (end, b.y)) : ((end, b.y), (start, a.y));
        }

        /// <summary>
        /// Returns the part of this edge that leads to another edge, in units of 1/255 of its length. If the edges do not touch,
        /// the minimum is greater than the maximum.
        /// </summary>
        public (byte Min, byte Max) Overlap(BorderEdge other, float climb)
        {
            // Shrink the edges slightly, so that edges that touch only at their ends are not connected.
            float min = Math.Max(low.Position + BorderTolerance, other.low.Position + BorderTolerance),
                max = Math.Min(high.Position - BorderTolerance, other.high.Position - BorderTolerance);
            if (Math.Abs(borderCoordinate - other.borderCoordinate) > BorderTolerance || min > max)
                return (1, 0);
            float differenceAtMin = other.GetHeight(min) - GetHeight(min),
                differenceAtMax = other.GetHeight(max) - GetHeight(max),
                maxSquaredDifference = 2f * climb * (2f * climb);
            if (
                differenceAtMin * differenceAtMax >= 0f
                && differenceAtMin * differenceAtMin > maxSquaredDifference
                && differenceAtMax * differenceAtMax > maxSquaredDifference
            )
                return (1, 0);
            float from = GetFraction(Math.Max(low.Position, other.low.Position)),
                to = GetFraction(Math.Min(high.Position, other.high.Position));
            return ((byte)(Math.Min(from, to) * 255f), (byte)(Math.Max(from, to) * 255f));
        }

        float GetFraction(float position) => Math.Clamp((position - start) / (end - start), 0f, 1f);

        float GetHeight(float position)
        {
            float slope = (high.Height - low.Height) / (high.Position - low.Position);
            return slope * position + (low.Height - slope * low.Position);
        }
    }
}
