using Engine;

namespace AK.Wwise;

partial class WwiseProvider
{
    /// <summary>Which of the three ways of playing something a sound in a timeline or a component takes.</summary>
    [ScriptApi]
    public enum AudioAPIType
    {
        PlaySound = 0,
        PlayMusic = 1,
        PlayVoice = 2,
    }
}
