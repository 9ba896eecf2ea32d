using Engine;

namespace NimbraRenderer;

/// <summary>
/// Returns the mask of the fog of war and the area of the world that it covers. The mask is null if the fog is disabled or
/// everything is visible.
/// </summary>
public delegate Texture2D? OnSetFogTexture(out float ominX, out float ominZ, out float omaxX, out float omaxZ);

/// <summary>
/// Returns a debug texture that is drawn over the terrain, and the area of the world that it covers. The texture is null if there
/// is none.
/// </summary>
public delegate Texture? OnSetDebugTexture(out float ominX, out float ominZ, out float omaxX, out float omaxZ);

/// <summary>Settings with which scripts and the game world control the post effects.</summary>
[ScriptApi]
public static class NBRPRenderConfigSetting
{
    const float DefaultOutline = 0.1f;

    /// <summary>
    /// The callback that provides the mask of the fog of war. <see cref="DRenderFeatureUberPostEffect"/> invokes it in each
    /// frame while <see cref="Engine.Rendering.WarFog"/> is active.
    /// </summary>
    public static OnSetFogTexture? SetFogTexture;

    /// <summary>
    /// The callback that provides the debug texture. <see cref="DRenderFeatureUberPostEffect"/> invokes it in each frame.
    /// </summary>
    public static OnSetDebugTexture? SetDebugTexture;

    // These values have no effect and only exist for scripts.
    public static Color m_sOutlineColor = Color.red;
    public static float m_sOutlineAngle = DefaultOutline;
    public static float m_sOutlineAlpha = DefaultOutline;

    public static bool enableWarFogPass { get; private set; }
    public static bool enableWarFogOutlinePass { get; private set; }
    public static bool enableOutlineForestPass { get; private set; }
    public static bool isCameraStatic { get; private set; }

    /// <summary>
    /// Gets whether <see cref="fogDepthStart"/> and <see cref="fogDepthRange"/> override the fog distances of the weather.
    /// </summary>
    public static bool isModifyFogValue { get; private set; }
    public static float fogDepthStart { get; private set; } = 35f;
    public static float fogDepthRange { get; private set; } = 100f;

    /// <summary>
    /// Resets the outline settings and <see cref="isCameraStatic"/>, which have no effect on rendering. The fog settings are
    /// not changed.
    /// </summary>
    public static void Reset()
    {
        enableWarFogOutlinePass = enableOutlineForestPass = isCameraStatic = false;
        m_sOutlineColor = Color.red;
        m_sOutlineAngle = m_sOutlineAlpha = DefaultOutline;
    }

    public static void SetEnableWarFogPass(bool value) => enableWarFogPass = value;

    /// <summary>
    /// Sets <see cref="enableWarFogOutlinePass"/>. True is ignored while <see cref="enableWarFogPass"/> is false. The value has
    /// no effect on rendering.
    /// </summary>
    public static void SetEnableWarFogOutlinePass(bool enable) => enableWarFogOutlinePass = enable && enableWarFogPass;

    public static void SetEnableOutlineForestPass(bool value) => enableOutlineForestPass = value;

    public static void SetFogDepthStart(float value) => fogDepthStart = value;

    public static void SetFogDepthRange(float value) => fogDepthRange = value;

    public static void SetIsModifyFogValue(bool value) => isModifyFogValue = value;

    public static void SetIsCameraStatic(bool value) => isCameraStatic = value;

    /// <summary>Sets the render type of a camera and restricts it to the layer "UI".</summary>
    public static void SetCameraRenderType(Camera camera, CameraRenderType value)
    {
        var additionalData = camera.GetOrAddComponent<NimbraAdditionalCameraData>();
        additionalData.renderType = value;
        additionalData.cullingLayerMask = LayerMask.GetMask("UI");
    }
}
