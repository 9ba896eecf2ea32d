using Engine;

namespace NimbraRenderer;

/// <summary>
/// Creates the meshes of roads, which are painted into the terrain. For scene authors: <see cref="addOneSubMesh"/> creates the
/// complete road, and <see cref="cutRoad"/> divides it into segments, so that each part of the terrain only needs the segments
/// that cross it.
/// </summary>
public static partial class MeshRoad
{
    const string TooShortMessage = "The total length of the road is less than the vertex alpha blending threshold";

    static readonly int albedoMapId = Shader.PropertyToID("_AlbedoMap");

    /// <summary>Creates the mesh of a road or of a segment.</summary>
    /// <param name="points">
    /// The center line in world space. A segment without the start or end of the road has an additional point there, which is not
    /// rendered.
    /// </param>
    /// <param name="needReducedSurface">
    /// Whether points are removed where the slope changes by less than <paramref name="maxDelta"/>.
    /// </param>
    /// <param name="startUV">The texture coordinates of the left and right edge at the start.</param>
    /// <param name="cut">Whether this is a segment, which shares the material of the road.</param>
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
        mesh.colors = shape.colors;
        mesh.SetTriangles(shape.triangles, 0);
        mesh.RecalculateNormals();
        mesh.RecalculateTangents();
        if (data.roadMat is { } material)
            data.meshRenderer!.sharedMaterial = cut ? material : CreatePlainMaterial(material);
    }

    /// <summary>Creates the vertices and triangles of a road in the local space of its object.</summary>
    public static (Vector3[] vertices, Vector2[] uvs, int[] triangles, Color[] colors) generateOneShape(
        IReadOnlyList<Vector3> roadPoints,
        MeshRoadData data,
        bool isCircle,
        bool isStart,
        bool isEnd,
        Vector2 startUV,
        Vector2 endUV
    )
    {
        int firstPoint = isStart ? 0 : 1;
        int sectionCount = Math.Max((isEnd ? roadPoints.Count : roadPoints.Count - 1) - firstPoint, 0);
        var vertices = new Vector3[2 * sectionCount];
        for (int i = 0; i < sectionCount; i++)
        {
            var section = new MeshRoadCrossSection(roadPoints[firstPoint + i], GetDirection(roadPoints, firstPoint + i), data);
            (vertices[2 * i], vertices[2 * i + 1]) = (section.topLeft, section.topRight);
        }

        var uvs = new Vector2[vertices.Length];
        float[] leftFractions = GetFractionsAlongEdge(vertices, 0);
        float[] rightFractions = GetFractionsAlongEdge(vertices, 1);
        for (int i = 0; i < sectionCount; i++)
        {
            uvs[2 * i] = new(1f, (startUV.x + (endUV.x - startUV.x) * leftFractions[i]) * data.tiling);
            uvs[2 * i + 1] = new(0f, (startUV.y + (endUV.y - startUV.y) * rightFractions[i]) * data.tiling);
        }
        float[] alphas = CalculateAlphas(roadPoints, data, isStart && !isCircle, isEnd && !isCircle);
        var colors = new Color[vertices.Length];
        for (int i = 0; i < colors.Length; i++)
            colors[i] = Color.white with { a = alphas[firstPoint + i / 2] };
        return (vertices, uvs, MeshRoadUtil.getStandardMeshTriangles(sectionCount, isCircle), colors);
    }

    /// <summary>Removes points where the slope in the x-z plane changes by less than a threshold.</summary>
    public static List<Vector3> reducedSurface(IReadOnlyList<Vector3> points, float deviation)
    {
        List<Vector3> reducedPoints = [.. points.Take(2)];
        for (int i = 2; i < points.Count; i++)
        {
            if (MathF.Abs(GetSlope(reducedPoints[^1], points[i]) - GetSlope(reducedPoints[^2], reducedPoints[^1])) < deviation)
                reducedPoints[^1] = points[i];
            else
                reducedPoints.Add(points[i]);
        }
        return reducedPoints;
    }

    public static float getRoadLength(IReadOnlyList<Vector3> points)
    {
        float length = 0f;
        for (int i = 1; i < points.Count; i++)
            length += Vector3.Distance(points[i - 1], points[i]);
        return length;
    }

    /// <summary>Inserts the points at which the road has completely faded in and at which it starts to fade out.</summary>
    /// <param name="needremove">Whether the points of a previous call are removed first.</param>
    public static void processFade(List<Vector3> points, MeshRoadData data, bool needremove)
    {
        if (needremove)
        {
            points.RemoveAt(data.fadeInEndIndex);
            points.RemoveAt(data.fadeOutEndIndex - 1);
        }
        if ((data.isStart || data.isEnd) && data.roadLength < data.fadeIn + data.fadeOut)
            Debug.LogWarning(TooShortMessage);
        if (data.isStart)
            data.fadeInEndIndex = InsertPoint(points, data.fadeIn) ?? points.Count - 1;
        if (!data.isEnd)
            return;
        points.Reverse();
        int? indexFromEnd = InsertPoint(points, data.fadeOut);
        points.Reverse();
        data.fadeOutEndIndex = points.Count - 1 - indexFromEnd ?? 0;
    }

    /// <summary>Converts the points to the local space of an object.</summary>
    public static List<Vector3> SetOneLineRoad(IReadOnlyList<Vector3> worldPoints, Transform transform) =>
        [.. worldPoints.Select(transform.InverseTransformPoint)];

    /// <summary>Adds the mesh and the components that the road needs, if they are missing.</summary>
    public static void initializationMesh(MeshRoadData data)
    {
        data.meshRenderer = GetOrAddComponent<MeshRenderer>(data);
        if (!data.mesh.Exists())
            data.mesh = new() { name = " Custom Mesh" };
        GetOrAddComponent<MeshFilter>(data).sharedMesh = data.mesh;
    }

    static T GetOrAddComponent<T>(MeshRoadData road)
        where T : Component, new() => road.GetComponent<T>() ?? road.sceneObject.AddComponent<T>();

    static Material CreatePlainMaterial(Material material)
    {
        var copy = new Material(material.shader);
        copy.SetTexture(albedoMapId, material.GetTexture(albedoMapId));
        return copy;
    }

    /// <summary>
    /// Inserts a point at a distance from the start of the line. Returns its index, or null if the line is too short.
    /// </summary>
    static int? InsertPoint(List<Vector3> points, float distance)
    {
        for (int i = 1; i < points.Count; i++)
        {
            Vector3 segment = points[i] - points[i - 1];
            if (segment.magnitude > distance)
            {
                points.Insert(i, points[i - 1] + segment.normalized * distance);
                return i;
            }
            distance -= segment.magnitude;
        }
        return null;
    }

    /// <summary>Returns the normalized average direction of the segments before and after a point.</summary>
    static Vector3 GetDirection(IReadOnlyList<Vector3> points, int i)
    {
        Vector3 before = i > 0 ? (points[i] - points[i - 1]).normalized : default;
        Vector3 after = i < points.Count - 1 ? (points[i + 1] - points[i]).normalized : default;
        return ((before + after) * 0.5f).normalized;
    }

    /// <summary>Returns the position of each cross section along an edge, as a fraction of the edge's length.</summary>
    static float[] GetFractionsAlongEdge(Vector3[] vertices, int edge)
    {
        var distances = new float[vertices.Length / 2];
        for (int i = 1; i < distances.Length; i++)
            distances[i] = distances[i - 1] + Vector3.Distance(vertices[2 * i - 2 + edge], vertices[2 * i + edge]);
        return distances is [.., > 0f and var totalLength]
            ? Array.ConvertAll(distances, distance => distance / totalLength)
            : distances;
    }

    /// <summary>Returns the opacity of the road at each point.</summary>
    static float[] CalculateAlphas(IReadOnlyList<Vector3> points, MeshRoadData data, bool isStart, bool isEnd)
    {
        var alphas = new float[points.Count];
        alphas.AsSpan().Fill(1f);
        Vector3 ToWorld(int i) => data.transform.TransformPoint(points[i]);
        float distance = 0f;
        for (int i = 0; isStart && i < points.Count && (i == 0 || i < data.fadeInEndIndex); i++)
        {
            distance += i == 0 ? 0f : Vector3.Distance(ToWorld(i - 1), ToWorld(i));
            alphas[i] = i == 0 ? 0f : distance / data.fadeIn;
        }
        distance = 0f;
        int last = points.Count - 1;
        for (int i = last; isEnd && i >= 0 && (i == last || i > data.fadeOutEndIndex); i--)
        {
            distance += i == last ? 0f : Vector3.Distance(ToWorld(i + 1), ToWorld(i));
            alphas[i] = i == last ? 0f : MathF.Min(alphas[i], distance / data.fadeOut);
        }
        return alphas;
    }

    /// <summary>Returns the slope of a segment in the x-z plane. Infinite along z.</summary>
    static float GetSlope(Vector3 from, Vector3 to) => (to.z - from.z) / (to.x - from.x);
}
