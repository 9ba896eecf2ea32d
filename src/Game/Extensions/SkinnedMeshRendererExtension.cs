using System.Runtime.CompilerServices;
using Engine;
using VoskEngine;

namespace VoskPallad;

/// <summary>Gives figures further materials and takes them away.</summary>
public static class SkinnedMeshRendererExtension
{
    /// <summary>The materials that each renderer still waits for, the oldest load first.</summary>
    static readonly ConditionalWeakTable<SkinnedMeshRenderer, List<AssetLoad>> awaited = [];

    /// <summary>Loads a material and adds it to the others.</summary>
    /// <returns>The place that it takes, if nobody adds another one meanwhile.</returns>
    public static int AddMeterial(this SkinnedMeshRenderer renderer, string path)
    {
        int place = renderer.sharedMaterials.Length;
        AssetLoad load = new(path, typeof(Material));
        List<AssetLoad> loads = awaited.GetOrCreateValue(renderer);
        loads.Add(load);
        load.GiveTo<Material>(
            renderer,
            material =>
            {
                loads.Remove(load);
                if (material is not null)
                    renderer.sharedMaterials = [.. renderer.sharedMaterials, material];
            }
        );
        return place;
    }

    /// <summary>Takes the material at a place away, also one that is still on its way there.</summary>
    public static void RemoveMeterial(this SkinnedMeshRenderer renderer, int pos)
    {
        List<Material?> materials = [.. renderer.sharedMaterials];
        if (pos >= materials.Count)
        {
            if (awaited.TryGetValue(renderer, out List<AssetLoad>? loads) && loads.Count > 0)
            {
                loads[0].Release();
                loads.RemoveAt(0);
            }
            return;
        }
        materials.RemoveAt(pos);
        renderer.sharedMaterials = [.. materials];
    }
}
