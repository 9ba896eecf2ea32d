using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Caches the latest atmosphere lookup tables that do not depend on the camera. New cameras, for example those for reflection
/// cubemaps, copy the tables instead of calculating them, which is slow with software rendering.
/// </summary>
static class AtmosphereTableCache
{
    static readonly RenderTexture?[] cachedTables = new RenderTexture?[2];
    static int cachedHash;

    /// <summary>
    /// Copies the cached tables into the given ones. Returns false if the cache was created from other values or at another size.
    /// </summary>
    public static bool TryCopy(CommandBuffer cmd, int mediumHash, params ReadOnlySpan<RenderTexture> tables)
    {
        if (mediumHash != cachedHash)
            return false;
        for (int i = 0; i < tables.Length; i++)
            if (!cachedTables[i].Exists() || cachedTables[i]!.description != tables[i].description)
                return false;
        for (int i = 0; i < tables.Length; i++)
            cmd.CopyTexture(cachedTables[i], tables[i]);
        return true;
    }

    public static void Store(CommandBuffer cmd, int mediumHash, params ReadOnlySpan<RenderTexture> tables)
    {
        cachedHash = mediumHash;
        for (int i = 0; i < tables.Length; i++)
        {
            if (!cachedTables[i].Exists() || cachedTables[i]!.description != tables[i].description)
            {
                Engine.Object.Destroy(cachedTables[i]);
                cachedTables[i] = new(tables[i].description) { name = "Cached Atmosphere Table" };
            }
            cmd.CopyTexture(tables[i], cachedTables[i]);
        }
    }
}
