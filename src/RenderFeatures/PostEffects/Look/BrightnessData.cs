using Engine;

namespace NimbraRenderer;

/// <summary>The brightness that the player has chosen.</summary>
[ScriptApi]
public static class BrightnessData
{
    public static float brightness = 1f;

    public static void SetBrightness(float brightness) => BrightnessData.brightness = brightness;
}
