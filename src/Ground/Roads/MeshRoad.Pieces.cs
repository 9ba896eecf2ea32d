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
        double middleX = points.Sum(point => (double)point.x) / points.Count;
        double middleZ = points.Sum(point => (double)point.z) / points.Count;
        double spread = points.Sum(point => (point.x - middleX) * (point.x - middleX));
        return spread > 0.0
            ? (float)(points.Sum(point => (point.x - middleX) * (point.z - middleZ)) / spread)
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
        var piece = new SceneObject(data.meshRenderer.Exists() ? data.meshRenderer.name : data.name);
        piece.transform.SetParent(data.transform, worldPositionStays: false);
        Vector3 middle = points.Aggregate(default(Vector3), (sum, point) => sum + point) * (1f / points.Count);
        float turn = -MathF.Atan(LinearRegression(points)) * Mathf.Rad2Deg;
        piece.transform.SetPositionAndRotation(middle, Quaternion.Euler(0f, turn, 0f));

        MeshRoadData child = piece.AddComponent<MeshRoadData>();
        (child.width, child.thickness, child.averageWindow) = (data.width, data.thickness, data.averageWindow);
        (child.fadeIn, child.fadeOut) = (data.fadeIn, data.fadeOut);
        child.roadMat = data.meshRenderer?.sharedMaterial;
        if (isStart)
            child.fadeInEndIndex = data.fadeInEndIndex;
        if (isEnd)
            child.fadeOutEndIndex = points.Count + data.fadeOutEndIndex - data.currentPoints.Count;
        Vector2 startUV = AlongTexture(data, startUVIndex);
        Vector2 endUV = AlongTexture(data, endUVIndex);
        addOneSubMesh(points, child, false, false, isStart, isEnd, false, float.MaxValue, startUV, endUV, cut: true);
        piece.AddComponent<BakeToRVTComponent>().m_ItemType = RVTItemType.Road;
        // The road may have moved since its points were recorded.
        piece.transform.position += data.transform.position - data.startpos;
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
            List<Vector3> around = [points[last], .. points, points[0], points[1]];
            int round = points.Count + 1;
            MakePieces(data, around, [1f, .. CutsBetween(around, 1, round, maxLength, minLength, maxDelta), round], before: 1);
            return;
        }
        int start = minLength < data.fadeIn && data.fadeInEndIndex < last ? data.fadeInEndIndex : 0;
        int end =
            minLength < data.fadeOut && data.fadeOutEndIndex < last && data.fadeOutEndIndex > start
                ? data.fadeOutEndIndex
                : BeforeEnd(points, start, minLength);
        var between = CutsBetween(points, start, end, maxLength, minLength, maxDelta);
        MakePieces(data, points, [0f, start, .. between, end, last], before: 0);
    }

    /// <param name="before">The number of points in the line before the first point of the road.</param>
    static void MakePieces(MeshRoadData data, List<Vector3> line, List<float> cuts, int before)
    {
        for (int i = 1; i < cuts.Count; i++)
        {
            var (from, to) = (cuts[i - 1], cuts[i]);
            if (to > from)
                createNewRoad(Piece(line, from, to), data, from == 0f, to == line.Count - 1, from - before, to - before);
        }
    }

    /// <summary>Returns the last point from which the remaining road is longer than a given length, or the first point.</summary>
    static int BeforeEnd(List<Vector3> points, int first, float length)
    {
        int i = points.Count - 1;
        for (float way = 0f; i > first && way <= length; i--)
            way += Vector3.Distance(points[i - 1], points[i]);
        return i;
    }

    /// <summary>
    /// Returns the end points of segments: points where the road bends, and positions where a segment reaches its maximum length.
    /// </summary>
    static IEnumerable<float> CutsBetween(
        List<Vector3> points,
        int start,
        int end,
        float maxLength,
        float minLength,
        float maxDelta
    )
    {
        Vector3 from = points[start];
        float length = 0f;
        bool hasBend = false;
        for (int i = start + 1; i <= end; i++)
        {
            float segment = Vector3.Distance(points[i - 1], points[i]);
            float along = 0f;
            while (length + segment - along > maxLength)
            {
                along += maxLength - length;
                float share = along / segment;
                yield return i - 1 + share;
                (from, length, hasBend) = (Vector3.Lerp(points[i - 1], points[i], share), 0f, false);
            }
            length += segment - along;
            hasBend |= i < end && MathF.Abs(Slope(points[i], points[i + 1]) - Slope(from, points[i])) >= maxDelta;
            if (!hasBend || length <= minLength)
                continue;
            yield return i;
            (from, length, hasBend) = (points[i], 0f, false);
        }
    }

    /// <summary>
    /// Returns the line between two positions. If there is a point before or after them, it is added for the direction of the
    /// ends.
    /// </summary>
    static List<Vector3> Piece(List<Vector3> points, float from, float to)
    {
        List<Vector3> piece = [];
        int first = (int)MathF.Ceiling(from);
        int last = (int)MathF.Floor(to);
        if (from > 0f)
            piece.Add(points[first - 1]);
        if (from < first)
            piece.Add(At(points, from));
        for (int i = first; i <= last; i++)
            piece.Add(points[i]);
        if (to > last)
            piece.Add(At(points, to));
        if (last < points.Count - 1)
            piece.Add(points[last + 1]);
        return piece;
    }

    static Vector3 At(List<Vector3> points, float place) =>
        Vector3.Lerp(points[(int)place], points[Math.Min((int)place + 1, points.Count - 1)], place % 1f);

    /// <summary>Returns the texture coordinates of the left and right edge at a position.</summary>
    static Vector2 AlongTexture(MeshRoadData data, float place)
    {
        int last = data.uvs.Length / 2 - 1;
        Vector2 Section(int i) => new(data.uvs[2 * i].y, data.uvs[2 * i + 1].y);
        int before = Math.Min((int)place, last);
        var found = Vector2.Lerp(Section(before), Section(Math.Min(before + 1, last)), place - before);
        if (!data.isCircle)
            return found;
        // A closed road continues from the last point to the first one.
        float closing = Vector3.Distance(data.currentPoints[^1], data.currentPoints[0]);
        found = Vector2.Lerp(Section(0), found, data.roadLength / (data.roadLength + closing));
        return place > last ? Vector2.Lerp(found, Section(last), place - last) : found;
    }
}
