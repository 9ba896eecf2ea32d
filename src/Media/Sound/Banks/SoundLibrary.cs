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
    static readonly HashSet<string> missing = [];

    /// <summary>Gets the language of localized banks.</summary>
    public static string Language { get; private set; } = "";

    public static bool IsLoaded(string bank) => banks.ContainsKey(bank);

    /// <summary>Returns whether a bank is still being downloaded. The call starts the download if necessary.</summary>
    public static bool IsComing(string name) => !banks.ContainsKey(name) && PlacesOf(name).Any(Resources.IsComingAt);

    /// <summary>Loads a bank. Returns false if it does not exist or has not been downloaded yet.</summary>
    public static bool Load(string name)
    {
        if (banks.ContainsKey(name))
            return true;
        if (Resources.LoadFirst(PlacesOf(name), typeof(PackedBank)) is not PackedBank bank)
        {
            missing.Add(name);
            return false;
        }
        Add(name, bank);
        return true;
    }

    /// <summary>Returns the possible paths of a bank. The localized version takes precedence.</summary>
    static string[] PlacesOf(string name) =>
        [$"{PackedBank.Folder}{Language}/{name}{PackedBank.Extension}", $"{PackedBank.Folder}{name}{PackedBank.Extension}"];

    public static void Add(string name, PackedBank bank)
    {
        banks[name] = bank;
        missing.Remove(name);
        Enter(bank);
    }

    static void Enter(PackedBank bank)
    {
        SoundBank content = bank.Content;
        foreach (SoundEvent e in content.events)
            events.TryAdd(SoundEvent.IdOf(e.name), e);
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
        missing.Remove(name);
        if (!banks.Remove(name, out var bank))
            return;
        SoundBank content = bank.Content;
        foreach (SoundEvent e in content.events)
            Remove(events, SoundEvent.IdOf(e.name), e);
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
        foreach (PackedBank other in banks.Values)
            Enter(other);
    }

    /// <summary>Sets the language and reloads the localized banks.</summary>
    public static void Speak(string language)
    {
        if (Language == language)
            return;
        Language = language;
        var localised = banks.Where(bank => bank.Value.Content.isLocalized).Select(bank => bank.Key);
        foreach (string name in localised.Concat(missing).ToArray())
        {
            Unload(name);
            Load(name);
        }
    }

    public static void Clear()
    {
        foreach (string name in banks.Keys.Concat(missing).ToArray())
            Unload(name);
    }

    public static SoundEvent? Event(uint id) => events.GetValueOrDefault(id);

    public static (SoundNode Node, PackedBank Bank)? Sound(string name) => sounds.TryGetValue(name, out var found) ? found : null;

    public static SoundBus? Bus(string name) => buses.GetValueOrDefault(name);

    public static SoundParameter? Parameter(string name) => parameters.GetValueOrDefault(name);

    public static SoundGroup? State(string name) => states.GetValueOrDefault(name);

    public static SoundGroup? Switch(string name) => switches.GetValueOrDefault(name);

    static void Add<T>(Dictionary<string, T> all, List<T> some, Func<T, string> name)
    {
        foreach (var item in some)
            all.TryAdd(name(item), item);
    }

    static void Remove<TKey, T>(Dictionary<TKey, T> all, TKey key, T item)
        where TKey : notnull
    {
        if (all.TryGetValue(key, out var known) && Equals(known, item))
            all.Remove(key);
    }
}
