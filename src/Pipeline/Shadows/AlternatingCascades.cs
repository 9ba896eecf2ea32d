using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The shadow cascades of a camera if they are updated alternately. The nearest cascade is drawn in each frame. The others store
/// the shadows of static objects; one of them is updated at the end of every other frame. Each stored cascade keeps the view with
/// which it was drawn, so that shadows do not move. Moving objects are drawn over the stored shadows in each frame.
/// </summary>
public sealed class AlternatingCascades
{
    /// <summary>The maximum offset of a stored cascade from its current position, as a fraction of its radius.</summary>
    const float Tolerance = 0.1f;

    /// <summary>The cosine of the maximum rotation of the light since the cascade was drawn, about one degree.</summary>
    const float MinDirectionCosine = 0.99985f;

    // The number of changes that affected the shadows everywhere.
    static int changeCount;

    readonly ShadowSliceData[] currentCascades = new ShadowSliceData[MainLightCSM.k_MaxCascades];
    readonly ShadowSliceData[] storedCascades = new ShadowSliceData[MainLightCSM.k_MaxCascades];
    readonly int[] drawnFrames = new int[MainLightCSM.k_MaxCascades];
    readonly bool[] cascadesToUpdate = new bool[MainLightCSM.k_MaxCascades];
    Light? light;
    int appliedChangeCount;
    int count;
    int updateIndex;

    static AlternatingCascades()
    {
        SceneManager.SceneLoaded += static (_, _) => InvalidateAll();
        SceneManager.SceneUnloaded += static _ => InvalidateAll();
    }

    /// <summary>Gets the cascades that the shadow map contains or will contain after this frame.</summary>
    public ReadOnlySpan<ShadowSliceData> Cascades => storedCascades.AsSpan(0, count);

    /// <summary>
    /// Marks all stored cascades of all cameras as outdated. Call this after a change of static objects that affects shadows
    /// everywhere.
    /// </summary>
    public static void InvalidateAll() => changeCount++;

    /// <summary>Returns whether the stored shadows of a cascade must be drawn now. The nearest cascade stores none.</summary>
    public bool NeedsUpdate(int cascade) => cascade > 0 && cascadesToUpdate[cascade];

    /// <summary>
    /// Returns the number of frames for which an object must have been static to be included in the stored shadows of a cascade.
    /// </summary>
    public int GetStaticAfterFrames(int cascade) =>
        ShadowDrawingSettings.DefaultStaticAfterFrames + Time.frameCount - drawnFrames[cascade];

    /// <summary>
    /// Determines the cascades that must be updated in this frame, and replaces the views of the others by their stored views.
    /// </summary>
    /// <param name="isNew">Whether the shadow map is empty.</param>
    public void SelectCascades(Span<ShadowSliceData> cascades, Light light, bool isNew)
    {
        isNew |= light != this.light || changeCount != appliedChangeCount;
        (this.light, appliedChangeCount, count) = (light, changeCount, cascades.Length);
        cascades.CopyTo(currentCascades);
        for (int i = 0; i < count; i++)
            SetNeedsUpdate(
                i,
                isNew
                    || i == 0
                    || HasMoved(currentCascades[i], storedCascades[i])
                    || StaticCasterChanges.AnyIn(storedCascades[i].splitData, drawnFrames[i])
            );
        Cascades.CopyTo(cascades);
    }

    /// <summary>
    /// Determines the cascade that is drawn in advance for the next frame: one of them in every other frame, otherwise none.
    /// </summary>
    public void SelectForNextFrame()
    {
        int nextCascade = ++updateIndex % 2 == 0 && count > 1 ? 1 + updateIndex / 2 % (count - 1) : -1;
        for (int i = 0; i < count; i++)
            SetNeedsUpdate(i, i == nextCascade && drawnFrames[i] != Time.frameCount);
    }

    /// <summary>
    /// Returns the distance by which the camera's view is extended for culling casters, because their shadows may become visible
    /// before the cascade is drawn again.
    /// </summary>
    public static float GetCullingMargin(in ShadowSliceData slice) => 2f * Tolerance * slice.splitData.cullingSphere.w;

    void SetNeedsUpdate(int cascade, bool needsUpdate)
    {
        cascadesToUpdate[cascade] = needsUpdate;
        if (needsUpdate)
            (storedCascades[cascade], drawnFrames[cascade]) = (currentCascades[cascade], Time.frameCount);
    }

    static bool HasMoved(in ShadowSliceData current, in ShadowSliceData stored)
    {
        Vector4 currentSphere = current.splitData.cullingSphere;
        Vector4 storedSphere = stored.splitData.cullingSphere;
        return current.resolution != stored.resolution
            || MathF.Abs(currentSphere.w - storedSphere.w) > Tolerance * currentSphere.w
            || Vector3.Distance(currentSphere, storedSphere) > Tolerance * currentSphere.w
            || Vector3.Dot(current.viewMatrix.GetRow(2), stored.viewMatrix.GetRow(2)) < MinDirectionCosine;
    }
}
