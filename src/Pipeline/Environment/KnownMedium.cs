using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Caches the latest atmosphere lookup tables that do not depend on the camera. New cameras, for example those for reflection
/// cubemaps, copy the tables instead of calculating them, which is slow with software rendering.
/// </summary>
static class KnownMedium
{
    static readonly RenderTexture?[] copies = new RenderTexture?[2];
    static int madeFrom;

    /// <summary>
    /// Copies the cached tables into the given ones. Returns false if the cache was created from other values or at another size.
    /// </summary>
    public static bool TryCopy(CommandBuffer cmd, int values, params ReadOnlySpan<RenderTexture> tables)
    {
        if (values != madeFrom)
            return false;
        for (int i = 0; i < tables.Length; i++)
            if (!copies[i].Exists() || copies[i]!.description != tables[i].description)
                return false;
        for (int i = 0; i < tables.Length; i++)
            cmd.CopyTexture(copies[i], tables[i]);
        return true;
    }

    public static void Keep(CommandBuffer cmd, int values, params ReadOnlySpan<RenderTexture> tables)
    {
        madeFrom = values;
        for (int i = 0; i < tables.Length; i++)
        {
            if (!copies[i].Exists() || copies[i]!.description != tables[i].description)
            {
                Engine.Object.Destroy(copies[i]);
                copies[i] = new(tables[i].description) { name = "Known Medium" };
            }
            cmd.CopyTexture(tables[i], copies[i]);
        }
    }
}
