namespace NimbraRenderer;

// The picture of a main camera that stands still: drawn once, and then shown again behind the UI.
public partial class NBRPRenderGraph
{
    /// <summary>Stands for the blurs and the like that it has been through.</summary>
    int storedEffects;

    /// <summary>Nothing is missing that a stored picture would lack for good.</summary>
    bool isPictureWhole = true;

    /// <summary>The texture that holds it; stays from frame to frame.</summary>
    public ResourceProxy? StaticBackgroundBuffer { get; set; }

    /// <summary>
    /// The camera wants its picture stored, and the UI's feature is there to show it. That draws it over the whole target, and so over a
    /// film too. Whoever brings the picture to the target then draws it to <see cref="StaticBackgroundBuffer"/> instead.
    /// </summary>
    public bool CanStoreBackground =>
        FrameData.addtionalCameraData.useStaticBackground
        && StaticBackgroundBuffer is not null
        && HasActiveRenderFeature<RenderFeatureDrawUIObject>()
        && !HasActiveRenderFeature<RenderFeatureOverlay>();

    /// <summary>The stored picture, in frames that show it: also in the one that has just made it.</summary>
    internal ResourceProxy? StoredBackground => ShowsStoredBackground ? StaticBackgroundBuffer : null;

    bool ShowsStoredBackground => FrameData.addtionalCameraData is { useStaticBackground: true, hasStaticBackground: true };

    /// <summary>Whether the frame goes on with the stored picture. Otherwise it draws a new one, if some pass stores it.</summary>
    bool GoOnWithStoredBackground()
    {
        // A blur can have begun, ended or become stronger, whatever comes after it.
        int effects = EffectsOnFinishedPicture();
        bool goesOn =
            ShowsStoredBackground && FrameData.cameraData.camera.sceneObject.CompareTag("MainCamera") && effects == storedEffects;
        storedEffects = effects;
        if (!goesOn)
            FrameData.addtionalCameraData.hasStaticBackground = StaticBackgroundBuffer?.WritePasses.Count > 0;
        return goesOn;
    }

    int EffectsOnFinishedPicture()
    {
        int effects = 0;
        foreach (NBRPRenderPass pass in RenderPasses)
            if (pass.InjectPoint > (int)PostEffectInjectPoint.RenderUberCombine && !pass.StaticBackgroundMode_use)
                effects = HashCode.Combine(effects, pass.PassName, pass.SettingsHash);
        return effects;
    }
}
