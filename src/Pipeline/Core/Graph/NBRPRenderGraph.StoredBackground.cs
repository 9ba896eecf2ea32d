namespace NimbraRenderer;

// The stored background: the frame of a static main camera is rendered once and then displayed behind the UI.
public partial class NBRPRenderGraph
{
    /// <summary>A hash of the blurs and similar effects that were applied to the stored background.</summary>
    int storedEffectsHash;

    /// <summary>
    /// Whether no draw was skipped in the part of the frame that can be stored as the background. An incomplete frame is not
    /// stored.
    /// </summary>
    bool isFrameComplete = true;

    /// <summary>Gets or sets the persistent texture with the stored background.</summary>
    public ResourceProxy? StaticBackgroundBuffer { get; set; }

    /// <summary>
    /// Gets whether this frame can be stored as the background. The camera must request it, and the UI feature, which displays
    /// the background, must be active. There must be no video overlay, because the background would cover it. If true, the last
    /// pass draws to <see cref="StaticBackgroundBuffer"/> instead of the camera's target.
    /// </summary>
    public bool CanStoreBackground =>
        FrameData.addtionalCameraData.useStaticBackground
        && StaticBackgroundBuffer is not null
        && HasActiveRenderFeature<RenderFeatureDrawUIObject>()
        && !HasActiveRenderFeature<RenderFeatureOverlay>();

    /// <summary>
    /// Gets the stored background if this frame displays it, otherwise null. The frame that creates the background displays it,
    /// too.
    /// </summary>
    internal ResourceProxy? StoredBackground => ShowsStoredBackground ? StaticBackgroundBuffer : null;

    bool ShowsStoredBackground => FrameData.addtionalCameraData is { useStaticBackground: true, hasStaticBackground: true };

    /// <summary>
    /// Returns whether the frame reuses the stored background. Otherwise a new background is stored if any pass writes to it.
    /// </summary>
    bool TryReuseStoredBackground()
    {
        // Draw a new background if the effects on the finished frame have changed, for example the strength of a blur.
        int effectsHash = GetFinalEffectsHash();
        bool isReused =
            ShowsStoredBackground
            && FrameData.cameraData.camera.sceneObject.CompareTag("MainCamera")
            && effectsHash == storedEffectsHash;
        storedEffectsHash = effectsHash;
        if (!isReused)
            FrameData.addtionalCameraData.hasStaticBackground = StaticBackgroundBuffer?.WritePasses.Count > 0;
        return isReused;
    }

    int GetFinalEffectsHash()
    {
        int hash = 0;
        foreach (NBRPRenderPass pass in RenderPasses)
            if (pass.InjectPoint > (int)PostEffectInjectPoint.RenderUberCombine && !pass.StaticBackgroundMode_use)
                hash = HashCode.Combine(hash, pass.PassName, pass.SettingsHash);
        return hash;
    }
}
