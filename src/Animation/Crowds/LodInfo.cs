using Engine;

namespace VoskPallad;

/// <summary>The renderers of a figure in a crowd. They are switched off: the crowd is drawn in their place.</summary>
public sealed class LodInfo
{
    public readonly Transform root;
    public SkinnedMeshRenderer[] skinnedMeshRenderer;
    public MeshRenderer[] meshRenderer;
    public MeshFilter[] meshFilter;

    /// <summary>What draws each renderer, the skinned ones first; null for one without a mesh.</summary>
    public VertexCache?[] vextexCacheList;
    public MaterialBlock?[] materialBlockList;

    public LodInfo(SceneObject figure)
    {
        root = figure.transform;
        skinnedMeshRenderer = FindParts<SkinnedMeshRenderer>(figure);
        meshFilter = FindParts<MeshFilter>(figure);
        meshRenderer = FindParts<MeshRenderer>(figure);
        vextexCacheList = new VertexCache[skinnedMeshRenderer.Length + meshFilter.Length];
        materialBlockList = new MaterialBlock[vextexCacheList.Length];
        foreach (SkinnedMeshRenderer renderer in skinnedMeshRenderer)
            renderer.enabled = false;
        foreach (MeshRenderer renderer in meshRenderer)
            renderer.enabled = false;
    }

    /// <summary>What rides on the figure, or is carried by it, is drawn in poses of its own.</summary>
    static T[] FindParts<T>(SceneObject figure)
        where T : Component =>
        Array.FindAll(
            figure.GetParts<T>(),
            part => part.sceneObject.GetComponentInParent<AnimationInstance>()?.sceneObject == figure
        );
}
