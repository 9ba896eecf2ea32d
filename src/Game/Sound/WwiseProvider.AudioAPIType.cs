using Engine;

namespace AK.Wwise;

partial class WwiseProvider
{
    /// <summary>Specifies how a timeline or a component plays an event.</summary>
    [ScriptApi]
    public enum AudioAPIType
    {
        PlaySound = 0,
        PlayMusic = 1,
        PlayVoice = 2,
    }
}
