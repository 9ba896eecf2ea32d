using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The shadow cascades of a camera if they are updated alternately. The nearest cascade is drawn in each frame. The others store
/// the shadows of static objects; one of them is updated at the end of every other frame. Each stored cascade keeps the view with
/// which it was drawn, so that shadows do not move. Moving objects are drawn over the stored shadows in each frame.
/// </summary>
public sealed class CascadesInTurn
{
    /// <summary>The maximum offset of a stored cascade from its current position, as a fraction of its radius.</summary>
    const float Tolerance = 0.1f;

    /// <summary>The cosine of the maximum rotation of the light since the cascade was drawn, about one degree.</summary>
    const float MostTurn = 0.99985f;

    // The number of changes that affected the shadows everywhere.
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

    /// <summary>Gets the cascades that the shadow map contains or will contain after this frame.</summary>
    public ReadOnlySpan<ShadowSliceData> Cascades => kept.AsSpan(0, count);

    /// <summary>
    /// Marks all stored cascades of all cameras as outdated. Call this after a change of static objects that affects shadows
    /// everywhere.
    /// </summary>
    public static void DrawAllAnew() => changes++;

    /// <summary>Returns whether the stored shadows of a cascade must be drawn now. The nearest cascade stores none.</summary>
    public bool IsDue(int cascade) => cascade > 0 && due[cascade];

    /// <summary>
    /// Returns the number of frames for which an object must have been static to be included in the stored shadows of a cascade.
    /// </summary>
    public int RestingFrames(int cascade) => ShadowDrawingSettings.Rest + Time.frameCount - drawnFrames[cascade];

    /// <summary>
    /// Determines the cascades that must be updated in this frame, and replaces the views of the others by their stored views.
    /// </summary>
    /// <param name="isNew">Whether the shadow map is empty.</param>
    public void Choose(Span<ShadowSliceData> cascades, Light light, bool isNew)
    {
        isNew |= light != this.light || changes != seenChanges;
        (this.light, seenChanges, count) = (light, changes, cascades.Length);
        cascades.CopyTo(wanted);
        for (int i = 0; i < count; i++)
            Choose(i, isNew || i == 0 || IsElsewhere(wanted[i], kept[i]) || LeftPlaces.AreIn(kept[i].splitData, drawnFrames[i]));
        Cascades.CopyTo(cascades);
    }

    /// <summary>
    /// Determines the cascade that is drawn in advance for the next frame: one of them in every other frame, otherwise none.
    /// </summary>
    public void ChooseAhead()
    {
        int next = ++turn % 2 == 0 && count > 1 ? 1 + turn / 2 % (count - 1) : -1;
        for (int i = 0; i < count; i++)
            Choose(i, i == next && drawnFrames[i] != Time.frameCount);
    }

    /// <summary>
    /// Returns the distance by which the camera's view is extended for culling casters, because their shadows may become visible
    /// before the cascade is drawn again.
    /// </summary>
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
