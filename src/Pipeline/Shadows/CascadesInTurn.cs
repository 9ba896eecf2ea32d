using Engine;

namespace NimbraRenderer;

/// <summary>
/// One camera's cascades where not all of them are drawn in each frame: the nearest always, of the others one after the other. A tile
/// that waits keeps its picture and the view with which that was drawn, so shadows stay in their places. What moves far away casts
/// shadows that move in steps.
/// </summary>
public sealed class CascadesInTurn
{
    /// <summary>By this share of its size a cascade may lie beside the place where the camera wants it.</summary>
    const float Tolerance = 0.1f;

    readonly ShadowSliceData[] kept = new ShadowSliceData[MainLightCSM.k_MaxCascades];
    readonly bool[] due = new bool[MainLightCSM.k_MaxCascades];
    int turn;

    /// <summary>Whether the cascade is drawn in this frame.</summary>
    public bool IsDue(int cascade) => due[cascade];

    /// <summary>Chooses what is drawn, and puts the views of the other tiles into the place of the wanted ones.</summary>
    /// <param name="isNew">The map holds nothing yet.</param>
    public void Choose(Span<ShadowSliceData> wanted, bool isNew)
    {
        turn = turn >= wanted.Length - 1 ? 1 : turn + 1;
        for (int i = 0; i < wanted.Length; i++)
        {
            due[i] = isNew || i == 0 || i == turn || IsElsewhere(wanted[i], kept[i]);
            if (due[i])
                kept[i] = wanted[i];
            else
                wanted[i] = kept[i];
        }
    }

    /// <summary>Casters are needed whose shadows come into the picture before the tile is drawn again.</summary>
    public static float MarginOf(in ShadowSliceData slice) => 2f * Tolerance * slice.splitData.cullingSphere.w;

    static bool IsElsewhere(in ShadowSliceData wanted, in ShadowSliceData kept)
    {
        Vector4 there = wanted.splitData.cullingSphere;
        Vector4 here = kept.splitData.cullingSphere;
        return wanted.resolution != kept.resolution
            || MathF.Abs(there.w - here.w) > Tolerance * there.w
            || Vector3.Distance(there, here) > Tolerance * there.w;
    }
}
