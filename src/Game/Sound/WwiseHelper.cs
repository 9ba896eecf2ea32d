using Engine;

namespace AK.Wwise;

/// <summary>The fixed names of the sounds.</summary>
[ScriptApi]
public static class WwiseHelper
{
    public static string UIDefaultOnClickSoundEventName => "UI_General_Button_Click_0";
}
