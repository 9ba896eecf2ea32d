using Engine;

namespace AK.Wwise;

// Sound banks. A bank stays loaded while its events are playing, and for some time afterwards.
partial class WwiseProvider
{
    /// <summary>Unused records, which are reused.</summary>
    readonly List<WwiseBankLoadedItem> m_cachedLoadedBankItems = [];
    readonly List<string> m_removeLoadedBankItems = [];
    readonly Dictionary<string, WwiseBankLoadedItem> m_loadedBankItems = [];
    bool m_isInitBankComing;

    /// <summary>Gets or sets the clock in seconds. It must not be affected by changes of the system time.</summary>
    internal Func<double> Clock { get; set; } = () => Time.realtimeSinceStartup;

    public bool IsLoadedBank(string name) => !string.IsNullOrEmpty(name) && m_loadedBankItems.ContainsKey(name);

    public bool LoadSoundBank(string name)
    {
        if (!IsLoadedBank(name))
            AkBankManager.LoadBank(name, false, false);
        return true;
    }

    /// <summary>Loads the initial bank. While the bank is being downloaded, each posted event tries to load it again.</summary>
    void LoadInitBank()
    {
        LoadSoundBank(InitBank);
        m_isInitBankComing = AkBankManager.IsComing(InitBank);
    }

    /// <summary>Unloads a bank. The initial bank is never unloaded, because all other banks need it.</summary>
    public void UnLoadSoundBank(string name)
    {
        if (IsLoadedBank(name) && name != InitBank)
            AkBankManager.UnloadBank(name);
    }

    /// <summary>
    /// Keeps banks loaded, either until <see cref="DecBanksRef"/> is called or for the duration of an event. In both cases, the
    /// banks stay loaded for some time afterwards.
    /// </summary>
    public void IncBanksRef(IEnumerable<string> banks, bool byReference, float duration = 0f)
    {
        foreach (string bank in banks)
        {
            if (!m_loadedBankItems.TryGetValue(bank, out var item))
                m_loadedBankItems[bank] = item = AllocCachedBankItem();
            item.AddRef(byReference, Clock(), duration);
        }
    }

    public void DecBanksRef(IEnumerable<string> banks)
    {
        foreach (string bank in banks)
            if (m_loadedBankItems.TryGetValue(bank, out var item))
                item.DecRef(Clock());
    }

    public void Tick()
    {
        if (IsInit)
            TickForBankItem();
    }

    void TickForBankItem()
    {
        if (m_loadedBankItems.Count == 0)
            return;
        double now = Clock();
        m_removeLoadedBankItems.Clear();
        foreach (var (bank, item) in m_loadedBankItems)
        {
            if (!item.IsDead(now))
                continue;
            m_removeLoadedBankItems.Add(bank);
            UnLoadSoundBank(bank);
            item.Reset();
            m_cachedLoadedBankItems.Add(item);
        }
        foreach (string bank in m_removeLoadedBankItems)
            m_loadedBankItems.Remove(bank);
    }

    WwiseBankLoadedItem AllocCachedBankItem()
    {
        if (m_cachedLoadedBankItems.Count == 0)
            return new();
        WwiseBankLoadedItem item = m_cachedLoadedBankItems[^1];
        m_cachedLoadedBankItems.RemoveAt(m_cachedLoadedBankItems.Count - 1);
        return item;
    }

    void DecBanksRefCallback(object? cookie, AkCallbackType type, AkCallbackInfo? information)
    {
        if (
            type == AkCallbackType.AK_EndOfEvent
            && information is AkEventCallbackInfo ended
            && GetEventDependencyInfo(GetEventNameFromID(ended.eventID)) is { } record
        )
            DecBanksRef(record.SoundBankList);
    }

    /// <summary>Counts the uses of a sound bank.</summary>
    sealed class WwiseBankLoadedItem
    {
        /// <summary>The time in seconds for which an unused bank stays loaded, because it is often needed again.</summary>
        const double DelayTime = 120;

        /// <summary>The time until which the bank is kept, or null if it is not used for a limited time.</summary>
        double? m_outTime;
        int m_refCount;

        public void AddRef(bool byReference, double now, float duration)
        {
            if (byReference)
                m_refCount++;
            else
                HoldUntil(now + duration + DelayTime);
        }

        public void DecRef(double now)
        {
            if (m_refCount > 0 && --m_refCount == 0)
                HoldUntil(now + DelayTime);
        }

        public bool IsDead(double now) => m_refCount == 0 && m_outTime < now;

        public void Reset() => (m_refCount, m_outTime) = (0, null);

        void HoldUntil(double time) => m_outTime = Math.Max(time, m_outTime ?? time);
    }
}
