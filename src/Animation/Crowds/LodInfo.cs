using Engine;

namespace VoskPallad;

/// <summary>The renderers of a character in a crowd. They are disabled, because the crowd draws the character.</summary>
public sealed class LodInfo
{
    public readonly Transform root;
    public SkinnedMeshRenderer[] skinnedMeshRenderer;
    public MeshRenderer[] meshRenderer;
    public MeshFilter[] meshFilter;

    /// <summary>
    /// The cached mesh for each renderer, starting with the skinned ones. Null for a renderer without a readable mesh.
    /// </summary>
    public VertexCache?[] vextexCacheList;
    public MaterialBlock?[] materialBlockList;

    public LodInfo(SceneObject character)
    {
        root = character.transform;
        skinnedMeshRenderer = FindComponents<SkinnedMeshRenderer>(character);
        meshFilter = FindComponents<MeshFilter>(character);
        meshRenderer = FindComponents<MeshRenderer>(character);
        vextexCacheList = new VertexCache[skinnedMeshRenderer.Length + meshFilter.Length];
        materialBlockList = new MaterialBlock[vextexCacheList.Length];
        foreach (SkinnedMeshRenderer renderer in skinnedMeshRenderer)
            renderer.enabled = false;
        foreach (MeshRenderer renderer in meshRenderer)
            renderer.enabled = false;
    }

    /// <summary>
    /// Finds the components of the character. Components of attached characters and objects are excluded, because these have
    /// their own poses.
    /// </summary>
    static T[] FindComponents<T>(SceneObject character)
        where T : Component =>
        Array.FindAll(
            character.GetActiveComponents<T>(),
            component => component.sceneObject.GetComponentInParent<AnimationInstance>()?.sceneObject == character
        );
}
