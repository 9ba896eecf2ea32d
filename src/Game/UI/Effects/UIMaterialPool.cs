using Engine;

namespace UITest;

/// <summary>A pool of material copies that can be reused.</summary>
public sealed class UIMaterialPool
{
    readonly Stack<Material> materials = new();

    /// <summary>Returns a copy of a material. The caller must return the copy to the pool with <see cref="Return"/>.</summary>
    public Material Borrow(Material mateial)
    {
        while (materials.TryPop(out Material? pooledMaterial))
        {
            if (!pooledMaterial.Exists())
                continue;
            pooledMaterial.CopyPropertiesFromMaterial(mateial);
            return pooledMaterial;
        }
        return new(mateial);
    }

    public void Return(Material obj) => materials.Push(obj);
}

/// <summary>Provides one <see cref="UIMaterialPool"/> for each shader.</summary>
public static class UIMaterialCachePoolMgr
{
    static readonly Dictionary<string, UIMaterialPool> pools = [];

    public static void AddPool(Material material) => pools.TryAdd(material.shader.name, new());

    public static Material? Borrow(Material material)
    {
        AddPool(material);
        return pools[material.shader.name].Borrow(material);
    }

    public static void Return(Material material)
    {
        AddPool(material);
        pools[material.shader.name].Return(material);
    }
}
