using Engine;

namespace NimbraRenderer.RVT;

/// <summary>A terrain object with its material, as it is painted into tiles.</summary>
public sealed class TerrainInfo(MeshRenderer shown, Material material)
{
    /// <summary>
    /// The shader keyword for terrain that is rendered with tiles. Without it, the material layers are blended for each frame.
    /// </summary>
    public const string InTiles = "IN_TILES";

    public readonly Matrix4x4 worldMat = shown.transform.localToWorldMatrix;
    public readonly Mesh? mesh = shown.GetComponent<MeshFilter>()?.sharedMesh;

    /// <summary>The minimum and maximum height.</summary>
    public readonly Vector2 heights = new(shown.bounds.min.y, shown.bounds.max.y);

    public Material material { get; private set; } = material;
    public Texture? normalMap { get; private set; } = material.GetTexture("_NormalMap");

    /// <summary>Enables tiles for a terrain object and for all child objects with the same material.</summary>
    public static void SetPainted(MeshRenderer shown)
    {
        foreach (MeshRenderer part in shown.sceneObject.GetComponentsInChildren<MeshRenderer>())
            if (part.sharedMaterial == shown.sharedMaterial)
                part.SetKeyword(InTiles);
    }

    /// <summary>
    /// Updates the material if it was replaced, and returns whether it was. Must be called on the main thread while the worker is
    /// idle.
    /// </summary>
    public bool TakeNewMaterial()
    {
        if (!shown.Exists() || shown.sharedMaterial is not { } now || now == material || !now.Exists())
            return false;
        (material, normalMap) = (now, now.GetTexture("_NormalMap"));
        return true;
    }
}
