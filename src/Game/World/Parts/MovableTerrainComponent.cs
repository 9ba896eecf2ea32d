using Engine;
using NimbraRenderer;

/// <summary>
/// Lets a part of the terrain move. Its material must use the shader "Objects/Ground", which then uses coordinates relative to
/// the parent object. The terrain tiles of the scene are moved as well.
/// </summary>
public sealed class MovableTerrainComponent : Component
{
    static readonly int enableRelativeCoord = Shader.PropertyToID("_EnableRelativeCoord");
    static readonly int relativeOriginal = Shader.PropertyToID("_RelativeOriginal");

    Material? terrainMaterial;
    Transform? parent;
    DetailSceneRVT? terrainTiles;
    Vector3 startPosition;

    /// <summary>The object with the terrain tiles of the scene. It is found by its name.</summary>
    [NotStored]
    public SceneObject? RVTVolume;

    public override void Start()
    {
        if (GetComponent<MeshRenderer>()?.material is { } material)
        {
            terrainMaterial = material;
            terrainMaterial.SetFloat(enableRelativeCoord, 1f);
            parent = transform.parent;
        }
        string name = "RVTVolume-" + sceneObject.scene!.name;
        RVTVolume = Array.FindLast(sceneObject.scene.GetRootObjects(), root => root.name == name);
        terrainTiles = RVTVolume?.GetComponent<DetailSceneRVT>();
        startPosition = transform.position;
    }

    public override void Update()
    {
        if (terrainMaterial.Exists())
            terrainMaterial.SetVector(relativeOriginal, new(parent.Exists() ? parent.position : Vector3.zero, 1f));
        if (!terrainTiles.Exists())
            return;
        Vector3 offset = transform.position - startPosition;
        terrainTiles.SetParentOffset(offset.x, offset.y, offset.z);
    }
}
