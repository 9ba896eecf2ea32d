using Engine;

namespace SampleScene.Shapes;

/// <summary>
/// Removes vertices from a mesh where this changes the shape least, until the number of triangles is low enough. The remaining
/// vertices do not move, so their attributes remain valid. The borders between triangles of different colors are preserved.
/// </summary>
sealed class Simplifier
{
    readonly Vector3[] places;
    readonly int[] triangles;
    readonly List<int>[] around;
    readonly double[][] errors;
    readonly int[] changes;
    readonly bool[] isGone;
    readonly Predicate<int> stays;
    readonly PriorityQueue<(int from, int to, int changes), double> queue = new();
    int left;

    /// <summary>Whether thin parts such as fingers can disappear, and the normals of triangles can change more.</summary>
    bool mayClose;

    Simplifier(Vector3[] places, int[] triangles, Color[] colors, Predicate<int> stays)
    {
        (this.places, this.triangles, this.stays) = (places, [.. triangles], stays);
        around = Array.ConvertAll(places, _ => new List<int>());
        errors = Array.ConvertAll(places, _ => new double[10]);
        changes = new int[places.Length];
        isGone = new bool[triangles.Length / 3];
        left = isGone.Length;
        for (int i = 0; i < isGone.Length; i++)
        {
            AddPlane(i);
            for (int c = 0; c < 3; c++)
                around[triangles[i * 3 + c]].Add(i);
        }
        KeepLines(colors);
    }

    /// <summary>Returns the remaining triangles with their colors.</summary>
    /// <param name="wanted">
    /// The maximum number of triangles, or 0 to remove vertices until the error would exceed <paramref name="most"/>.
    /// </param>
    /// <param name="stays">Returns whether a vertex must not be removed.</param>
    /// <param name="most">The maximum error of a vertex.</param>
    public static (int[] triangles, Color[] colors) Simplify(
        Vector3[] places,
        int[] triangles,
        Color[] colors,
        int wanted,
        Predicate<int>? stays = null,
        double most = double.MaxValue
    )
    {
        var work = new Simplifier(places, triangles, colors, stays ?? (_ => false));
        if (wanted == 0)
            work.TakeOut(wanted, most);
        else
            work.TakeOut(wanted);
        var result = new List<int>();
        for (int i = 0; i < work.isGone.Length; i++)
            if (!work.isGone[i])
                result.AddRange(work.triangles.AsSpan(i * 3, 3));
        return ([.. result], [.. colors.Where((_, i) => !work.isGone[i])]);
    }

    /// <summary>
    /// Increases the error limit in steps. Thin parts are removed before large errors are accepted; otherwise, the last steps
    /// would remove entire limbs.
    /// </summary>
    void TakeOut(int wanted)
    {
        for (double most = 1e-6; left > wanted && most < 10; most *= 4)
            foreach (bool may in (ReadOnlySpan<bool>)[false, true])
            {
                mayClose = may;
                TakeOut(wanted, most);
            }
    }

    void TakeOut(int wanted, double most)
    {
        queue.Clear();
        for (int i = 0; i < places.Length; i++)
            Consider(i);
        while (left > wanted && queue.TryDequeue(out var step, out double missed) && missed <= most)
            if (changes[step.from] + changes[step.to] == step.changes)
                Merge(step.from, step.to);
    }

    /// <summary>Adds planes along the borders between colors, so that the vertices on a border only move along it.</summary>
    void KeepLines(Color[] colors)
    {
        for (int i = 0; i < isGone.Length; i++)
        for (int c = 0; c < 3; c++)
        {
            int from = triangles[i * 3 + c];
            int to = triangles[i * 3 + (c + 1) % 3];
            foreach (int other in around[from])
                if (other < i && !colors[other].Equals(colors[i]) && triangles.AsSpan(other * 3, 3).Contains(to))
                {
                    Vector3 along = (places[to] - places[from]) * 1000f;
                    var aside = Vector3.Cross(along, Vector3.Cross(along, places[triangles[i * 3 + (c + 2) % 3]] - places[from]));
                    AddPlane(aside.normalized, places[from], 0.00006, from, to);
                }
        }
    }

    /// <summary>
    /// Adds the plane of a triangle to its vertices. The distance to the planes is the error of a removed vertex.
    /// </summary>
    void AddPlane(int triangle)
    {
        Vector3 a = places[triangles[triangle * 3]],
            b = places[triangles[triangle * 3 + 1]],
            c = places[triangles[triangle * 3 + 2]];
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

    void Consider(int vertex)
    {
        if (stays(vertex))
            return;
        foreach (int triangle in around[vertex])
            for (int c = 0; c < 3; c++)
            {
                int other = triangles[triangle * 3 + c];
                if (other != vertex)
                    queue.Enqueue((vertex, other, changes[vertex] + changes[other]), Cost(vertex, other));
            }
    }

    double Cost(int from, int to)
    {
        Vector3 p = places[to];
        double[] point = [p.x, p.y, p.z, 1];
        double cost = 0;
        for (int i = 0, k = 0; i < 4; i++)
        for (int j = i; j < 4; j++, k++)
            cost += (errors[from][k] + errors[to][k]) * point[i] * point[j] * (i == j ? 1 : 2);
        // For equal errors, remove short edges first. This keeps the mesh regular.
        return Math.Max(cost, 0) + (places[from] - p).sqrMagnitude * 1e-9;
    }

    void Merge(int from, int to)
    {
        if (!Fits(from, to))
            return;
        foreach (int triangle in around[from])
        {
            var corners = triangles.AsSpan(triangle * 3, 3);
            if (corners.Contains(to))
            {
                isGone[triangle] = true;
                left--;
                foreach (int corner in corners)
                    if (corner != from)
                        around[corner].Remove(triangle);
                continue;
            }
            corners[corners.IndexOf(from)] = to;
            around[to].Add(triangle);
        }
        around[from].Clear();
        changes[from]++;
        changes[to]++;
        for (int i = 0; i < 10; i++)
            errors[to][i] += errors[from][i];
        Consider(to);
        foreach (int triangle in around[to])
            for (int c = 0; c < 3; c++)
                if (triangles[triangle * 3 + c] is var near && near != to && !stays(near))
                    queue.Enqueue((near, to, changes[near] + changes[to]), Cost(near, to));
    }

    /// <summary>
    /// Determines whether a vertex can be merged with another one. No triangle may flip. The surface may only close up if
    /// <see cref="mayClose"/> is true.
    /// </summary>
    bool Fits(int from, int to)
    {
        int shared = 0;
        var near = Neighbours(from);
        foreach (int vertex in Neighbours(to))
            shared += near.Contains(vertex) ? 1 : 0;
        if (shared > 2 && !mayClose)
            return false;
        foreach (int triangle in around[from])
        {
            var corners = triangles.AsSpan(triangle * 3, 3);
            if (corners.Contains(to))
                continue;
            int place = corners.IndexOf(from);
            Vector3 a = places[corners[(place + 1) % 3]],
                b = places[corners[(place + 2) % 3]];
            var before = Vector3.Cross(a - places[from], b - places[from]);
            var after = Vector3.Cross(a - places[to], b - places[to]);
            if (Vector3.Dot(before, after) < (mayClose ? 0f : 0.3f) * before.magnitude * after.magnitude)
                return false;
        }
        return true;
    }

    /// <summary>
    /// Returns each neighbor once: on a closed surface, each edge leads away from the vertex in exactly one triangle.
    /// </summary>
    List<int> Neighbours(int vertex)
    {
        var found = new List<int>(around[vertex].Count);
        foreach (int triangle in around[vertex])
        {
            int place = triangles.AsSpan(triangle * 3, 3).IndexOf(vertex);
            found.Add(triangles[triangle * 3 + (place + 1) % 3]);
        }
        return found;
    }
}
