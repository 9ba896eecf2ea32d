using Engine;

namespace NimbraRenderer.RVT;

/// <summary>What a piece of ground is painted with, and where it lies.</summary>
public sealed class TerrainInfo(MeshRenderer shown, Material material)
{
    /// <summary>The keyword of ground that the tiles show. Any other is blended as it is drawn, whatever tiles there are at its place.</summary>
    public const string InTiles = "IN_TILES";

    public readonly Matrix4x4 worldMat = shown.transform.localToWorldMatrix;
    public readonly Mesh? mesh = shown.GetComponent<MeshFilter>()?.sharedMesh;

    /// <summary>Its lowest and its highest place.</summary>
    public readonly Vector2 heights = new(shown.bounds.min.y, shown.bounds.max.y);

    public Material material { get; private set; } = material;
    public Texture? normalMap { get; private set; } = material.GetTexture("_NormalMap");

    /// <summary>From now on the tiles show a piece of ground, also where objects below it draw it in parts, with the same material.</summary>
    public static void SetPainted(MeshRenderer shown)
    {
        foreach (MeshRenderer part in shown.sceneObject.GetComponentsInChildren<MeshRenderer>())
            if (part.sharedMaterial == shown.sharedMaterial)
                part.SetKeyword(InTiles);
    }

    /// <summary>Main thread, while the worker has nothing in hand: true when the ground has got another material, which counts from now on.</summary>
    public bool TakeNewMaterial()
    {
        if (!shown.Exists() || shown.sharedMaterial is not { } now || now == material || !now.Exists())
            return false;
        (material, normalMap) = (now, now.GetTexture("_NormalMap"));
        return true;
    }
}
