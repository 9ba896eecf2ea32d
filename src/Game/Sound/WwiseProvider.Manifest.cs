using Engine;
using static AK.Wwise.WwiseBanksManifestAsset;

namespace AK.Wwise;

// Lookup tables for the content of the manifest.
partial class WwiseProvider
{
    Dictionary<string, WwiseAkEvent> m_eventDictionary = [];
    Dictionary<string, bool> m_soundBankLocalizedInfoDictionary = [];
    Dictionary<string, string> m_streamedFileInfos = [];
    Dictionary<string, HashSet<string>> m_switchGroupDictionary = [];
    Dictionary<string, HashSet<string>> m_stateGroupDictionary = [];
    HashSet<string> m_rtpcHashSet = [];
    Dictionary<uint, string> m_eventIDToNameDictionary = [];

    /// <summary>The unknown parameters that were already logged.</summary>
    readonly HashSet<string> m_invalidRTPCAlreadyLog = [];

    /// <summary>Gets the names of streamed sounds by file ID.</summary>
    public IReadOnlyDictionary<string, string> StreamedFileInfos => m_streamedFileInfos;

    public bool LoadWwiseBanksManifest(WwiseBanksManifestAsset? manifest)
    {
        if (!manifest.Exists())
        {
            WwiseHelper.PrintLogError("WwiseProvider: 错误: WwiseBanksManifestAsset为空, 无法读取.");
            return false;
        }
        CreateEventDictionary(manifest);
        m_streamedFileInfos = [];
        foreach (WwiseStreamedFileInfo file in manifest.StreamedFileInfos)
            m_streamedFileInfos.TryAdd(file.FileID, file.AudioSampleFileName);
        m_switchGroupDictionary = CreateGroups(manifest.SwitchGroups, group => (group.GroupName, group.ValueNames));
        m_stateGroupDictionary = CreateGroups(manifest.StateGroups, group => (group.GroupName, group.ValueNames));
        m_rtpcHashSet = [.. manifest.RTPCs];
        return true;
    }

    /// <summary>Returns the manifest entry of an event, or null if the event is unknown.</summary>
    public WwiseAkEvent? GetEventDependencyInfo(string eventName) =>
        IsEventValid(eventName) ? m_eventDictionary[eventName] : null;

    public string GetEventNameFromID(uint eventID) => IsInit ? m_eventIDToNameDictionary.GetValueOrDefault(eventID, "") : "";

    /// <summary>
    /// Creates the lookup table of events. An event that is in several banks needs all of them. If different events have the same
    /// name, the first one is used.
    /// </summary>
    void CreateEventDictionary(WwiseBanksManifestAsset manifest)
    {
        m_eventDictionary = [];
        m_eventIDToNameDictionary = [];
        m_soundBankLocalizedInfoDictionary = [];
        foreach (WwiseAkBank bank in manifest.SoundBankList)
        {
            m_soundBankLocalizedInfoDictionary.TryAdd(bank.SoundBankName, bank.isLocalized);
            foreach (WwiseAkEvent record in bank.EventList)
            {
                record.SoundBankList.Add(bank.SoundBankName);
                m_eventDictionary.TryAdd(record.Name, record);
                m_eventIDToNameDictionary.TryAdd(record.ID, record.Name);
            }
        }
    }

    static Dictionary<string, HashSet<string>> CreateGroups<T>(List<T> groups, Func<T, (string Name, List<string> Values)> read)
    {
        var made = new Dictionary<string, HashSet<string>>();
        foreach (T group in groups)
        {
            var (name, values) = read(group);
            if (!made.TryGetValue(name, out var known))
                made[name] = known = [];
            known.UnionWith(values);
        }
        return made;
    }
}
