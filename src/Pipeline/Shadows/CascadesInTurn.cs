using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// One camera's cascades where not all of them are drawn in each frame: the nearest always, of the others one after the other, at the end
/// of every other frame for the next one. They keep a picture of what stands still, and the view with which that was drawn, so shadows stay
/// in their places. What moves is drawn over it in every frame, or it would stand in the shadow that it has thrown before.
/// </summary>
public sealed class CascadesInTurn
{
    /// <summary>By this share of its size a cascade may lie beside the place where the camera wants it.</summary>
    const float Tolerance = 0.1f;

    /// <summary>The cosine of the angle by which the light may have turned: about a degree.</summary>
    const float MostTurn = 0.99985f;

    // Counts what has changed the shadows everywhere.
    static int changes;

    readonly ShadowSliceData[] wanted = new ShadowSliceData[MainLightCSM.k_MaxCascades];
    readonly ShadowSliceData[] kept = new ShadowSliceData[MainLightCSM.k_MaxCascades];
    readonly int[] drawnFrames = new int[MainLightCSM.k_MaxCascades];
    readonly bool[] due = new bool[MainLightCSM.k_MaxCascades];
    Light? light;
    int seenChanges;
    int count;
    int turn;

    static CascadesInTurn()
    {
        SceneManager.SceneLoaded += static (_, _) => DrawAllAnew();
        SceneManager.SceneUnloaded += static _ => DrawAllAnew();
    }

    /// <summary>What the map holds, or is about to.</summary>
    public ReadOnlySpan<ShadowSliceData> Cascades => kept.AsSpan(0, count);

    /// <summary>What stands still throws other shadows from now on: no camera keeps any of them.</summary>
    public static void DrawAllAnew() => changes++;

    /// <summary>Whether the picture that the cascade keeps is drawn now. The nearest keeps none.</summary>
    public bool IsDue(int cascade) => cascade > 0 && due[cascade];

    /// <summary>What has stood still for so many frames is in the picture that the cascade keeps.</summary>
    public int RestingFrames(int cascade) => ShadowDrawingSettings.Rest + Time.frameCount - drawnFrames[cascade];

    /// <summary>Chooses what the frame cannot do without, and puts the views of the other tiles into the place of the wanted ones.</summary>
    /// <param name="isNew">The map holds nothing yet.</param>
    public void Choose(Span<ShadowSliceData> cascades, Light light, bool isNew)
    {
        isNew |= light != this.light || changes != seenChanges;
        (this.light, seenChanges, count) = (light, changes, cascades.Length);
        cascades.CopyTo(wanted);
        for (int i = 0; i < count; i++)
            Choose(i, isNew || i == 0 || IsElsewhere(wanted[i], kept[i]) || LeftPlaces.AreIn(kept[i].splitData, drawnFrames[i]));
        Cascades.CopyTo(cascades);
    }

    /// <summary>Chooses what is drawn for the next frame: every other time a cascade, and then nothing.</summary>
    public void ChooseAhead()
    {
        int next = ++turn % 2 == 0 && count > 1 ? 1 + turn / 2 % (count - 1) : -1;
        for (int i = 0; i < count; i++)
            Choose(i, i == next && drawnFrames[i] != Time.frameCount);
    }

    /// <summary>Casters are needed whose shadows come into the picture before the tile is drawn again.</summary>
    public static float MarginOf(in ShadowSliceData slice) => 2f * Tolerance * slice.splitData.cullingSphere.w;

    void Choose(int cascade, bool isDue)
    {
        due[cascade] = isDue;
        if (isDue)
            (kept[cascade], drawnFrames[cascade]) = (wanted[cascade], Time.frameCount);
    }

    static bool IsElsewhere(in ShadowSliceData wanted, in ShadowSliceData kept)
    {
        Vector4 there = wanted.splitData.cullingSphere;
        Vector4 here = kept.splitData.cullingSphere;
        return wanted.resolution != kept.resolution
            || MathF.Abs(there.w - here.w) > Tolerance * there.w
            || Vector3.Distance(there, here) > Tolerance * there.w
            || Vector3.Dot(wanted.viewMatrix.GetRow(2), kept.viewMatrix.GetRow(2)) < MostTurn;
    }
}
