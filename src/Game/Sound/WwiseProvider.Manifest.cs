using Engine;
using static AK.Wwise.WwiseBanksManifestAsset;

namespace AK.Wwise;

// Lookup tables for the content of the manifest.
partial class WwiseProvider
{
    Dictionary<string, WwiseAkEvent> events = [];
    Dictionary<string, bool> isBankLocalized = [];
    Dictionary<string, string> streamedFileInfos = [];
    Dictionary<string, HashSet<string>> switchGroups = [];
    Dictionary<string, HashSet<string>> stateGroups = [];
    HashSet<string> rtpcNames = [];
    Dictionary<uint, string> eventNames = [];

    /// <summary>The unknown parameters that were already logged.</summary>
    readonly HashSet<string> loggedInvalidRtpcs = [];

    /// <summary>Gets the names of streamed sounds by file ID.</summary>
    public IReadOnlyDictionary<string, string> StreamedFileInfos => streamedFileInfos;

    public bool LoadWwiseBanksManifest(WwiseBanksManifestAsset? manifest)
    {
        if (!manifest.Exists())
        {
            WwiseHelper.PrintLogError("WwiseProvider: 错误: WwiseBanksManifestAsset为空, 无法读取.");
            return false;
        }
        CreateEventDictionary(manifest);
        streamedFileInfos = [];
        foreach (WwiseStreamedFileInfo file in manifest.StreamedFileInfos)
            streamedFileInfos.TryAdd(file.FileID, file.AudioSampleFileName);
        switchGroups = CreateGroups(manifest.SwitchGroups, group => (group.GroupName, group.ValueNames));
        stateGroups = CreateGroups(manifest.StateGroups, group => (group.GroupName, group.ValueNames));
        rtpcNames = [.. manifest.RTPCs];
        return true;
    }

    /// <summary>Returns the manifest entry of an event, or null if the event is unknown.</summary>
    public WwiseAkEvent? GetEventDependencyInfo(string eventName) => IsEventValid(eventName) ? events[eventName] : null;

    public string GetEventNameFromID(uint eventID) => IsInit ? eventNames.GetValueOrDefault(eventID, "") : "";

    /// <summary>
    /// Creates the lookup tables of the events. The bank that contains an event is added to the banks that the event needs. If
    /// several events have the same name, the first one is used.
    /// </summary>
    void CreateEventDictionary(WwiseBanksManifestAsset manifest)
    {
        events = [];
        eventNames = [];
        isBankLocalized = [];
        foreach (WwiseAkBank bank in manifest.SoundBankList)
        {
            isBankLocalized.TryAdd(bank.SoundBankName, bank.isLocalized);
            foreach (WwiseAkEvent record in bank.EventList)
            {
                record.SoundBankList.Add(bank.SoundBankName);
                events.TryAdd(record.Name, record);
                eventNames.TryAdd(record.ID, record.Name);
            }
        }
    }

    static Dictionary<string, HashSet<string>> CreateGroups<T>(
        List<T> groups,
        Func<T, (string Name, List<string> Values)> getGroup
    )
    {
        var result = new Dictionary<string, HashSet<string>>();
        foreach (T group in groups)
        {
            var (name, values) = getGroup(group);
            if (!result.TryGetValue(name, out var allValues))
                result[name] = allValues = [];
            allValues.UnionWith(values);
        }
        return result;
    }
}
