using Engine;

namespace NimbraRenderer;

/// <summary>
/// Makes the meshes of roads: flat strips along lines of points, to be painted into the ground. These are for those who make scenes: first
/// <see cref="addOneSubMesh"/> lays the whole road, then <see cref="cutRoad"/> makes pieces of it, of which each piece of ground needs only
/// its own.
/// </summary>
public static partial class MeshRoad
{
    const string TooShort = "The total length of the road is less than the vertex alpha blending threshold";

    static readonly int albedoMap = Shader.PropertyToID("_AlbedoMap");

    /// <summary>Makes the mesh of a road or of a piece of one.</summary>
    /// <param name="points">Its line in the world. A piece without the road's beginning or end has a further point there, which is not drawn.</param>
    /// <param name="needReducedSurface">Leaves out points where the line hardly bends: by less than <paramref name="maxDelta"/>.</param>
    /// <param name="startUV">How far along the texture it begins, at the left and at the right edge.</param>
    /// <param name="cut">It is a piece, which shares the material of the whole.</param>
    public static void addOneSubMesh(
        IReadOnlyList<Vector3> points,
        MeshRoadData data,
        bool isCircle,
        bool needReducedSurface,
        bool isStart,
        bool isEnd,
        bool needFade,
        float maxDelta,
        Vector2 startUV,
        Vector2 endUV,
        bool cut
    )
    {
        List<Vector3> line = needReducedSurface ? reducedSurface(points, maxDelta) : [.. points];
        if (line.Count < 2)
            return;
        (data.isStart, data.isEnd) = (isStart, isEnd);
        data.roadLength = getRoadLength(line);
        if (needFade && !isCircle)
            processFade(line, data, needremove: false);
        (data.currentPoints, data.startpos) = (line, data.transform.position);

        initializationMesh(data);
        var shape = generateOneShape(SetOneLineRoad(line, data.transform), data, isCircle, isStart, isEnd, startUV, endUV);
        Mesh mesh = data.mesh!;
        mesh.vertices = shape.vertices;
        mesh.uv = data.uvs = shape.uvs;
        mesh.colors = shape.colours;
        mesh.SetTriangles(shape.triangles, 0);
        mesh.RecalculateNormals();
        mesh.RecalculateTangents();
        if (data.roadMat is { } material)
            data.meshRenderer!.sharedMaterial = cut ? material : Plain(material);
    }

    /// <summary>The strip along a line in the space of the road's object.</summary>
    public static (Vector3[] vertices, Vector2[] uvs, int[] triangles, Color[] colours) generateOneShape(
        IReadOnlyList<Vector3> roadPoints,
        MeshRoadData data,
        bool isCircle,
        bool isStart,
        bool isEnd,
        Vector2 startUV,
        Vector2 endUV
    )
    {
        int first = isStart ? 0 : 1;
        int sections = Math.Max((isEnd ? roadPoints.Count : roadPoints.Count - 1) - first, 0);
        var vertices = new Vector3[2 * sections];
        for (int i = 0; i < sections; i++)
        {
            var section = new MeshRoadCrossSection(roadPoints[first + i], Direction(roadPoints, first + i), data);
            (vertices[2 * i], vertices[2 * i + 1]) = (section.topLeft, section.topRight);
        }

        var uvs = new Vector2[vertices.Length];
        float[] left = ShareOfWay(vertices, 0);
        float[] right = ShareOfWay(vertices, 1);
        for (int i = 0; i < sections; i++)
        {
            uvs[2 * i] = new(1f, (startUV.x + (endUV.x - startUV.x) * left[i]) * data.tiling);
            uvs[2 * i + 1] = new(0f, (startUV.y + (endUV.y - startUV.y) * right[i]) * data.tiling);
        }
        float[] alphas = Fade(roadPoints, data, isStart && !isCircle, isEnd && !isCircle);
        var colours = new Color[vertices.Length];
        for (int i = 0; i < colours.Length; i++)
            colours[i] = Color.white with { a = alphas[first + i / 2] };
        return (vertices, uvs, MeshRoadUtil.getStandardMeshTriangles(sections, isCircle), colours);
    }

    /// <summary>Leaves out points between which the line, as seen from above, bends by less than a slope.</summary>
    public static List<Vector3> reducedSurface(IReadOnlyList<Vector3> points, float deviation)
    {
        List<Vector3> kept = [.. points.Take(2)];
        for (int i = 2; i < points.Count; i++)
        {
            if (MathF.Abs(Slope(kept[^1], points[i]) - Slope(kept[^2], kept[^1])) < deviation)
                kept[^1] = points[i];
            else
                kept.Add(points[i]);
        }
        return kept;
    }

    public static float getRoadLength(IReadOnlyList<Vector3> points)
    {
        float length = 0f;
        for (int i = 1; i < points.Count; i++)
            length += Vector3.Distance(points[i - 1], points[i]);
        return length;
    }

    /// <summary>Adds the points where the road has appeared, and where it begins to disappear.</summary>
    /// <param name="needremove">The line has those of an earlier call.</param>
    public static void processFade(List<Vector3> points, MeshRoadData data, bool needremove)
    {
        if (needremove)
        {
            points.RemoveAt(data.fadeInEndIndex);
            points.RemoveAt(data.fadeOutEndIndex - 1);
        }
        if ((data.isStart || data.isEnd) && data.roadLength < data.fadeIn + data.fadeOut)
            Debug.LogWarning(TooShort);
        if (data.isStart)
            data.fadeInEndIndex = InsertAt(points, data.fadeIn) ?? points.Count - 1;
        if (!data.isEnd)
            return;
        points.Reverse();
        int? fromEnd = InsertAt(points, data.fadeOut);
        points.Reverse();
        data.fadeOutEndIndex = points.Count - 1 - fromEnd ?? 0;
    }

    /// <summary>The points in the space of an object.</summary>
    public static List<Vector3> SetOneLineRoad(IReadOnlyList<Vector3> worldPoints, Transform transform) =>
        [.. worldPoints.Select(transform.InverseTransformPoint)];

    /// <summary>Gives the road a mesh, if it has none.</summary>
    public static void initializationMesh(MeshRoadData data)
    {
        data.meshRenderer = Has<MeshRenderer>(data);
        if (!data.mesh.Exists())
            data.mesh = new() { name = " Custom Mesh" };
        Has<MeshFilter>(data).sharedMesh = data.mesh;
    }

    static T Has<T>(MeshRoadData road)
        where T : Component, new() => road.GetComponent<T>() ?? road.sceneObject.AddComponent<T>();

    static Material Plain(Material material)
    {
        var plain = new Material(material.shader);
        plain.SetTexture(albedoMap, material.GetTexture(albedoMap));
        return plain;
    }

    /// <summary>Adds the point that lies that far along the line; null when the line ends before.</summary>
    static int? InsertAt(List<Vector3> points, float length)
    {
        for (int i = 1; i < points.Count; i++)
        {
            Vector3 segment = points[i] - points[i - 1];
            if (segment.magnitude > length)
            {
                points.Insert(i, points[i - 1] + segment.normalized * length);
                return i;
            }
            length -= segment.magnitude;
        }
        return null;
    }

    /// <summary>The mean of the ways to a point and from it.</summary>
    static Vector3 Direction(IReadOnlyList<Vector3> points, int i)
    {
        Vector3 before = i > 0 ? (points[i] - points[i - 1]).normalized : default;
        Vector3 after = i < points.Count - 1 ? (points[i + 1] - points[i]).normalized : default;
        return ((before + after) * 0.5f).normalized;
    }

    /// <summary>Which part of an edge lies before each cross section.</summary>
    static float[] ShareOfWay(Vector3[] vertices, int edge)
    {
        var way = new float[vertices.Length / 2];
        for (int i = 1; i < way.Length; i++)
            way[i] = way[i - 1] + Vector3.Distance(vertices[2 * i - 2 + edge], vertices[2 * i + edge]);
        return way is [.., > 0f and var whole] ? Array.ConvertAll(way, length => length / whole) : way;
    }

    /// <summary>How much of the road is seen at each point.</summary>
    static float[] Fade(IReadOnlyList<Vector3> points, MeshRoadData data, bool isStart, bool isEnd)
    {
        var alphas = new float[points.Count];
        alphas.AsSpan().Fill(1f);
        Vector3 World(int i) => data.transform.TransformPoint(points[i]);
        float way = 0f;
        for (int i = 0; isStart && i < points.Count && (i == 0 || i < data.fadeInEndIndex); i++)
        {
            way += i == 0 ? 0f : Vector3.Distance(World(i - 1), World(i));
            alphas[i] = i == 0 ? 0f : way / data.fadeIn;
        }
        way = 0f;
        int last = points.Count - 1;
        for (int i = last; isEnd && i >= 0 && (i == last || i > data.fadeOutEndIndex); i--)
        {
            way += i == last ? 0f : Vector3.Distance(World(i + 1), World(i));
            alphas[i] = i == last ? 0f : MathF.Min(alphas[i], way / data.fadeOut);
        }
        return alphas;
    }

    /// <summary>Of a line as seen from above: infinite along z.</summary>
    static float Slope(Vector3 from, Vector3 to) => (to.z - from.z) / (to.x - from.x);
}
