namespace Engine.UI;

// The position and size of the canvas. A root canvas that is not in the world is positioned automatically.
public sealed partial class Canvas
{
    const string UICameraTag = "UICamera";
    static Camera? lastUICamera;

    [Stored("worldCamera")]
    Camera? assignedCamera;

    [Stored("pixelsPerUnit")]
    float worldPixelsPerUnit = 1f;

    (Vector2 Pixels, float Scale, Vector3 Position, Quaternion Rotation, float Height) fittedState;

    // Whether something else has moved or resized the canvas, or moved one of its parents.
    bool wasMovedExternally;

    // The resolution for which the elements have built their meshes.
    float meshResolution;

    /// <summary>
    /// Gets or sets the camera that displays the canvas and converts pointer positions. The default is the camera of the object
    /// with the tag "UICamera", or the main camera for a canvas in the world. An overlay has no camera.
    /// </summary>
    public Camera? worldCamera
    {
        get
        {
            if (rootCanvas != this)
                return rootCanvas.worldCamera;
            if (renderMode == CanvasMode.Overlay)
                return null;
            if (assignedCamera.Exists())
                return assignedCamera;
            return renderMode == CanvasMode.World ? Camera.main : FindUICamera();
        }
        set => Set(ref assignedCamera, value);
    }

    /// <summary>Gets or sets the distance between the camera and a canvas that fills its view.</summary>
    [Stored]
    public float planeDistance
    {
        get;
        set => Set(ref field, value);
    } = 100f;

    /// <summary>
    /// Gets or sets the resolution for which the UI is designed. The canvas is scaled so that this area always fits into the
    /// view. A view with another aspect ratio shows more in one direction. If the size is zero, one unit is one pixel. This has
    /// no effect on a canvas in the world.
    /// </summary>
    [Stored]
    public Vector2 referenceSize
    {
        get;
        set => Set(ref field, value);
    } = new(1920f, 1080f);

    /// <summary>
    /// Gets or sets whether the edges of unrotated elements are aligned to the pixels of the screen, which keeps lines and texts
    /// sharp. This has no effect on a canvas in the world.
    /// </summary>
    [Stored]
    public bool pixelPerfect
    {
        get;
        set => Set(ref field, value);
    } = true;

    /// <summary>
    /// Gets or sets the number of screen pixels per unit, which is the resolution of texts. It can only be set for a canvas in
    /// the world. Otherwise it is calculated.
    /// </summary>
    public float pixelsPerUnit
    {
        get =>
            rootCanvas != this ? rootCanvas.pixelsPerUnit
            : renderMode == CanvasMode.World ? worldPixelsPerUnit
            : fittedState.Scale;
        set => Set(ref worldPixelsPerUnit, value);
    }

    /// <summary>Gets whether the canvas is drawn over the finished frame, without a camera.</summary>
    internal bool IsOverlay => renderMode == CanvasMode.Overlay || renderMode == CanvasMode.Camera && worldCamera is null;

    internal bool AlignsToPixels => pixelPerfect && renderMode != CanvasMode.World;

    /// <summary>
    /// Returns the active UI camera, or else the last one that was active. Its canvases are thus hidden while it is inactive, and
    /// do not become overlays.
    /// </summary>
    static Camera? FindUICamera()
    {
        if (SceneObject.FindWithTag(UICameraTag)?.GetComponent<Camera>() is { } active)
            lastUICamera = active;
        return lastUICamera.Exists() ? lastUICamera : null;
    }

    /// <summary>Positions and scales the canvas for its camera or for the window.</summary>
    internal void Fit()
    {
        if (renderMode == CanvasMode.World)
            fittedState = default;
        else if (worldCamera is { } camera)
            FitToCamera(camera);
        else
            FitToWindow();
        if (meshResolution == pixelsPerUnit)
            return;
        meshResolution = pixelsPerUnit;
        OwnContents.RebuildMeshes();
    }

    internal override void OnMoved() => wasMovedExternally = true;

    public override void OnSizeChanged()
    {
        base.OnSizeChanged();
        wasMovedExternally = true;
    }

    /// <summary>
    /// Resets the rotation and scale with which the canvas has filled the view. They would be wrong below another canvas.
    /// </summary>
    void ResetTransform()
    {
        if (fittedState.Scale == 0f || !isActiveAndEnabled)
            return;
        fittedState = default;
        transform.localRotation = Quaternion.identity;
        transform.localScale = Vector3.one;
    }

    /// <summary>Positions an overlay. Its world space is the window, in pixels from the lower left corner.</summary>
    void FitToWindow()
    {
        var pixels = new Vector2(Screen.width, Screen.height);
        SetPlacement(pixels, pixels * 0.5f, Quaternion.identity, worldHeight: pixels.y);
    }

    void FitToCamera(Camera camera)
    {
        Transform cameraTransform = camera.transform;
        float height = camera.orthographic
            ? camera.orthographicSize * 2f
            : 2f * planeDistance * MathF.Tan(camera.fieldOfView * 0.5f * Mathf.Deg2Rad);
        Quaternion rotation = cameraTransform.rotation;
        SetPlacement(
            new(camera.pixelWidth, camera.pixelHeight),
            cameraTransform.position + rotation * Vector3.forward * planeDistance,
            rotation,
            height
        );
    }

    void SetPlacement(Vector2 pixels, Vector3 position, Quaternion rotation, float worldHeight)
    {
        float scale =
            referenceSize.x > 0f && referenceSize.y > 0f ? MathF.Min(pixels.x / referenceSize.x, pixels.y / referenceSize.y) : 1f;
        if (scale <= 0f || !wasMovedExternally && fittedState.Equals((pixels, scale, position, rotation, worldHeight)))
            return;
        fittedState = (pixels, scale, position, rotation, worldHeight);
        RectTransform canvasTransform = rectTransform;
        canvasTransform.pivot = new(0.5f, 0.5f);
        canvasTransform.SetSizeWithCurrentAnchors(Axis.Horizontal, pixels.x / scale);
        canvasTransform.SetSizeWithCurrentAnchors(Axis.Vertical, pixels.y / scale);
        canvasTransform.SetPositionAndRotation(position, rotation);
        float size = worldHeight * scale / pixels.y;
        Vector3 parentScale = canvasTransform.parent is { } parent ? parent.lossyScale : Vector3.one;
        // Below a parent with a scale of zero, the canvas is invisible at any size.
        if (parentScale.x * parentScale.y * parentScale.z != 0f)
            canvasTransform.localScale = new(size / parentScale.x, size / parentScale.y, size / parentScale.z);
        // Read the matrix, because only objects whose matrix was read report their next move.
        _ = canvasTransform.World;
        wasMovedExternally = false;
    }
}
