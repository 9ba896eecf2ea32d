using Engine;

namespace AK.Wwise;

// Sound banks. A bank stays loaded while its events are playing, and for some time afterwards.
partial class WwiseProvider
{
    /// <summary>Unused records that are kept for reuse.</summary>
    readonly List<WwiseBankLoadedItem> pooledBankItems = [];
    readonly List<string> expiredBanks = [];
    readonly Dictionary<string, WwiseBankLoadedItem> loadedBankItems = [];
    bool isInitBankDownloading;

    /// <summary>
    /// Gets or sets the function that returns the current time in seconds. Changes of the system time must not affect it.
    /// </summary>
    internal Func<double> Clock { get; set; } = () => Time.realtimeSinceStartup;

    public bool IsLoadedBank(string name) => !string.IsNullOrEmpty(name) && loadedBankItems.ContainsKey(name);

    public bool LoadSoundBank(string name)
    {
        if (!IsLoadedBank(name))
            AkBankManager.LoadBank(name, false, false);
        return true;
    }

    /// <summary>Loads the initial bank. While the bank is being downloaded, each posted event tries to load it again.</summary>
    void LoadInitBank()
    {
        LoadSoundBank(InitBankName);
        isInitBankDownloading = AkBankManager.IsDownloading(InitBankName);
    }

    /// <summary>Unloads a bank. The initial bank is never unloaded, because all other banks need it.</summary>
    public void UnLoadSoundBank(string name)
    {
        if (IsLoadedBank(name) && name != InitBankName)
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
            if (!loadedBankItems.TryGetValue(bank, out var item))
                loadedBankItems[bank] = item = AllocCachedBankItem();
            item.AddRef(byReference, Clock(), duration);
        }
    }

    public void DecBanksRef(IEnumerable<string> banks)
    {
        foreach (string bank in banks)
            if (loadedBankItems.TryGetValue(bank, out var item))
                item.DecRef(Clock());
    }

    public void Tick()
    {
        if (IsInit)
            TickForBankItem();
    }

    void TickForBankItem()
    {
        if (loadedBankItems.Count == 0)
            return;
        double now = Clock();
        expiredBanks.Clear();
        foreach (var (bank, item) in loadedBankItems)
        {
            if (!item.IsDead(now))
                continue;
            expiredBanks.Add(bank);
            UnLoadSoundBank(bank);
            item.Reset();
            pooledBankItems.Add(item);
        }
        foreach (string bank in expiredBanks)
            loadedBankItems.Remove(bank);
    }

    WwiseBankLoadedItem AllocCachedBankItem()
    {
        if (pooledBankItems.Count == 0)
            return new();
        WwiseBankLoadedItem item = pooledBankItems[^1];
        pooledBankItems.RemoveAt(pooledBankItems.Count - 1);
        return item;
    }

    void DecBanksRefCallback(object? cookie, AkCallbackType type, AkCallbackInfo? information)
    {
        if (
            type == AkCallbackType.AK_EndOfEvent
            && information is AkEventCallbackInfo eventInfo
            && GetEventDependencyInfo(GetEventNameFromID(eventInfo.eventID)) is { } record
        )
            DecBanksRef(record.SoundBankList);
    }

    /// <summary>Counts the uses of a sound bank.</summary>
    sealed class WwiseBankLoadedItem
    {
        /// <summary>The time in seconds for which an unused bank stays loaded, because it is often needed again.</summary>
        const double DelayTime = 120;

        /// <summary>The time until which the bank is kept without references, or null if no such time was set.</summary>
        double? expirationTime;
        int refCount;

        public void AddRef(bool byReference, double now, float duration)
        {
            if (byReference)
                refCount++;
            else
                ExtendUntil(now + duration + DelayTime);
        }

        public void DecRef(double now)
        {
            if (refCount > 0 && --refCount == 0)
                ExtendUntil(now + DelayTime);
        }

        public bool IsDead(double now) => refCount == 0 && expirationTime < now;

        public void Reset() => (refCount, expirationTime) = (0, null);

        void ExtendUntil(double time) => expirationTime = Math.Max(time, expirationTime ?? time);
    }
}
