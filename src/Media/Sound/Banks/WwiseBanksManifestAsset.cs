using Engine;

namespace AK.Wwise;

/// <summary>
/// What there is in all banks, so that the game knows it without loading them: events with their lengths and the banks that they need,
/// groups and parameters. The packer writes it.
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

        /// <summary>In seconds; of several possible sounds that of the longest.</summary>
        public float Duration;

        /// <summary>The banks that the event needs.</summary>
        public HashSet<string> SoundBankList = [];
    }

    [ScriptApi]
    public enum DurationTypeEnum
    {
        OneShot = 0,
        Infinite = 1,
    }

    /// <summary>A file that is read while it plays.</summary>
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
