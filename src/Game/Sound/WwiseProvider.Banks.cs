using Engine;

namespace AK.Wwise;

// Banks are held while their events can sound, and some time longer.
partial class WwiseProvider
{
    readonly Dictionary<string, WwiseBankLoadedItem> m_loadedBankItems = [];

    /// <summary>Seconds on a clock that nobody sets back.</summary>
    internal Func<double> Clock { get; set; } = () => Time.realtimeSinceStartup;

    public bool IsLoadedBank(string name) => !string.IsNullOrEmpty(name) && m_loadedBankItems.ContainsKey(name);

    public bool LoadSoundBank(string name)
    {
        if (!IsLoadedBank(name))
            AkBankManager.LoadBank(name, false, false);
        return true;
    }

    /// <summary>The first bank has what all share, and stays.</summary>
    public void UnLoadSoundBank(string name)
    {
        if (IsLoadedBank(name) && name != InitBank)
            AkBankManager.UnloadBank(name);
    }

    /// <summary>Holds banks: until <see cref="DecBanksRef"/>, or for the length of an event and a while longer.</summary>
    public void IncBanksRef(IEnumerable<string> banks, bool byReference, float duration = 0f)
    {
        foreach (string bank in banks)
        {
            if (!m_loadedBankItems.TryGetValue(bank, out var item))
                m_loadedBankItems[bank] = item = new();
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
        if (!IsInit)
            return;
        double now = Clock();
        foreach (var (bank, item) in m_loadedBankItems)
            if (item.IsDead(now))
            {
                UnLoadSoundBank(bank);
                m_loadedBankItems.Remove(bank);
            }
    }

    /// <summary>Who needs a bank.</summary>
    sealed class WwiseBankLoadedItem
    {
        /// <summary>Seconds that a bank stays after it was needed, because it often is again.</summary>
        const double DelayTime = 120;

        /// <summary>When a hold ends; null for none.</summary>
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

        void HoldUntil(double time) => m_outTime = Math.Max(time, m_outTime ?? time);
    }
}
