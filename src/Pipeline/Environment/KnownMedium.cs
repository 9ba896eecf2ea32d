using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// A copy of the tables that were last made of how light goes through the air. That is the same for most cameras, and takes long to find out
/// where the processor draws: a camera that is new takes the tables over, such as each one that makes a side of a reflection.
/// </summary>
static class KnownMedium
{
    static readonly RenderTexture?[] copies = new RenderTexture?[2];
    static int madeFrom;

    /// <summary>Fills the tables, if they were last made from the same values.</summary>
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
