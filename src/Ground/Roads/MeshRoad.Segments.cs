using Engine;
using NimbraRenderer.RVT;
using Math = System.Math;

namespace NimbraRenderer;

public static partial class MeshRoad
{
    /// <summary>
    /// Returns the slope of the regression line through the points in the x-z plane. Infinite for a line along z.
    /// </summary>
    public static float LinearRegression(IReadOnlyList<Vector3> points)
    {
        if (points.Count < 2)
            Debug.LogWarning("Must be greater than 2 points");
        double meanX = points.Sum(point => (double)point.x) / points.Count;
        double meanZ = points.Sum(point => (double)point.z) / points.Count;
        double squaredDeviations = points.Sum(point => (point.x - meanX) * (point.x - meanX));
        return squaredDeviations > 0.0
            ? (float)(points.Sum(point => (point.x - meanX) * (point.z - meanZ)) / squaredDeviations)
            : float.PositiveInfinity;
    }

    /// <summary>Creates a child object with a segment of a road.</summary>
    /// <param name="points">The points of the segment, as for <see cref="addOneSubMesh"/>.</param>
    /// <param name="startUVIndex">
    /// The start of the segment as a fractional point index of the road. 2.5 is halfway between the third and the fourth point.
    /// </param>
    public static MeshRoadData createNewRoad(
        IReadOnlyList<Vector3> points,
        MeshRoadData data,
        bool isStart,
        bool isEnd,
        float startUVIndex,
        float endUVIndex
    )
    {
        var segment = new SceneObject(data.meshRenderer.Exists() ? data.meshRenderer.name : data.name);
        segment.transform.SetParent(data.transform, worldPositionStays: false);
        Vector3 center = points.Aggregate(default(Vector3), (sum, point) => sum + point) * (1f / points.Count);
        float angle = -MathF.Atan(LinearRegression(points)) * Mathf.Rad2Deg;
        segment.transform.SetPositionAndRotation(center, Quaternion.Euler(0f, angle, 0f));

        MeshRoadData child = segment.AddComponent<MeshRoadData>();
        (child.width, child.thickness, child.averageWindow) = (data.width, data.thickness, data.averageWindow);
        (child.fadeIn, child.fadeOut) = (data.fadeIn, data.fadeOut);
        child.roadMat = data.meshRenderer?.sharedMaterial;
        if (isStart)
            child.fadeInEndIndex = data.fadeInEndIndex;
        if (isEnd)
            child.fadeOutEndIndex = points.Count + data.fadeOutEndIndex - data.currentPoints.Count;
        Vector2 startUV = GetTextureCoordinates(data, startUVIndex);
        Vector2 endUV = GetTextureCoordinates(data, endUVIndex);
        addOneSubMesh(points, child, false, false, isStart, isEnd, false, float.MaxValue, startUV, endUV, cut: true);
        segment.AddComponent<BakeToRVTComponent>().m_ItemType = RVTItemType.Road;
        // The road may have moved since its points were recorded.
        segment.transform.position += data.transform.position - data.startpos;
        return child;
    }

    /// <summary>
    /// Divides a road into segments and creates a child object for each. The parts where the road fades in and out are separate
    /// segments if they are longer than <paramref name="minLength"/>. A closed road does not fade.
    /// </summary>
    /// <param name="maxLength">The maximum length of a segment between the fading parts.</param>
    /// <param name="minLength">The minimum length of a segment that ends at a bend.</param>
    /// <param name="maxDelta">The change of slope in the x-z plane that counts as a bend.</param>
    public static void cutRoad(MeshRoadData data, float maxLength, float minLength, float maxDelta)
    {
        List<Vector3> points = data.currentPoints;
        int last = points.Count - 1;
        if (last < 1)
            return;
        if (data.isCircle)
        {
            List<Vector3> closedLine = [points[last], .. points, points[0], points[1]];
            int closedEnd = points.Count + 1;
            CreateSegments(
                data,
                closedLine,
                [1f, .. FindCuts(closedLine, 1, closedEnd, maxLength, minLength, maxDelta), closedEnd],
                leadingPoints: 1
            );
            return;
        }
        int start = minLength < data.fadeIn && data.fadeInEndIndex < last ? data.fadeInEndIndex : 0;
        int end =
            minLength < data.fadeOut && data.fadeOutEndIndex < last && data.fadeOutEndIndex > start
                ? data.fadeOutEndIndex
                : FindPointBeforeEnd(points, start, minLength);
        var cuts = FindCuts(points, start, end, maxLength, minLength, maxDelta);
        CreateSegments(data, points, [0f, start, .. cuts, end, last], leadingPoints: 0);
    }

    /// <param name="leadingPoints">The number of points in the line before the first point of the road.</param>
    static void CreateSegments(MeshRoadData data, List<Vector3> line, List<float> cuts, int leadingPoints)
    {
        for (int i = 1; i < cuts.Count; i++)
        {
            var (from, to) = (cuts[i - 1], cuts[i]);
            if (to > from)
                createNewRoad(
                    GetSegment(line, from, to),
                    data,
                    from == 0f,
                    to == line.Count - 1,
                    from - leadingPoints,
                    to - leadingPoints
                );
        }
    }

    /// <summary>
    /// Returns the index of the last point from which the remaining road is longer than a given length, or of the first point.
    /// </summary>
    static int FindPointBeforeEnd(List<Vector3> points, int first, float length)
    {
        int i = points.Count - 1;
        for (float distance = 0f; i > first && distance <= length; i--)
            distance += Vector3.Distance(points[i - 1], points[i]);
        return i;
    }

    /// <summary>
    /// Returns the end points of segments: points where the road bends, and positions where a segment reaches its maximum length.
    /// </summary>
    static IEnumerable<float> FindCuts(List<Vector3> points, int start, int end, float maxLength, float minLength, float maxDelta)
    {
        Vector3 from = points[start];
        float length = 0f;
        bool hasBend = false;
        for (int i = start + 1; i <= end; i++)
        {
            float segmentLength = Vector3.Distance(points[i - 1], points[i]);
            float offset = 0f;
            while (length + segmentLength - offset > maxLength)
            {
                offset += maxLength - length;
                float fraction = offset / segmentLength;
                yield return i - 1 + fraction;
                (from, length, hasBend) = (Vector3.Lerp(points[i - 1], points[i], fraction), 0f, false);
            }
            length += segmentLength - offset;
            hasBend |= i < end && MathF.Abs(GetSlope(points[i], points[i + 1]) - GetSlope(from, points[i])) >= maxDelta;
            if (!hasBend || length <= minLength)
                continue;
            yield return i;
            (from, length, hasBend) = (points[i], 0f, false);
        }
    }

    /// <summary>
    /// Returns the part of a line between two positions. It includes the points before and after the part, if they exist,
    /// because they determine the direction at its ends.
    /// </summary>
    static List<Vector3> GetSegment(List<Vector3> points, float from, float to)
    {
        List<Vector3> segment = [];
        int first = (int)MathF.Ceiling(from);
        int last = (int)MathF.Floor(to);
        if (from > 0f)
            segment.Add(points[first - 1]);
        if (from < first)
            segment.Add(GetPoint(points, from));
        for (int i = first; i <= last; i++)
            segment.Add(points[i]);
        if (to > last)
            segment.Add(GetPoint(points, to));
        if (last < points.Count - 1)
            segment.Add(points[last + 1]);
        return segment;
    }

    static Vector3 GetPoint(List<Vector3> points, float position) =>
        Vector3.Lerp(points[(int)position], points[Math.Min((int)position + 1, points.Count - 1)], position % 1f);

    /// <summary>
    /// Returns the texture coordinates along the left (x) and right edge (y) at a fractional point index of the road.
    /// </summary>
    static Vector2 GetTextureCoordinates(MeshRoadData data, float position)
    {
        int last = data.uvs.Length / 2 - 1;
        Vector2 GetEdgeCoordinates(int i) => new(data.uvs[2 * i].y, data.uvs[2 * i + 1].y);
        int section = Math.Min((int)position, last);
        var coordinates = Vector2.Lerp(
            GetEdgeCoordinates(section),
            GetEdgeCoordinates(Math.Min(section + 1, last)),
            position - section
        );
        if (!data.isCircle)
            return coordinates;
        // A closed road continues from the last point to the first one.
        float closingLength = Vector3.Distance(data.currentPoints[^1], data.currentPoints[0]);
        coordinates = Vector2.Lerp(GetEdgeCoordinates(0), coordinates, data.roadLength / (data.roadLength + closingLength));
        return position > last ? Vector2.Lerp(coordinates, GetEdgeCoordinates(last), position - last) : coordinates;
    }
}
