using Engine;

namespace NimbraRenderer;

public enum CameraRenderType
{
    Base = 0,
    Overlay = 1,
}

/// <summary>Additional camera settings for this render pipeline. Add this component to the object of the camera.</summary>
[ScriptApi]
public sealed partial class NimbraAdditionalCameraData : Component
{
    [Stored]
    readonly List<Camera?> m_Cameras = [];

    [Stored]
    readonly bool m_ClearDepth = true;

    /// <summary>Gets an instance without a camera that has the default settings.</summary>
    public static NimbraAdditionalCameraData defaultAdditionalCameraData => field ??= new();

    public float version => 2f;

    /// <summary>Gets the camera on the same object, or null.</summary>
    public Camera? camera => field.Exists() ? field : field = sceneObject?.GetComponent<Camera>();

    /// <summary>Gets or sets whether lights cast shadows in the frames of the camera.</summary>
    [Stored("m_RenderShadows")]
    public bool renderShadows { get; set; } = true;

    [Stored("m_CameraType")]
    public CameraRenderType renderType { get; set; }

    /// <summary>Gets or sets the index of the render configuration. -1 selects the first one.</summary>
    [Stored("m_RenderConfigIndex")]
    public int renderConfigIndex { get; set; } = -1;

    /// <summary>Gets or sets the layers of the volumes that affect the camera.</summary>
    [Stored("m_VolumeLayerMask")]
    public LayerMask volumeLayerMask { get; set; } = LayerMask.All;

    [Stored("m_VolumeTrigger")]
    public Transform? volumeTrigger { get; set; }

    /// <summary>
    /// Gets or sets the layers whose objects are drawn. The camera's culling mask must contain these layers, too. For
    /// transparent objects, only <see cref="DRenderFeatureFowardDrawObject"/> respects this mask.
    /// </summary>
    [Stored("m_CullingLayerMask")]
    public LayerMask cullingLayerMask { get; set; } = LayerMask.All;

    [Stored("m_RenderPostProcessing")]
    public bool renderPostProcessing { get; set; } = true;

    public bool clearDepth => m_ClearDepth;

    /// <summary>
    /// Gets or sets whether a frame is stored and then displayed instead of rendering the scene again. The UI is still drawn in
    /// each frame. Only set this while the camera and the scene are static. Requires the tag "MainCamera".
    /// </summary>
    [Stored("m_UseStaticBackground")]
    public bool useStaticBackground { get; set; }

    [Stored("m_BackgroundType")]
    public BackgroundType backgroundType { get; set; }

    [Stored("m_BackgroundColor")]
    public Color backgroundColor { get; set; } = Color.black;

    /// <summary>Gets the index of the pipeline's default render configuration.</summary>
    public int renderConfig => NimbraRenderPipelineAsset.nimbraAsset?.defaultRenderConfigIndex ?? 0;

    /// <summary>
    /// Stores a configuration index for a camera. This has no effect on rendering: cameras only use
    /// <see cref="renderConfigIndex"/>.
    /// </summary>
    public void SetRenderConfig(int instanceId, int index) =>
        NimbraRenderPipelineAsset.m_sCameraRenderConfig[instanceId] = Math.Max(index, 0);

    /// <summary>Removes destroyed cameras from the camera stack.</summary>
    public void UpdateCameraStack()
    {
        int removedCount = m_Cameras.RemoveAll(static camera => !camera.Exists());
        if (removedCount == 0)
            return;
        string pluralSuffix = removedCount > 1 ? "s" : "";
        Debug.LogWarning(
            $"{name}: {removedCount} camera overlay{pluralSuffix} no longer exists and will be removed from the camera stack."
        );
    }

    public override void OnDisable() => RemoveView();

    public override void OnDestroy() => RemoveView();

    void RemoveView()
    {
        if (camera is { } renderedCamera)
            NimbraRenderPipelineAsset.nimbraAsset?.Pipeline?.RemoveRenderViewByCameraStatus(renderedCamera.GetInstanceID());
    }
}

public static class CameraTypeUtility
{
    public static string GetName(CameraRenderType type) => (Enum.IsDefined(type) ? type : CameraRenderType.Base).ToString();
}
