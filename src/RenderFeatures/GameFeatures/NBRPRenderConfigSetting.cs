using Engine;

namespace NimbraRenderer;

/// <summary>What scripts say to the features of the game beside all volumes.</summary>
[ScriptApi]
public static class NBRPRenderConfigSetting
{
    // Where fog closes in. While nobody changes it, these are the values of the volumes.
    public static float m_sFogDepthStart = 35f;
    public static float m_sFogDepthRange = 100f;
    public static bool m_sIsModifyFogValue;

    public static float fogDepthStart => m_sFogDepthStart;
    public static float fogDepthRange => m_sFogDepthRange;
    public static bool isModifyFogValue => m_sIsModifyFogValue;

    public static void SetFogDepthStart(float value) => m_sFogDepthStart = value;

    public static void SetFogDepthRange(float value) => m_sFogDepthRange = value;

    public static void SetIsModifyFogValue(bool value) => m_sIsModifyFogValue = value;
}
