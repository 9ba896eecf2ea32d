using Engine;

namespace NimbraRenderer.RVT;

/// <summary>A terrain object with its material, as it is painted into tiles.</summary>
public sealed class TerrainInfo(MeshRenderer renderer, Material material)
{
    /// <summary>
    /// The shader keyword for terrain that is rendered with tiles. Without it, the material layers are blended for each frame.
    /// </summary>
    public const string TilesKeyword = "IN_TILES";

    public readonly Matrix4x4 worldMat = renderer.transform.localToWorldMatrix;
    public readonly Mesh? mesh = renderer.GetComponent<MeshFilter>()?.sharedMesh;

    /// <summary>The minimum and maximum height of the terrain in world space.</summary>
    public readonly Vector2 heightRange = new(renderer.bounds.min.y, renderer.bounds.max.y);

    public Material material { get; private set; } = material;
    public Texture? normalMap { get; private set; } = material.GetTexture("_NormalMap");

    /// <summary>Enables tiles for a terrain object and for all child objects with the same material.</summary>
    public static void EnableTiles(MeshRenderer renderer)
    {
        foreach (MeshRenderer childRenderer in renderer.sceneObject.GetComponentsInChildren<MeshRenderer>())
            if (childRenderer.sharedMaterial == renderer.sharedMaterial)
                childRenderer.SetKeyword(TilesKeyword);
    }

    /// <summary>
    /// Reads the current material of the terrain object again. Returns whether the material was replaced. Must be called on the
    /// main thread while the worker is idle.
    /// </summary>
    public bool UpdateMaterial()
    {
        if (
            !renderer.Exists()
            || renderer.sharedMaterial is not { } currentMaterial
            || currentMaterial == material
            || !currentMaterial.Exists()
        )
            return false;
        (material, normalMap) = (currentMaterial, currentMaterial.GetTexture("_NormalMap"));
        return true;
    }
}
