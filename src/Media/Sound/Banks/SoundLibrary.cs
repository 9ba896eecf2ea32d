namespace Engine.Sound;

/// <summary>
/// The loaded banks and their content by name. If several banks define the same name, the definition of the bank that was loaded
/// first is used.
/// </summary>
static class SoundLibrary
{
    static readonly Dictionary<string, PackedBank> banks = [];
    static readonly Dictionary<uint, SoundEvent> events = [];
    static readonly Dictionary<string, (SoundNode Node, PackedBank Bank)> sounds = [];
    static readonly Dictionary<string, SoundBus> buses = [];
    static readonly Dictionary<string, SoundParameter> parameters = [];
    static readonly Dictionary<string, SoundGroup> states = [];
    static readonly Dictionary<string, SoundGroup> switches = [];

    /// <summary>The banks that could not be loaded. They may exist in another language.</summary>
    static readonly HashSet<string> missingBanks = [];

    /// <summary>Gets the language of localized banks.</summary>
    public static string Language { get; private set; } = "";

    public static bool IsLoaded(string bank) => banks.ContainsKey(bank);

    /// <summary>Returns whether a bank is still being downloaded. The call starts the download if necessary.</summary>
    public static bool IsDownloading(string name) => !banks.ContainsKey(name) && GetPaths(name).Any(Resources.IsDownloadingAt);

    /// <summary>Loads a bank. Returns false if it does not exist or has not been downloaded yet.</summary>
    public static bool Load(string name)
    {
        if (banks.ContainsKey(name))
            return true;
        if (Resources.LoadFirst(GetPaths(name), typeof(PackedBank)) is not PackedBank bank)
        {
            missingBanks.Add(name);
            return false;
        }
        Add(name, bank);
        return true;
    }

    /// <summary>Returns the possible paths of a bank. The localized version takes precedence.</summary>
    static string[] GetPaths(string name) =>
        [
            $"{PackedBank.BankDirectory}{Language}/{name}{PackedBank.Extension}",
            $"{PackedBank.BankDirectory}{name}{PackedBank.Extension}",
        ];

    public static void Add(string getName, PackedBank bank)
    {
        banks[getName] = bank;
        missingBanks.Remove(getName);
        AddDefinitions(bank);
    }

    static void AddDefinitions(PackedBank bank)
    {
        SoundBank content = bank.Content;
        foreach (SoundEvent e in content.events)
            events.TryAdd(SoundEvent.GetId(e.name), e);
        foreach (SoundNode sound in content.sounds)
            sounds.TryAdd(sound.name, (sound, bank));
        Add(buses, content.buses, bus => bus.name);
        Add(parameters, content.parameters, parameter => parameter.name);
        Add(states, content.states, group => group.name);
        Add(switches, content.switches, group => group.name);
    }

    /// <summary>Unloads a bank. Sounds that are playing continue.</summary>
    public static void Unload(string name)
    {
        missingBanks.Remove(name);
        if (!banks.Remove(name, out var bank))
            return;
        SoundBank content = bank.Content;
        foreach (SoundEvent e in content.events)
            Remove(events, SoundEvent.GetId(e.name), e);
        foreach (SoundNode sound in content.sounds)
            Remove(sounds, sound.name, (sound, bank));
        foreach (SoundBus bus in content.buses)
            Remove(buses, bus.name, bus);
        foreach (SoundParameter parameter in content.parameters)
            Remove(parameters, parameter.name, parameter);
        foreach (SoundGroup group in content.states)
            Remove(states, group.name, group);
        foreach (SoundGroup group in content.switches)
            Remove(switches, group.name, group);
        // Restore definitions of the remaining banks that the unloaded bank had overridden.
        foreach (PackedBank remainingBank in banks.Values)
            AddDefinitions(remainingBank);
    }

    /// <summary>
    /// Sets the language and reloads the localized banks. Banks that could not be loaded before are tried again.
    /// </summary>
    public static void SetLanguage(string language)
    {
        if (Language == language)
            return;
        Language = language;
        var localizedBanks = banks.Where(bank => bank.Value.Content.isLocalized).Select(bank => bank.Key);
        foreach (string name in localizedBanks.Concat(missingBanks).ToArray())
        {
            Unload(name);
            Load(name);
        }
    }

    public static void Clear()
    {
        foreach (string name in banks.Keys.Concat(missingBanks).ToArray())
            Unload(name);
    }

    public static SoundEvent? FindEvent(uint id) => events.GetValueOrDefault(id);

    public static (SoundNode Node, PackedBank Bank)? FindSound(string name) =>
        sounds.TryGetValue(name, out var sound) ? sound : null;

    public static SoundBus? FindBus(string name) => buses.GetValueOrDefault(name);

    public static SoundParameter? FindParameter(string name) => parameters.GetValueOrDefault(name);

    public static SoundGroup? FindStateGroup(string name) => states.GetValueOrDefault(name);

    public static SoundGroup? FindSwitchGroup(string name) => switches.GetValueOrDefault(name);

    static void Add<T>(Dictionary<string, T> target, List<T> items, Func<T, string> getName)
    {
        foreach (var item in items)
            target.TryAdd(getName(item), item);
    }

    static void Remove<TKey, T>(Dictionary<TKey, T> target, TKey key, T item)
        where TKey : notnull
    {
        if (target.TryGetValue(key, out var existing) && Equals(existing, item))
            target.Remove(key);
    }
}
