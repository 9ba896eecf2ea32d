using Engine;

namespace NimbraRenderer;

/// <summary>Stores the brightness that the player has selected.</summary>
[ScriptApi]
public static class BrightnessData
{
    public static float brightness = 1f;

    public static void SetBrightness(float brightness) => BrightnessData.brightness = brightness;
}
