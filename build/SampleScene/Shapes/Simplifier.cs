using Engine;

namespace SampleScene.Shapes;

/// <summary>
/// Removes vertices from a mesh where this changes the shape least, until the number of triangles is low enough. The remaining
/// vertices do not move, so their attributes remain valid. The borders between triangles of different colors are preserved.
/// </summary>
sealed class Simplifier
{
    readonly Vector3[] positions;
    readonly int[] triangles;
    readonly List<int>[] vertexTriangles;
    readonly double[][] errors;
    readonly int[] changeCounts;
    readonly bool[] isRemoved;
    readonly Predicate<int> isFixed;
    readonly PriorityQueue<(int from, int to, int changes), double> queue = new();
    int remaining;

    /// <summary>
    /// Whether thin parts such as fingers may be removed, and triangles may turn by up to 90 instead of 72 degrees.
    /// </summary>
    bool canRemoveThinParts;

    Simplifier(Vector3[] positions, int[] triangles, Color[] colors, Predicate<int> isFixed)
    {
        (this.positions, this.triangles, this.isFixed) = (positions, [.. triangles], isFixed);
        vertexTriangles = Array.ConvertAll(positions, _ => new List<int>());
        errors = Array.ConvertAll(positions, _ => new double[10]);
        changeCounts = new int[positions.Length];
        isRemoved = new bool[triangles.Length / 3];
        remaining = isRemoved.Length;
        for (int i = 0; i < isRemoved.Length; i++)
        {
            AddPlane(i);
            for (int c = 0; c < 3; c++)
                vertexTriangles[triangles[i * 3 + c]].Add(i);
        }
        AddBorderPlanes(colors);
    }

    /// <summary>Returns the remaining triangles with their colors.</summary>
    /// <param name="targetCount">
    /// The maximum number of triangles, or 0 to remove vertices until the error would exceed <paramref name="maxError"/>.
    /// </param>
    /// <param name="isFixed">Returns whether a vertex must not be removed.</param>
    /// <param name="maxError">
    /// The maximum error of a removed vertex: the sum of its squared distances to the planes of its triangles, weighted by their
    /// area.
    /// </param>
    public static (int[] triangles, Color[] colors) Simplify(
        Vector3[] positions,
        int[] triangles,
        Color[] colors,
        int targetCount,
        Predicate<int>? isFixed = null,
        double maxError = double.MaxValue
    )
    {
        var simplifier = new Simplifier(positions, triangles, colors, isFixed ?? (_ => false));
        if (targetCount == 0)
            simplifier.RemoveVertices(targetCount, maxError);
        else
            simplifier.RemoveVertices(targetCount);
        var result = new List<int>();
        for (int i = 0; i < simplifier.isRemoved.Length; i++)
            if (!simplifier.isRemoved[i])
                result.AddRange(simplifier.triangles.AsSpan(i * 3, 3));
        return ([.. result], [.. colors.Where((_, i) => !simplifier.isRemoved[i])]);
    }

    /// <summary>
    /// Increases the error limit in steps. Thin parts are removed before large errors are accepted; otherwise, the last steps
    /// would remove entire limbs.
    /// </summary>
    void RemoveVertices(int targetCount)
    {
        for (double maxError = 1e-6; remaining > targetCount && maxError < 10; maxError *= 4)
            foreach (bool isAllowed in (ReadOnlySpan<bool>)[false, true])
            {
                canRemoveThinParts = isAllowed;
                RemoveVertices(targetCount, maxError);
            }
    }

    void RemoveVertices(int targetCount, double maxError)
    {
        queue.Clear();
        for (int i = 0; i < positions.Length; i++)
            EnqueueMerges(i);
        while (remaining > targetCount && queue.TryDequeue(out var step, out double error) && error <= maxError)
            if (changeCounts[step.from] + changeCounts[step.to] == step.changes)
                Merge(step.from, step.to);
    }

    /// <summary>Adds planes along the borders between colors, so that the vertices on a border only move along it.</summary>
    void AddBorderPlanes(Color[] colors)
    {
        for (int i = 0; i < isRemoved.Length; i++)
        for (int c = 0; c < 3; c++)
        {
            int start = triangles[i * 3 + c];
            int end = triangles[i * 3 + (c + 1) % 3];
            foreach (int other in vertexTriangles[start])
                if (other < i && !colors[other].Equals(colors[i]) && triangles.AsSpan(other * 3, 3).Contains(end))
                {
                    Vector3 edge = (positions[end] - positions[start]) * 1000f;
                    var borderNormal = Vector3.Cross(
                        edge,
                        Vector3.Cross(edge, positions[triangles[i * 3 + (c + 2) % 3]] - positions[start])
                    );
                    AddPlane(borderNormal.normalized, positions[start], 0.00006, start, end);
                }
        }
    }

    /// <summary>
    /// Adds the plane of a triangle to its vertices. The distance to the planes is the error of a removed vertex.
    /// </summary>
    void AddPlane(int triangle)
    {
        Vector3 a = positions[triangles[triangle * 3]],
            b = positions[triangles[triangle * 3 + 1]],
            c = positions[triangles[triangle * 3 + 2]];
        var normal = Vector3.Cross(b - a, c - a);
        double area = normal.magnitude;
        if (area < 1e-14)
            return;
        AddPlane(normal / (float)area, a, area, triangles.AsSpan(triangle * 3, 3));
    }

    void AddPlane(Vector3 normal, Vector3 point, double weight, params ReadOnlySpan<int> vertices)
    {
        double[] plane = [normal.x, normal.y, normal.z, -Vector3.Dot(normal, point)];
        foreach (int vertex in vertices)
            for (int i = 0, k = 0; i < 4; i++)
            for (int j = i; j < 4; j++, k++)
                errors[vertex][k] += plane[i] * plane[j] * weight;
    }

    void EnqueueMerges(int vertex)
    {
        if (isFixed(vertex))
            return;
        foreach (int triangle in vertexTriangles[vertex])
            for (int c = 0; c < 3; c++)
            {
                int other = triangles[triangle * 3 + c];
                if (other != vertex)
                    queue.Enqueue((vertex, other, changeCounts[vertex] + changeCounts[other]), GetCost(vertex, other));
            }
    }

    double GetCost(int from, int to)
    {
        Vector3 p = positions[to];
        double[] point = [p.x, p.y, p.z, 1];
        double cost = 0;
        for (int i = 0, k = 0; i < 4; i++)
        for (int j = i; j < 4; j++, k++)
            cost += (errors[from][k] + errors[to][k]) * point[i] * point[j] * (i == j ? 1 : 2);
        // For equal errors, remove short edges first. This keeps the mesh regular.
        return Math.Max(cost, 0) + (positions[from] - p).sqrMagnitude * 1e-9;
    }

    void Merge(int from, int to)
    {
        if (!CanMerge(from, to))
            return;
        foreach (int triangle in vertexTriangles[from])
        {
            var corners = triangles.AsSpan(triangle * 3, 3);
            if (corners.Contains(to))
            {
                isRemoved[triangle] = true;
                remaining--;
                foreach (int corner in corners)
                    if (corner != from)
                        vertexTriangles[corner].Remove(triangle);
                continue;
            }
            corners[corners.IndexOf(from)] = to;
            vertexTriangles[to].Add(triangle);
        }
        vertexTriangles[from].Clear();
        changeCounts[from]++;
        changeCounts[to]++;
        for (int i = 0; i < 10; i++)
            errors[to][i] += errors[from][i];
        EnqueueMerges(to);
        foreach (int triangle in vertexTriangles[to])
            for (int c = 0; c < 3; c++)
                if (triangles[triangle * 3 + c] is var neighbor && neighbor != to && !isFixed(neighbor))
                    queue.Enqueue((neighbor, to, changeCounts[neighbor] + changeCounts[to]), GetCost(neighbor, to));
    }

    /// <summary>
    /// Determines whether a vertex can be merged with another vertex. No triangle may flip, and thin parts may only be removed if
    /// <see cref="canRemoveThinParts"/> is true.
    /// </summary>
    bool CanMerge(int from, int to)
    {
        int sharedCount = 0;
        var neighbors = GetNeighbors(from);
        foreach (int vertex in GetNeighbors(to))
            sharedCount += neighbors.Contains(vertex) ? 1 : 0;
        if (sharedCount > 2 && !canRemoveThinParts)
            return false;
        foreach (int triangle in vertexTriangles[from])
        {
            var corners = triangles.AsSpan(triangle * 3, 3);
            if (corners.Contains(to))
                continue;
            int index = corners.IndexOf(from);
            Vector3 a = positions[corners[(index + 1) % 3]],
                b = positions[corners[(index + 2) % 3]];
            var oldNormal = Vector3.Cross(a - positions[from], b - positions[from]);
            var newNormal = Vector3.Cross(a - positions[to], b - positions[to]);
            if (Vector3.Dot(oldNormal, newNormal) < (canRemoveThinParts ? 0f : 0.3f) * oldNormal.magnitude * newNormal.magnitude)
                return false;
        }
        return true;
    }

    /// <summary>
    /// Returns each neighbor once: on a closed surface, each edge leads away from the vertex in exactly one triangle.
    /// </summary>
    List<int> GetNeighbors(int vertex)
    {
        var neighbors = new List<int>(vertexTriangles[vertex].Count);
        foreach (int triangle in vertexTriangles[vertex])
        {
            int index = triangles.AsSpan(triangle * 3, 3).IndexOf(vertex);
            neighbors.Add(triangles[triangle * 3 + (index + 1) % 3]);
        }
        return neighbors;
    }
}
