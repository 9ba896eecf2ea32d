using Engine;

namespace NimbraRenderer;

// Light volumes: the meshes with which the deferred path marks the pixels in range of a light.
public static partial class NBRPDrawUtils
{
    /// <summary>
    /// The radius of the vertices of <see cref="SphereMesh"/>. It is greater than 1, so that the flat faces do not cut into the
    /// unit sphere.
    /// </summary>
    const float SphereRadius = 1.07f;
    const int RingVertices = 16;

    /// <summary>Gets a mesh that encloses the unit sphere.</summary>
    public static Mesh SphereMesh => field.Exists() ? field : field = CreateSphereMesh();

    /// <summary>
    /// Gets the volume mesh for spot lights: a unit half ball above the xy plane. The vertex shader bends it into the cone of
    /// the light.
    /// </summary>
    public static Mesh HemisphereMesh => field.Exists() ? field : field = CreateHemisphereMesh();

    /// <summary>Creates an icosahedron whose faces are subdivided once.</summary>
    public static Mesh CreateSphereMesh()
    {
        // The vertices are the two poles and two rings of five vertices between them.
        List<Vector3> vertices = [Vector3.back];
        AddRing(vertices, 5, MathF.Atan(-0.5f), 0f);
        AddRing(vertices, 5, MathF.Atan(0.5f), 0.5f);
        vertices.Add(Vector3.forward);
        List<int> triangles = [];
        for (int i = 0; i < 5; i++)
        {
            int next = (i + 1) % 5;
            AddSubdividedTriangle(vertices, triangles, 0, 1 + next, 1 + i);
            AddSubdividedTriangle(vertices, triangles, 1 + i, 1 + next, 6 + i);
            AddSubdividedTriangle(vertices, triangles, 1 + next, 6 + next, 6 + i);
            AddSubdividedTriangle(vertices, triangles, 11, 6 + i, 6 + next);
        }
        return new() { vertices = [.. vertices.Select(static v => v * SphereRadius)], triangles = [.. triangles] };
    }

    public static Mesh CreateHemisphereMesh()
    {
        const int Pole = RingVertices + 1;
        List<Vector3> vertices = [default];
        AddRing(vertices, RingVertices, 0f, 0f);
        vertices.Add(Vector3.forward);
        AddRing(vertices, RingVertices, 30f * Mathf.Deg2Rad, 0f);
        AddRing(vertices, RingVertices / 2, 60f * Mathf.Deg2Rad, 0f);
        List<int> triangles = [];
        for (int i = 0; i < RingVertices; i++)
        {
            int next = (i + 1) % RingVertices;
            triangles.AddRange([0, 1 + next, 1 + i]);
            AddQuad(triangles, 1 + i, 1 + next, Pole + 1 + i, Pole + 1 + next);
        }
        const int UpperRing = Pole + 1 + RingVertices;
        for (int i = 0; i < RingVertices / 2; i++)
        {
            int next = (i + 1) % (RingVertices / 2);
            int below = Pole + 1 + 2 * i;
            triangles.AddRange([below, below + 1, UpperRing + i]);
            AddQuad(triangles, below + 1, Pole + 1 + 2 * next, UpperRing + i, UpperRing + next);
            triangles.AddRange([UpperRing + i, UpperRing + next, Pole]);
        }
        return new() { vertices = [.. vertices], triangles = [.. triangles] };
    }

    /// <summary>Adds a ring of vertices around the z axis on the unit sphere.</summary>
    /// <param name="elevation">The elevation in radians.</param>
    /// <param name="rotation">The rotation as a fraction of the angle between two vertices.</param>
    static void AddRing(List<Vector3> vertices, int count, float elevation, float rotation)
    {
        for (int i = 0; i < count; i++)
        {
            float angle = (i + rotation) * 2f * MathF.PI / count;
            vertices.Add(
                new(MathF.Cos(angle) * MathF.Cos(elevation), MathF.Sin(angle) * MathF.Cos(elevation), MathF.Sin(elevation))
            );
        }
    }

    static void AddQuad(List<int> triangles, int low, int nextLow, int high, int nextHigh) =>
        triangles.AddRange([low, nextLow, high, nextLow, nextHigh, high]);

    static void AddSubdividedTriangle(List<Vector3> vertices, List<int> triangles, int a, int b, int c)
    {
        int ab = GetMidpoint(vertices, a, b);
        int bc = GetMidpoint(vertices, b, c);
        int ca = GetMidpoint(vertices, c, a);
        triangles.AddRange([a, ab, ca, ab, b, bc, ca, bc, c, ab, bc, ca]);
    }

    /// <summary>
    /// Returns the index of the vertex halfway between two vertices on the sphere. Adjacent triangles share this vertex.
    /// </summary>
    static int GetMidpoint(List<Vector3> vertices, int a, int b)
    {
        Vector3 midpoint = (vertices[a] + vertices[b]).normalized;
        int existingIndex = vertices.FindIndex(v => Vector3.Distance(v, midpoint) < 1e-3f);
        if (existingIndex >= 0)
            return existingIndex;
        vertices.Add(midpoint);
        return vertices.Count - 1;
    }
}
