namespace NimbraRenderer;

// The picture of a main camera that stands still: drawn once, and then shown again behind the UI.
public partial class NBRPRenderGraph
{
    /// <summary>The pass that has drawn it.</summary>
    string? storedBy;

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

    internal bool ShowsStoredBackground =>
        FrameData?.addtionalCameraData is { useStaticBackground: true, hasStaticBackground: true }
        && FrameData.cameraData.camera.sceneObject.CompareTag("MainCamera");

    /// <summary>Whether the frame goes on with the stored picture. Otherwise it draws a new one, if some pass stores it.</summary>
    bool GoOnWithStoredBackground()
    {
        string? storing = StaticBackgroundBuffer?.WritePasses is [.., var last] ? last.PassName : null;
        // Another effect can have become the last one, such as a blur.
        bool goesOn = ShowsStoredBackground && storing == storedBy;
        storedBy = storing;
        if (!goesOn)
            FrameData.addtionalCameraData.hasStaticBackground = storing is not null;
        return goesOn;
    }
}
