using System.Collections.Concurrent;
using Engine;
using SampleScene.Shapes;

namespace SampleScene.Characters;

/// <summary>A part of a character, such as a body part or a garment, which has a separate mesh.</summary>
sealed class CharacterPart
{
    static readonly ConcurrentDictionary<string, Lazy<SurfaceData>> sharedSurfaces = new();

    SurfaceData? surface;

    public required string Name { get; init; }
    public required SignedDistance Shape { get; init; }
    public required Bounds Bounds { get; init; }

    /// <summary>Gets the size of the cells in which the surface is sampled.</summary>
    public required float CellSize { get; init; }

    /// <summary>Gets the number of triangles after simplification.</summary>
    public required int TriangleCount { get; init; }

    /// <summary>Gets whether a bone can move the part.</summary>
    public required Func<Bone, bool> IsMovedBy { get; init; }

    /// <summary>Gets the distance along the surface over which bone weights are blended.</summary>
    public float BlendDistance { get; init; } = 0.04f;

    /// <summary>Gets the sRGB color of a position. Different colors have a sharp border between them.</summary>
    public required Func<Vector3, Color> GetColor { get; init; }

    /// <summary>Gets a factor for the color of a position, which is interpolated between vertices.</summary>
    public Func<Vector3, Color> GetTint { get; init; } = _ => Engine.Color.white;

    /// <summary>Gets the size of the texture in meters.</summary>
    public float TextureSize { get; init; } = 0.3f;

    /// <summary>
    /// Gets whether the part lies closely on the head. The coarser meshes of such parts are made thicker, so that the head is not
    /// visible through them.
    /// </summary>
    public bool IsHair { get; init; }

    /// <summary>
    /// Gets a key that is shared by parts that differ only in their single color, or null. The surface of these parts is
    /// created only once.
    /// </summary>
    public string? SharingKey { get; init; }

    /// <param name="characterShape">The shape of the entire character, which is used for ambient occlusion.</param>
    /// <param name="detail">The fraction of the triangles to keep. Distant characters need fewer triangles.</param>
    /// <param name="isFar">Whether the texture is projected along one axis only, which halves the number of vertices.</param>
    public Mesh Build(SignedDistance characterShape, float detail = 1f, bool isFar = false)
    {
        SurfaceData surfaceData = surface ??= SharingKey is null
            ? CreateSurface()
            : sharedSurfaces.GetOrAdd(SharingKey, _ => new(CreateSurface)).Value;
        if (detail < 1f)
        {
            var (triangles, colors) = Simplifier.Simplify(
                surfaceData.Positions,
                surfaceData.Triangles,
                surfaceData.Colors,
                (int)(TriangleCount * detail)
            );
            surfaceData = surfaceData with { Triangles = triangles, Colors = colors };
        }
        var vertices = new VertexSet();
        for (int i = 0; i < surfaceData.Triangles.Length; i++)
            vertices.Add(
                surfaceData.Triangles[i],
                isFar ? 2 : GetProjectionAxis(surfaceData.Triangles.AsSpan(i / 3 * 3, 3), surfaceData.Positions),
                SharingKey is null ? surfaceData.Colors[i / 3] : GetColor(default)
            );
        return vertices.Build(this, surfaceData.Positions, surfaceData.Weights, characterShape);
    }

    SurfaceData CreateSurface()
    {
        var surface = new SurfaceNets(Shape, Bounds, CellSize);
        Vector3[] positions = surface.Positions;
        float[][] weights = new SkinWeights(this, positions, surface.Triangles).Weights;
        int[] fullTriangles = surface.Triangles;
        var fullColors = new Color[fullTriangles.Length / 3];
        Parallel.For(
            0,
            fullColors.Length,
            i =>
                fullColors[i] = GetColor(
                    (positions[fullTriangles[i * 3]] + positions[fullTriangles[i * 3 + 1]] + positions[fullTriangles[i * 3 + 2]])
                        / 3f
                )
        );
        var (triangles, colors) = Simplifier.Simplify(positions, fullTriangles, fullColors, TriangleCount);

        return new(positions, weights, triangles, colors);
    }

    /// <summary>Returns the axis along which the texture is projected.</summary>
    static int GetProjectionAxis(ReadOnlySpan<int> triangle, Vector3[] positions)
    {
        var normal = Vector3.Cross(
            positions[triangle[1]] - positions[triangle[0]],
            positions[triangle[2]] - positions[triangle[0]]
        );
        float x = MathF.Abs(normal.x),
            z = MathF.Abs(normal.z);
        return MathF.Abs(normal.y) > MathF.Max(x, z) * 1.5f ? 1
            : x > z * 1.2f ? 0
            : 2;
    }

    sealed record SurfaceData(Vector3[] Positions, float[][] Weights, int[] Triangles, Color[] Colors);

    /// <summary>
    /// The vertices of a mesh. Vertices are duplicated at color borders and where the projection axis changes.
    /// </summary>
    sealed class VertexSet
    {
        readonly Dictionary<(int vertex, int axis, Color color), int> indices = [];
        readonly List<(int vertex, int axis, Color color)> entries = [];
        readonly List<int> triangles = [];

        public void Add(int vertex, int axis, Color color)
        {
            if (!indices.TryGetValue((vertex, axis, color), out int index))
            {
                indices[(vertex, axis, color)] = index = entries.Count;
                entries.Add((vertex, axis, color));
            }
            triangles.Add(index);
        }

        public Mesh Build(CharacterPart part, Vector3[] positions, float[][] weights, SignedDistance characterShape)
        {
            Vector3[] faceNormals = GetFaceNormals(positions);
            Vector3[] normals =
            [
                .. entries
                    .AsParallel()
                    .AsOrdered()
                    .Select(v => CorrectNormal(part.Shape.GetNormal(positions[v.vertex]), faceNormals[v.vertex])),
            ];
            var mesh = new Mesh
            {
                name = part.Name,
                vertices = [.. entries.Select(v => positions[v.vertex])],
                normals = normals,
                uv = [.. entries.Select(v => Project(positions[v.vertex], v.axis) / part.TextureSize)],
                colors =
                [
                    .. entries.Select(
                        (v, i) =>
                            v.color.linear
                            * part.GetTint(positions[v.vertex]).linear
                            * GetOcclusion(characterShape, positions[v.vertex], normals[i])
                    ),
                ],
                boneWeights = [.. entries.Select(v => SkinWeights.GetStrongest(weights[v.vertex]))],
                bindposes = Skeleton.BindPoses,
                triangles = [.. triangles],
            };
            mesh.RecalculateBounds();
            mesh.RecalculateTangents();
            return mesh;
        }

        /// <summary>Returns the sum of the normals of the triangles around each position, weighted by area.</summary>
        Vector3[] GetFaceNormals(Vector3[] positions)
        {
            var faceNormals = new Vector3[positions.Length];
            for (int i = 0; i < triangles.Count; i += 3)
            {
                var (a, b, c) = (
                    entries[triangles[i]].vertex,
                    entries[triangles[i + 1]].vertex,
                    entries[triangles[i + 2]].vertex
                );
                var faceNormal = Vector3.Cross(positions[b] - positions[a], positions[c] - positions[a]);
                faceNormals[a] += faceNormal;
                faceNormals[b] += faceNormal;
                faceNormals[c] += faceNormal;
            }
            return faceNormals;
        }

        /// <summary>
        /// Replaces normals that differ too much from the triangles. The normals at the edge of a hem point down, which would
        /// darken half of a skirt with large triangles.
        /// </summary>
        static Vector3 CorrectNormal(Vector3 normal, Vector3 faceNormal) =>
            Vector3.Dot(normal, faceNormal) < 0.6f * faceNormal.magnitude ? faceNormal.normalized : normal;

        static Vector2 Project(Vector3 p, int axis) =>
            axis switch
            {
                0 => new(p.z, p.y),
                1 => new(p.x, p.z),
                _ => new(p.x, p.y),
            };

        /// <summary>Returns the fraction of the ambient light that the rest of the character does not block.</summary>
        static float GetOcclusion(SignedDistance characterShape, Vector3 p, Vector3 normal)
        {
            float light = 1f;
            foreach (float distance in (float[])[0.012f, 0.035f, 0.09f])
                light -= 0.3f * (1f - Math.Clamp(characterShape(p + normal * distance) / distance, 0f, 1f));
            return Math.Clamp(light * 1.08f, 0.25f, 1f);
        }
    }
}
