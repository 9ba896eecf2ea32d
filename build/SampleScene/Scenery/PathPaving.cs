using Engine;
using NimbraRenderer;
using NimbraRenderer.RVT;
using SampleScene.Shapes;
using SampleScene.Textures;

namespace SampleScene.Scenery;

/// <summary>
/// Adds the paving stones of the path through the village and around its well. They are painted into the tiles of the terrain,
/// with separate meshes for each chunk.
/// </summary>
sealed class PathPaving(SceneBuilder builder, Materials materials)
{
    const float HalfWidth = 1.5f;

    /// <summary>
    /// The index of the last path point with paving. The paving starts at the pier and ends behind the last house.
    /// </summary>
    const int LastPaved = 6;
    const float RowDistance = 1f;

    /// <summary>The length of the path that the texture covers.</summary>
    const float TextureSize = 3f;

    /// <summary>
    /// The distance by which a mesh extends beyond its chunk, because the tiles of a chunk also show the edge of the next
    /// chunk.
    /// </summary>
    const float Overlap = 2f;
    const float WellRadius = 3.4f;

    /// <summary>Adds the paving stones of a chunk.</summary>
    public void AddTo(SceneObject ground)
    {
        Vector3 center = ground.transform.position;
        bool IsNear(Vector2 position, float radius) =>
            MathF.Max(MathF.Abs(position.x - center.x), MathF.Abs(position.y - center.z))
            < Terrain.ChunkSize / 2f + Overlap + radius;
        var pathMesh = new MeshBuilder { Transform = Matrix4x4.Translate(center * -1f) };
        AddPath(pathMesh, IsNear);
        if (!pathMesh.IsEmpty)
            AddItem(ground, pathMesh.Build("Way" + ground.name), RVTItemType.Road);
        var squareMesh = new MeshBuilder { Transform = Matrix4x4.Translate(center * -1f) };
        if (IsNear(Village.Well, WellRadius))
        {
            AddWellSquare(squareMesh);
            AddItem(ground, squareMesh.Build("Round" + ground.name), RVTItemType.Decal);
        }
    }

    /// <summary>
    /// Returns the fraction of the ground that is covered by stones. It is used for images in which single stones are too small
    /// to be visible.
    /// </summary>
    public static float GetStoneCoverage(float x, float z)
    {
        float squareCoverage = SurfaceTextures.SmoothStep(
            WellRadius,
            WellRadius * 0.75f,
            (new Vector2(x, z) - Village.Well).magnitude
        );
        if (squareCoverage == 1f || Terrain.GetDistanceToPath(x, z) > HalfWidth)
            return squareCoverage;
        Vector2 fromEnd = new Vector2(x, z) - Terrain.PathPoints[LastPaved];
        Vector2 fromStart = new Vector2(x, z) - Terrain.PathPoints[0];
        float distanceToEnd = MathF.Min(-Vector2.Dot(fromEnd, new(0.7f, 0.7f)), Vector2.Dot(fromStart, new(0.8f, 0.6f)));
        float pathCoverage = SurfaceTextures.SmoothStep(HalfWidth, HalfWidth * 0.6f, Terrain.GetDistanceToPath(x, z));
        return MathF.Max(squareCoverage, pathCoverage * Mathf.Clamp01(distanceToEnd / 8f));
    }

    void AddItem(SceneObject ground, Mesh mesh, RVTItemType type)
    {
        MeshRenderer item = builder.AddVisiblePart(ground, mesh.name, mesh, materials.Paving);
        item.sceneObject.layer = LayerMask.NameToLayer("Decal");
        item.sceneObject.AddComponent<BakeToRVTComponent>().m_ItemType = type;
    }

    /// <summary>Adds rows of vertices along the path. Only the rows near the chunk are added.</summary>
    static void AddPath(MeshBuilder builder, Func<Vector2, float, bool> isNear)
    {
        float length = 0f;
        for (int i = 1; i <= LastPaved; i++)
            length += (Terrain.PathPoints[i] - Terrain.PathPoints[i - 1]).magnitude;
        int previousRow = -1;
        for (float distance = 0f; distance <= length; distance += RowDistance)
        {
            Vector2 point = GetPoint(distance);
            if (!isNear(point, HalfWidth))
            {
                previousRow = -1;
                continue;
            }
            Vector2 forward = (GetPoint(distance + 1f) - GetPoint(distance - 1f)).normalized;
            // The stones become sparser toward both ends.
            float opacity = MathF.Min(MathF.Min(distance, length - distance) / 8f, 1f);
            int row = AddRow(builder, point, new(forward.y, -forward.x), distance, opacity);
            for (int i = 0; i < 3 && previousRow >= 0; i++)
                builder.AddQuad(previousRow + i, row + i, row + i + 1, previousRow + i + 1);
            previousRow = row;
        }
    }

    /// <summary>
    /// Adds four vertices from the left to the right edge of the path. The paving is transparent at the edges.
    /// </summary>
    static int AddRow(MeshBuilder builder, Vector2 center, Vector2 right, float distance, float opacity)
    {
        int first = -1;
        foreach (float lateral in (float[])[-1f, -0.6f, 0.6f, 1f])
        {
            Vector2 position = center + right * (lateral * HalfWidth);
            builder.Color = new(1f, 1f, 1f, MathF.Abs(lateral) < 1f ? opacity : 0f);
            int vertex = builder.Add(
                SceneBuilder.GetTerrainPosition(position.x, position.y),
                Vector3.up,
                new(lateral * HalfWidth / TextureSize, distance / TextureSize)
            );
            first = first < 0 ? vertex : first;
        }
        return first;
    }

    static void AddWellSquare(MeshBuilder builder)
    {
        const int Corners = 24;
        int Add(Vector2 offset, float opacity)
        {
            builder.Color = new(1f, 1f, 1f, opacity);
            return builder.Add(
                SceneBuilder.GetTerrainPosition(Village.Well.x + offset.x, Village.Well.y + offset.y),
                Vector3.up,
                offset / TextureSize
            );
        }
        int center = Add(default, 1f);
        for (int i = 0; i <= Corners; i++)
        {
            var (sin, cos) = MathF.SinCos(i * MathF.Tau / Corners);
            int inner = Add(new Vector2(sin, cos) * (WellRadius * 0.75f), 1f);
            int outer = Add(new Vector2(sin, cos) * WellRadius, 0f);
            if (i == 0)
                continue;
            builder.AddTriangle(center, inner - 2, inner);
            builder.AddQuad(inner - 2, outer - 2, outer, inner);
        }
    }

    /// <summary>Returns a point on the path, whose corners are rounded.</summary>
    static Vector2 GetPoint(float distance)
    {
        const float Rounding = 3f;
        return (GetLinePoint(distance - Rounding) + GetLinePoint(distance) + GetLinePoint(distance + Rounding)) / 3f;
    }

    static Vector2 GetLinePoint(float distance)
    {
        distance = MathF.Max(distance, 0f);
        for (int i = 1; ; i++)
        {
            Vector2 segment = Terrain.PathPoints[i] - Terrain.PathPoints[i - 1];
            if (distance <= segment.magnitude || i == Terrain.PathPoints.Length - 1)
                return Terrain.PathPoints[i - 1] + segment.normalized * distance;
            distance -= segment.magnitude;
        }
    }
}
