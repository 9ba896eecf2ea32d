using Engine;

namespace AK.Wwise;

/// <summary>
/// Lists the content of all banks, so that it is known without loading them: events with their durations and required banks,
/// groups and parameters. The asset packer creates the file.
/// </summary>
[ScriptApi]
public sealed class WwiseBanksManifestAsset : SettingsAsset
{
    public List<WwiseAkBank> SoundBankList = [];
    public List<WwiseStreamedFileInfo> StreamedFileInfos = [];
    public List<WwiseAkSwitch> SwitchGroups = [];
    public List<WwiseAkState> StateGroups = [];
    public List<string> RTPCs = [];

    public static string WwiseBanksManifestAssetPath => "Assets/Content/Wwise/ScriptableObjects/WwiseBanksManifestAsset.asset";

    [ScriptApi]
    [Stored]
    public sealed class WwiseAkBank
    {
        public string SoundBankName = "";
        public bool isLocalized;
        public List<WwiseAkEvent> EventList = [];
    }

    [ScriptApi]
    [Stored]
    public sealed class WwiseAkEvent
    {
        public uint ID;
        public string Name = "";
        public DurationTypeEnum DurationType;

        /// <summary>The duration in seconds. If the event can play different sounds, this is the longest duration.</summary>
        public float Duration;

        /// <summary>The names of the banks that the event needs.</summary>
        public HashSet<string> SoundBankList = [];
    }

    [ScriptApi]
    public enum DurationTypeEnum
    {
        OneShot = 0,
        Infinite = 1,
    }

    /// <summary>A sound file that is decoded while it is played.</summary>
    [ScriptApi]
    [Stored]
    public sealed class WwiseStreamedFileInfo
    {
        public string FileID = "";
        public string Language = "";
        public string AudioSampleFileName = "";
    }

    [ScriptApi]
    [Stored]
    public sealed class WwiseAkSwitch
    {
        public string GroupName = "";
        public List<string> ValueNames = [];
    }

    [ScriptApi]
    [Stored]
    public sealed class WwiseAkState
    {
        public string GroupName = "";
        public List<string> ValueNames = [];
    }
}
