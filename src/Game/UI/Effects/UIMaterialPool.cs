using Engine;

namespace UITest;

/// <summary>Copies of materials that are used again.</summary>
public sealed class UIMaterialPool
{
    readonly Stack<Material> objects = new();

    /// <summary>A copy of a material.</summary>
    public Material Borrow(Material mateial)
    {
        while (objects.TryPop(out Material? spare))
        {
            if (!spare.Exists())
                continue;
            spare.CopyPropertiesFromMaterial(mateial);
            return spare;
        }
        return new(mateial);
    }

    public void Return(Material obj) => objects.Push(obj);
}

/// <summary>A pool for each shader.</summary>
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
