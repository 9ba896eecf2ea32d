namespace Engine.UI;

// Where the canvas stands and how large it is. A root canvas in the window or before a camera is placed by what shows it.
public sealed partial class Canvas
{
    const string UICamera = "UICamera";
    static Camera? latestUICamera;

    [Stored("worldCamera")]
    Camera? eye;

    [Stored("pixelsPerUnit")]
    float ownDensity = 1f;

    (Vector2 Pixels, float Scale, Vector3 Place, Quaternion Turn, float Height) fitted;

    // Something other than the canvas itself has moved it or given it a size, or has moved an object above it.
    bool isMoved;

    // What the elements have made their meshes for.
    float density;

    /// <summary>
    /// The camera that shows the canvas, and for which pointers at it are reckoned. Until one is set it is that of the object tagged
    /// "UICamera", for a canvas in the world the main camera. An overlay has none.
    /// </summary>
    public Camera? worldCamera
    {
        get
        {
            if (rootCanvas != this)
                return rootCanvas.worldCamera;
            if (renderMode == CanvasMode.Overlay)
                return null;
            if (eye.Exists())
                return eye;
            return renderMode == CanvasMode.World ? Camera.main : FindUICamera();
        }
        set => Set(ref eye, value);
    }

    /// <summary>How far before its camera the canvas stands.</summary>
    [Stored]
    public float planeDistance
    {
        get;
        set => Set(ref field, value);
    } = 100f;

    /// <summary>
    /// The size that the screen is designed for. It always fits into the view; on the longer side more is seen. Without a size one unit
    /// is one pixel.
    /// </summary>
    [Stored]
    public Vector2 referenceSize
    {
        get;
        set => Set(ref field, value);
    } = new(1920f, 1080f);

    /// <summary>
    /// Edges of upright elements lie between the pixels of the screen: lines and texts are sharp wherever they stand. It makes no
    /// difference to a canvas in the world.
    /// </summary>
    [Stored]
    public bool pixelPerfect
    {
        get;
        set => Set(ref field, value);
    } = true;

    /// <summary>
    /// How many pixels of the screen are as long as one unit: texts are made for this size. A canvas in the world has it as it is set.
    /// </summary>
    public float pixelsPerUnit
    {
        get =>
            rootCanvas != this ? rootCanvas.pixelsPerUnit
            : renderMode == CanvasMode.World ? ownDensity
            : fitted.Scale;
        set => Set(ref ownDensity, value);
    }

    /// <summary>It is drawn over the finished window, without a camera.</summary>
    internal bool IsOverlay => renderMode == CanvasMode.Overlay || renderMode == CanvasMode.Camera && worldCamera is null;

    internal bool KeepsToPixels => pixelPerfect && renderMode != CanvasMode.World;

    /// <summary>One whose object is switched off hides its screens, unless another one has taken them over.</summary>
    static Camera? FindUICamera()
    {
        if (SceneObject.FindWithTag(UICamera)?.GetComponent<Camera>() is { } active)
            latestUICamera = active;
        return latestUICamera.Exists() ? latestUICamera : null;
    }

    /// <summary>Takes its place before the camera or in the window, as they are now.</summary>
    internal void Fit()
    {
        if (renderMode == CanvasMode.World)
            fitted = default;
        else if (worldCamera is { } camera)
            FitBefore(camera);
        else
            FitIntoWindow();
        if (density == pixelsPerUnit)
            return;
        density = pixelsPerUnit;
        Drawn.Remake();
    }

    internal override void OnMoved() => isMoved = true;

    public override void OnSizeChanged()
    {
        base.OnSizeChanged();
        isMoved = true;
    }

    /// <summary>What it was turned and scaled by to fill the view does not hold below another canvas.</summary>
    void GiveUpPlace()
    {
        if (fitted.Scale == 0f || !isActiveAndEnabled)
            return;
        fitted = default;
        transform.localRotation = Quaternion.identity;
        transform.localScale = Vector3.one;
    }

    /// <summary>The world is the window then, in pixels from its lower left corner.</summary>
    void FitIntoWindow()
    {
        var pixels = new Vector2(Screen.width, Screen.height);
        Place(pixels, pixels * 0.5f, Quaternion.identity, worldHeight: pixels.y);
    }

    void FitBefore(Camera camera)
    {
        Transform at = camera.transform;
        float height = camera.orthographic
            ? camera.orthographicSize * 2f
            : 2f * planeDistance * MathF.Tan(camera.fieldOfView * 0.5f * Mathf.Deg2Rad);
        Quaternion turn = at.rotation;
        Place(new(camera.pixelWidth, camera.pixelHeight), at.position + turn * Vector3.forward * planeDistance, turn, height);
    }

    void Place(Vector2 pixels, Vector3 place, Quaternion turn, float worldHeight)
    {
        float scale =
            referenceSize.x > 0f && referenceSize.y > 0f ? MathF.Min(pixels.x / referenceSize.x, pixels.y / referenceSize.y) : 1f;
        if (scale <= 0f || !isMoved && fitted.Equals((pixels, scale, place, turn, worldHeight)))
            return;
        fitted = (pixels, scale, place, turn, worldHeight);
        RectTransform own = rectTransform;
        own.pivot = new(0.5f, 0.5f);
        own.SetSizeWithCurrentAnchors(Axis.Horizontal, pixels.x / scale);
        own.SetSizeWithCurrentAnchors(Axis.Vertical, pixels.y / scale);
        own.SetPositionAndRotation(place, turn);
        float size = worldHeight * scale / pixels.y;
        Vector3 above = own.parent is { } parent ? parent.lossyScale : Vector3.one;
        // Below something that was shrunk to nothing it is not seen in any size.
        if (above.x * above.y * above.z != 0f)
            own.localScale = new(size / above.x, size / above.y, size / above.z);
        // Only who has been asked for its place tells of the next move.
        _ = own.World;
        isMoved = false;
    }
}
