using Engine;

namespace VoskPallad;

/// <summary>Gives figures further materials and takes them away.</summary>
public static class SkinnedMeshRendererExtension
{
    /// <summary>Loads a material and adds it to the others.</summary>
    /// <returns>The place that it takes, if nobody adds another one meanwhile.</returns>
    public static int AddMeterial(this SkinnedMeshRenderer renderer, string path)
    {
        int place = renderer.sharedMaterials.Length;
        ShownAssets.Load<Material>(
            path,
            renderer.Exists,
            material =>
            {
                if (material is not null)
                    renderer.sharedMaterials = [.. renderer.sharedMaterials, material];
            }
        );
        return place;
    }

    public static void RemoveMeterial(this SkinnedMeshRenderer renderer, int pos)
    {
        List<Material?> materials = [.. renderer.sharedMaterials];
        if (pos >= materials.Count)
            return;
        materials.RemoveAt(pos);
        renderer.sharedMaterials = [.. materials];
    }
}
