using Engine;

namespace NimbraRenderer;

/// <summary>How a road is made, and what <see cref="MeshRoad"/> has made of it.</summary>
public sealed class MeshRoadData : Component
{
    public float width = 2f;

    /// <summary>The road lies half of this above its line.</summary>
    public float thickness = 0.1f;
    public Material? roadMat;
    public int averageWindow = 20;

    /// <summary>The end is joined to the beginning.</summary>
    public bool isCircle;
    public MeshRoadData? parent;
    public MeshRoadData? child;

    /// <summary>The line of the road in the world.</summary>
    public List<Vector3> currentPoints = [];
    public MeshRenderer? meshRenderer;
    public Mesh? mesh;

    /// <summary>Two for each cross section, the left one first.</summary>
    public Vector2[] uvs = [];
    public float roadLength;
    public float tiling = 1f;

    /// <summary>Whether this piece has the beginning of the whole road, and its end.</summary>
    public bool isStart;
    public bool isEnd;

    /// <summary>Over which length the road appears at its beginning, and disappears at its end.</summary>
    public float fadeIn = 0.001f;
    public float fadeOut = 0.001f;

    /// <summary>The points where it has appeared, and where it begins to disappear.</summary>
    public int fadeInEndIndex;
    public int fadeOutEndIndex;

    /// <summary>Where the object was when the line was taken.</summary>
    public Vector3 startpos;
}
