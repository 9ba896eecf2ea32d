using Engine;

namespace NimbraRenderer;

/// <summary>The settings of a road and the results of <see cref="MeshRoad"/>.</summary>
public sealed class MeshRoadData : Component
{
    public float width = 2f;

    /// <summary>Half of this value is the height of the road above its center line.</summary>
    public float thickness = 0.1f;
    public Material? roadMat;
    public int averageWindow = 20;

    /// <summary>Whether the end of the road is connected to its start.</summary>
    public bool isCircle;
    public MeshRoadData? parent;
    public MeshRoadData? child;

    /// <summary>The center line in world space.</summary>
    public List<Vector3> currentPoints = [];
    public MeshRenderer? meshRenderer;
    public Mesh? mesh;

    /// <summary>The texture coordinates, two per cross section, starting on the left.</summary>
    public Vector2[] uvs = [];
    public float roadLength;
    public float tiling = 1f;

    /// <summary>Whether this segment contains the start or the end of the road.</summary>
    public bool isStart;
    public bool isEnd;

    /// <summary>The lengths over which the road fades in at its start and out at its end.</summary>
    public float fadeIn = 0.001f;
    public float fadeOut = 0.001f;

    /// <summary>The points at which the road is completely visible and starts to fade out.</summary>
    public int fadeInEndIndex;
    public int fadeOutEndIndex;

    /// <summary>The position of the object when the center line was recorded.</summary>
    public Vector3 startpos;
}
