using Engine;

namespace NimbraRenderer;

/// <summary>The settings of a road and the results of <see cref="MeshRoad"/>.</summary>
public sealed class MeshRoadData : Component
{
    public float width = 2f;

    /// <summary>The thickness of the road. Its surface is half of this value above the center line.</summary>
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

    /// <summary>Whether this segment contains the start of the road.</summary>
    public bool isStart;

    /// <summary>Whether this segment contains the end of the road.</summary>
    public bool isEnd;

    /// <summary>The length over which the road fades in at its start.</summary>
    public float fadeIn = 0.001f;

    /// <summary>The length over which the road fades out at its end.</summary>
    public float fadeOut = 0.001f;

    /// <summary>The index of the first point at which the road is completely visible.</summary>
    public int fadeInEndIndex;

    /// <summary>The index of the point at which the road starts to fade out.</summary>
    public int fadeOutEndIndex;

    /// <summary>The position of the object when the center line was recorded.</summary>
    public Vector3 startpos;
}
