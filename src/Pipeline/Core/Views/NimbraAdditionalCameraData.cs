using Engine;

namespace NimbraRenderer;

public enum CameraRenderType
{
    Base = 0,
    Overlay = 1,
}

/// <summary>What a camera says to this pipeline beyond what every camera says: a component beside the camera.</summary>
[ScriptApi]
public sealed partial class NimbraAdditionalCameraData : Component
{
    [Stored]
    readonly List<Camera?> m_Cameras = [];

    [Stored]
    readonly bool m_ClearDepth = true;

    /// <summary>One without a camera, to read from it what a new component says.</summary>
    public static NimbraAdditionalCameraData defaultAdditionalCameraData => field ??= new();

    public float version => 2f;

    /// <summary>The camera on the same object.</summary>
    public Camera? camera => field.Exists() ? field : field = sceneObject?.GetComponent<Camera>();

    /// <summary>The camera's picture has shadows, of the sun and of lamps.</summary>
    [Stored("m_RenderShadows")]
    public bool renderShadows { get; set; } = true;

    [Stored("m_CameraType")]
    public CameraRenderType renderType { get; set; }

    /// <summary>The camera's place in the list of configurations; -1 leaves the choice to the pipeline.</summary>
    [Stored("m_RenderConfigIndex")]
    public int renderConfigIndex { get; set; } = -1;

    /// <summary>The layers of the volumes that count for the camera.</summary>
    [Stored("m_VolumeLayerMask")]
    public LayerMask volumeLayerMask { get; set; } = LayerMask.All;

    [Stored("m_VolumeTrigger")]
    public Transform? volumeTrigger { get; set; }

    /// <summary>
    /// The layers whose objects are drawn, of those that the camera sees. See-through objects of the others are left out only where
    /// <see cref="DRenderFeatureFowardDrawObject"/> draws.
    /// </summary>
    [Stored("m_CullingLayerMask")]
    public LayerMask cullingLayerMask { get; set; } = LayerMask.All;

    [Stored("m_RenderPostProcessing")]
    public bool renderPostProcessing { get; set; } = true;

    public bool clearDepth => m_ClearDepth;

    /// <summary>Keeps the picture of the scene while the camera stands still, and only draws the UI anew.</summary>
    [Stored("m_UseStaticBackground")]
    public bool useStaticBackground { get; set; }

    [Stored("m_BackgroundType")]
    public BackgroundType backgroundType { get; set; }

    [Stored("m_BackgroundColor")]
    public Color backgroundColor { get; set; } = Color.black;

    /// <summary>The pipeline's default among its configurations.</summary>
    public int renderConfig => NimbraRenderPipelineAsset.nimbraAsset?.defaultRenderConfigIndex ?? 0;

    /// <summary>Notes a configuration for a camera. Cameras follow <see cref="renderConfigIndex"/> alone.</summary>
    public void SetRenderConfig(int instanceId, int index) =>
        NimbraRenderPipelineAsset.m_sCameraRenderConfig[instanceId] = Math.Max(index, 0);

    /// <summary>Forgets the cameras of the stack that exist no more.</summary>
    public void UpdateCameraStack()
    {
        int removed = m_Cameras.RemoveAll(static camera => !camera.Exists());
        if (removed == 0)
            return;
        string several = removed > 1 ? "s" : "";
        Debug.LogWarning(
            $"{name}: {removed} camera overlay{several} no longer exists and will be removed from the camera stack."
        );
    }

    public override void OnDisable() => RemoveView();

    public override void OnDestroy() => RemoveView();

    void RemoveView()
    {
        if (camera is { } rendered)
            NimbraRenderPipelineAsset.nimbraAsset?.Pipeline?.RemoveRenderViewByCameraStatus(rendered.GetInstanceID());
    }
}

public static class CameraTypeUtility
{
    public static string GetName(CameraRenderType type) => (Enum.IsDefined(type) ? type : CameraRenderType.Base).ToString();
}
