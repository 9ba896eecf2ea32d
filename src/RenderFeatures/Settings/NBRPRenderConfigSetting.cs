using Engine;

namespace NimbraRenderer;

/// <summary>A mask of the fog of war, or none where all is seen, and the rectangle of the world that it covers.</summary>
public delegate Texture2D? OnSetFogTexture(out float ominX, out float ominZ, out float omaxX, out float omaxZ);

/// <summary>A picture that is laid over the ground for whoever works on the game, and the rectangle of the world that it covers.</summary>
public delegate Texture? OnSetDebugTexture(out float ominX, out float ominZ, out float omaxX, out float omaxZ);

/// <summary>Through these switches scripts and the world talk to the effects on the picture.</summary>
[ScriptApi]
public static class NBRPRenderConfigSetting
{
    const float Outline = 0.1f;

    /// <summary>Asked in every frame by <see cref="DRenderFeatureUberPostEffect"/>, as the other one.</summary>
    public static OnSetFogTexture? SetFogTexture;
    public static OnSetDebugTexture? SetDebugTexture;

    // Kept for scripts.
    public static Color m_sOutlineColor = Color.red;
    public static float m_sOutlineAngle = Outline;
    public static float m_sOutlineAlpha = Outline;

    public static bool enableWarFogPass { get; private set; }
    public static bool enableWarFogOutlinePass { get; private set; }
    public static bool enableOutlineForestPass { get; private set; }
    public static bool isCameraStatic { get; private set; }

    /// <summary>Where the fog begins, and how far it takes to its full density, in the place of what the weather says.</summary>
    public static bool isModifyFogValue { get; private set; }
    public static float fogDepthStart { get; private set; } = 35f;
    public static float fogDepthRange { get; private set; } = 100f;

    /// <summary>Switches the outlines off. The fog stays as it is.</summary>
    public static void Reset()
    {
        enableWarFogOutlinePass = enableOutlineForestPass = isCameraStatic = false;
        m_sOutlineColor = Color.red;
        m_sOutlineAngle = m_sOutlineAlpha = Outline;
    }

    public static void SetEnableWarFogPass(bool value) => enableWarFogPass = value;

    /// <summary>There are outlines only where there is fog.</summary>
    public static void SetEnableWarFogOutlinePass(bool enable) => enableWarFogOutlinePass = enable && enableWarFogPass;

    public static void SetEnableOutlineForestPass(bool value) => enableOutlineForestPass = value;

    public static void SetFogDepthStart(float value) => fogDepthStart = value;

    public static void SetFogDepthRange(float value) => fogDepthRange = value;

    public static void SetIsModifyFogValue(bool value) => isModifyFogValue = value;

    public static void SetIsCameraStatic(bool value) => isCameraStatic = value;

    /// <summary>Makes a camera one of those that show the UI.</summary>
    public static void SetCameraRenderType(Camera camera, CameraRenderType value)
    {
        var own = camera.GetOrAddComponent<NimbraAdditionalCameraData>();
        own.renderType = value;
        own.cullingLayerMask = LayerMask.GetMask("UI");
    }
}
