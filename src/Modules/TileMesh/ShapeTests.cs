using Engine;
using Modules.Walking;

namespace Modules.TileMesh;

/// <summary>
/// Tests whether units, which are circles on the ground, touch shapes. Directions are angles in radians in the x-z plane: 0
/// points along x, a quarter turn along z.
/// </summary>
static class ShapeTests
{
    /// <summary>Returns whether a unit touches a strip along a segment. The strip has round ends.</summary>
    public static bool IsNearSegment(Vector3 a, Vector3 b, Unit unit, float halfWidth)
    {
        Vector3 segment = new(b.x - a.x, 0f, b.z - a.z);
        float squaredLength = segment.sqrMagnitude,
            fraction = squaredLength > 0f ? Math.Clamp(Vector3.Dot(unit.Position - a, segment) / squaredLength, 0f, 1f) : 0f;
        return MovementMath.Distance(unit.Position, a + segment * fraction) <= unit.Radius + halfWidth;
    }

    public static bool IsInRing(Vector3 center, Unit unit, float innerRadius, float outerRadius) =>
        MovementMath.Distance(center, unit.Position) is var distance
        && distance <= outerRadius + unit.Radius
        && distance >= innerRadius - unit.Radius;

    /// <summary>Returns whether a unit touches a rectangle. The length of the rectangle is along its heading.</summary>
    public static bool IsInRectangle(Vector3 center, Unit unit, float width, float length, float heading)
    {
        var (distanceAlong, lateralOffset) = ToLocal(unit.Position - center, heading);
        distanceAlong = Math.Max(Math.Abs(distanceAlong) - length / 2f, 0f);
        lateralOffset = Math.Max(Math.Abs(lateralOffset) - width / 2f, 0f);
        return distanceAlong * distanceAlong + lateralOffset * lateralOffset <= unit.Radius * unit.Radius;
    }

    /// <summary>Returns whether a unit touches a sector of a circle. The heading is the center of the angle.</summary>
    public static bool IsInSector(Vector3 center, Unit unit, float radius, float angle, float heading)
    {
        var (distanceAlong, lateralOffset) = ToLocal(unit.Position - center, heading);
        if (Math.Abs(MathF.Atan2(lateralOffset, distanceAlong)) <= angle / 2f)
            return IsInRing(center, unit, 0f, radius);
        // If the unit is next to the sector, test the nearer edge.
        var (sin, cos) = MathF.SinCos(heading + MathF.CopySign(angle / 2f, lateralOffset));
        return IsNearSegment(center, center + new Vector3(cos, 0f, sin) * radius, unit, 0f);
    }

    static (float DistanceAlong, float LateralOffset) ToLocal(Vector3 offset, float heading)
    {
        var (sin, cos) = MathF.SinCos(heading);
        return (offset.x * cos + offset.z * sin, offset.z * cos - offset.x * sin);
    }
}
