using System.Runtime.CompilerServices;
using Engine;
using VoskEngine;

namespace VoskPallad;

/// <summary>Adds materials to skinned meshes and removes them.</summary>
public static class SkinnedMeshRendererExtension
{
    /// <summary>The load operations of each renderer's materials, in the order of the requests.</summary>
    static readonly ConditionalWeakTable<SkinnedMeshRenderer, List<AssetLoad>> pendingLoads = [];

    /// <summary>Loads a material and appends it to the materials of the renderer.</summary>
    /// <returns>
    /// The future index of the new material. It changes if other materials are added or removed during the load.
    /// </returns>
    public static int AddMeterial(this SkinnedMeshRenderer renderer, string path)
    {
        int index = renderer.sharedMaterials.Length;
        AssetLoad load = new(path, typeof(Material));
        List<AssetLoad> loads = pendingLoads.GetOrCreateValue(renderer);
        loads.Add(load);
        load.PassTo<Material>(
            renderer,
            material =>
            {
                loads.Remove(load);
                if (material is not null)
                    renderer.sharedMaterials = [.. renderer.sharedMaterials, material];
            }
        );
        return index;
    }

    /// <summary>
    /// Removes the material with the given index. If the index refers to a material that is still loading, the oldest load is
    /// cancelled.
    /// </summary>
    public static void RemoveMeterial(this SkinnedMeshRenderer renderer, int pos)
    {
        List<Material?> materials = [.. renderer.sharedMaterials];
        if (pos >= materials.Count)
        {
            if (pendingLoads.TryGetValue(renderer, out List<AssetLoad>? loads) && loads.Count > 0)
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
