/*
 * Builds packed sound banks and their manifest from the bank definitions and sound files among the
 * content. Make is the entry point and uses a fresh instance for each run: it indexes the sound
 * files, lets MakeBank load and pack each definition, and only then calls MakeManifest and
 * CheckNames, which follow references across all loaded banks. Those steps share the bank list,
 * the sound table and a list of problems. Most mistakes are noted there so that one run can show
 * many of them, and Make throws if any were found.
 */
using System.Globalization;
using AK.Wwise;
using Engine;
using Engine.Sound;
using static AK.Wwise.WwiseBanksManifestAsset;

namespace Packer.Sound;

/// <summary>
/// Creates the sound banks from their definitions and the sound files to which they refer. Also creates the manifest of all
/// banks.
/// </summary>
sealed class SoundBanks
{
    /// <summary>The directory of the sound files, which can be in subdirectories.</summary>
    const string Folder = "Assets/Content/Wwise/";
    const string TextExtension = ".json";

    /// <summary>
    /// The key is the path without its extension, which is how definitions refer to files. Two
    /// files that differ only in extension, such as Door.wav and Door.ogg, compete for one key, and
    /// the later one becomes a problem.
    /// </summary>
    readonly Dictionary<string, ContentFile> soundFiles = [];
    /// <summary>
    /// Append only: the sound table stores positions in this list.
    /// </summary>
    readonly List<(string Path, SoundBank Bank, Dictionary<string, StoredWave> Waves)> banks = [];
    /// <summary>
    /// Maps a sound's name to its node and the position of its bank. A name that is already present
    /// keeps its first entry.
    /// </summary>
    readonly Dictionary<string, (SoundNode Node, int Bank)> sounds = [];
    readonly List<string> problems = [];

    SoundBanks(IEnumerable<ContentFile> files)
    {
        foreach (var file in files.Where(IsSoundFile))
            if (!soundFiles.TryAdd(Path.ChangeExtension(file.Path, null), file))
                problems.Add($"{file.Path}: There is another sound file of that name. Remove one of them.");
    }

    /// <summary>Returns the files, with the definitions and sound files replaced by the banks and the manifest.</summary>
    public static IEnumerable<ContentFile> Make(IReadOnlyCollection<ContentFile> files)
    {
        var texts = files.Where(IsBankText).ToList();
        // With no definitions there is nothing to build, so the input comes back as it is,
        // including its sound files.
        if (texts.Count == 0)
            return files;
        var maker = new SoundBanks(files);
        // From here on, warnings logged while definitions load are turned into problems. The
        // handler must be removed in the finally block, since exceptions from MakeBank also leave
        // this method and the event would otherwise keep calling this instance.
        Debug.Logged += maker.Note;
        try
        {
            // Evaluated eagerly, which matters: a sound may refer to one in a later bank, so all
            // banks must be registered before the manifest is made.
            var made = texts.ConvertAll(maker.MakeBank);
            made.Add(new(WwiseBanksManifestAssetPath, StoredFile.Write(maker.MakeManifest())));
            maker.CheckNames();
            if (maker.problems.Count > 0)
                throw new InvalidDataException(string.Join('\n', maker.problems));
            // The filter runs only when the caller enumerates the result, but it depends on paths
            // alone and not on the state of the maker.
            return files.Where(file => !IsBankText(file) && !IsSoundFile(file)).Concat(made);
        }
        finally
        {
            Debug.Logged -= maker.Note;
        }
    }

    static bool IsBankText(ContentFile file) =>
        file.Path.StartsWith(PackedBank.Folder, StringComparison.Ordinal)
        && file.Path.EndsWith(TextExtension, StringComparison.Ordinal);

    static bool IsSoundFile(ContentFile file) =>
        file.Path.StartsWith(Folder, StringComparison.Ordinal)
        && SoundFile.Extensions.Any(end => file.Path.EndsWith(end, StringComparison.OrdinalIgnoreCase));

    ContentFile MakeBank(ContentFile text)
    {
        SoundBank bank =
            (SoundBank?)AssetFormats.Load(text.Path, text.Content, typeof(SoundBank))
            ?? throw new InvalidDataException($"{text.Path} is not a sound bank.");
        var waves = new Dictionary<string, StoredWave>();
        // A file used by several sounds of the bank is read and stored once. The waves belong to
        // this bank, so another bank that uses the same file gets its own entry.
        foreach (string name in bank.sounds.SelectMany(sound => sound.files).Distinct())
        {
            if (soundFiles.TryGetValue(Folder + name, out var file))
                waves[name] = SoundFile.Read(file.Path, file.Content);
            else
                problems.Add($"{text.Path}: The sound file {Folder}{name} does not exist.");
        }
        // Must precede the Add below, because the count before adding equals the position that
        // this bank will have.
        foreach (SoundNode sound in bank.sounds)
            sounds.TryAdd(sound.name, (sound, banks.Count));
        banks.Add((text.Path, bank, waves));
        // Packs the definition's content as loaded along with the waves; the parsed bank serves
        // only the manifest and the checks.
        return new(Path.ChangeExtension(text.Path, PackedBank.Extension), PackedBank.Write(text.Content, waves));
    }

    /// <summary>
    /// Runs after all banks are made. Besides building the manifest, it reports played sounds that
    /// are unknown or nested too deeply, and events with equal IDs.
    /// </summary>
    WwiseBanksManifestAsset MakeManifest()
    {
        var manifest = new WwiseBanksManifestAsset
        {
            SwitchGroups = Groups<WwiseAkSwitch>(
                bank => bank.switches,
                (name, values) => new() { GroupName = name, ValueNames = values }
            ),
            StateGroups = Groups<WwiseAkState>(
                bank => bank.states,
                (name, values) => new() { GroupName = name, ValueNames = values }
            ),
            RTPCs = [.. banks.SelectMany(bank => bank.Bank.parameters).Select(parameter => parameter.name).Distinct()],
        };
        foreach (var (path, bank, waves) in banks)
        {
            // Takes the directories between the bank folder and the file name. If the rest of the
            // path is French/Voice.json, the language is French; for Voice.json alone it is empty.
            string language = Path.GetDirectoryName(path[PackedBank.Folder.Length..])!;
            // Waves that were decoded are left out. Compressed ones are listed for each language,
            // which is why this comes before the continue below.
            foreach (var (name, wave) in waves.Where(wave => wave.Value.IsCompressed))
                manifest.StreamedFileInfos.Add(
                    new()
                    {
                        FileID = SoundEvent.IdOf(name).ToString(),
                        Language = language,
                        AudioSampleFileName = name,
                    }
                );
            // List a bank once, even if it exists in several languages.
            string bankName = Path.GetFileNameWithoutExtension(path);
            // Later banks of a known name add no events, so the first one loaded determines what
            // the manifest says about that name.
            if (manifest.SoundBankList.Exists(known => known.SoundBankName == bankName))
                continue;
            manifest.SoundBankList.Add(
                new()
                {
                    SoundBankName = bankName,
                    isLocalized = bank.isLocalized,
                    EventList = bank.events.ConvertAll(e => Describe(e, bankName)),
                }
            );
        }
        var events = manifest.SoundBankList.SelectMany(bank => bank.EventList);
        // Since an ID is derived from the event's name alone, this finds both different names with
        // the same ID and one name used in two listed banks.
        foreach (var same in events.GroupBy(e => e.ID).Where(same => same.Count() > 1))
            problems.Add(
                $"The sound events {string.Join(" and ", same.Select(e => e.Name))} have the same ID. Rename one of them."
            );
        return manifest;
    }

    /// <summary>
    /// Takes the maximum over the Play actions, not their sum: 2 and 5 seconds give 5. Other
    /// actions add no time, so an event that only sets a parameter gets a duration of 0. The set of
    /// needed banks starts with the event's own bank and is filled by LengthOf.
    /// </summary>
    WwiseAkEvent Describe(SoundEvent e, string bank)
    {
        var needed = new HashSet<string> { bank };
        double length = 0.0;
        foreach (var action in e.actions.Where(action => action.does == SoundActionKind.Play))
            length = Math.Max(length, LengthOf(action.name, e.name, needed, 0));
        bool isEndless = double.IsInfinity(length);
        return new()
        {
            ID = SoundEvent.IdOf(e.name),
            Name = e.name,
            DurationType = isEndless ? DurationTypeEnum.Infinite : DurationTypeEnum.OneShot,
            Duration = isEndless ? 0f : (float)length,
            SoundBankList = needed,
        };
    }

    /// <summary>
    /// Returns the maximum duration of a sound in seconds, or infinity if it loops. Adds the banks that the sound requires.
    /// </summary>
    double LengthOf(string sound, string user, HashSet<string> needed, int depth)
    {
        // No sound is meant to play for an empty name, so it is neither looked up nor reported.
        if (sound == "")
            return 0.0;
        // Guards the recursion. Events start at depth 0 and each choice adds 1, so depths 0 to 8
        // are accepted. Sounds that contain each other reach depth 9, where they are reported and
        // the descent stops.
        if (depth > 8 || !sounds.TryGetValue(sound, out var found))
        {
            problems.Add(
                $"\"{user}\" plays \"{sound}\", which {(depth > 8 ? "contains itself" : "is not defined in any bank")}."
            );
            return 0.0;
        }
        var (node, bank) = found;
        needed.Add(Path.GetFileNameWithoutExtension(banks[bank].Path));
        NeedShared(node, needed);
        double longest = 0.0;
        // Any of the choices may need further banks, so each is visited even when a longer one was
        // already found.
        foreach (SoundChoice choice in node.choices)
            longest = Math.Max(longest, LengthOf(choice.sound, sound, needed, depth + 1));
        // A sound lasts longest at its lowest pitch, which is the pitch minus its spread. Pitch
        // -600 with spread 600 gives 2^((600 + 600) / 1200) = 2, so 4 seconds become 8. A file
        // missing from the waves has already been reported by MakeBank.
        foreach (string file in node.files)
            if (banks[bank].Waves.TryGetValue(file, out var wave))
                longest = Math.Max(longest, wave.Length * Math.Pow(2.0, (node.pitchSpread - node.pitch) / 1200.0));
        // The loop flag overrides the length only after the choices and files were visited, so the
        // needed banks are complete. An infinite length passes through each enclosing Math.Max up
        // to the event.
        return node.loops ? double.PositiveInfinity : longest;
    }

    /// <summary>Adds the banks that define the buses of a sound, and the groups and parameters that affect it.</summary>
    void NeedShared(SoundNode node, HashSet<string> needed)
    {
        var curves = node.curves.ToList();
        var buses = new HashSet<string>();
        var all = banks.SelectMany(bank => bank.Bank.buses).ToList();
        // Follows the parents upward and collects the curves of each bus on the way. It stops at a
        // name that no bus has, or when Add returns false for a bus seen before, which keeps a
        // circular chain from looping forever.
        for (string next = node.bus; all.Find(bus => bus.name == next) is { } bus && buses.Add(next); next = bus.parent)
            curves.AddRange(bus.curves);
        // Tests each bank for the collected buses, the sound's group and the parameters of the
        // collected curves. One match is enough to need the bank.
        foreach (var (path, bank, _) in banks)
            if (
                bank.buses.Exists(bus => buses.Contains(bus.name))
                || bank.states.Concat(bank.switches).Any(group => group.name == node.group)
                || bank.parameters.Exists(parameter => curves.Exists(curve => curve.parameter == parameter.name))
            )
                needed.Add(Path.GetFileNameWithoutExtension(path));
    }

    /// <summary>Reports unknown names, which the game would silently ignore.</summary>
    void CheckNames()
    {
        SoundBank[] all = [.. banks.Select(bank => bank.Bank)];
        HashSet<string> buses = [.. all.SelectMany(bank => bank.buses).Select(bus => bus.name)],
            parameters = [.. all.SelectMany(bank => bank.parameters).Select(parameter => parameter.name)];
        // Lookups keep the value lists of groups that several banks define, and give an empty
        // result for a name that none defines.
        var states = all.SelectMany(bank => bank.states).ToLookup(group => group.name, group => group.values);
        var switches = all.SelectMany(bank => bank.switches).ToLookup(group => group.name, group => group.values);

        foreach (var bus in all.SelectMany(bank => bank.buses))
        {
            Expect(bus.parent == "" || buses.Contains(bus.parent), bus.name, "bus", bus.parent);
            CheckCurves(bus.name, bus.curves);
        }
        foreach (var sound in all.SelectMany(bank => bank.sounds))
        {
            Expect(sound.bus == "" || buses.Contains(sound.bus), sound.name, "bus", sound.bus);
            CheckCurves(sound.name, sound.curves);
            // A sound names its group without saying whether it is a state or a switch, so the
            // values of both are joined.
            var values = states[sound.group].Concat(switches[sound.group]).SelectMany(some => some).ToList();
            Expect(sound.group == "" || values.Count > 0, sound.name, "group", sound.group);
            // Skipped in effect when no values are known: the group was then reported above, or
            // the sound has none.
            foreach (SoundChoice choice in sound.choices)
                Expect(values.Count == 0 || values.Contains(choice.value), sound.name, "value", choice.value);
        }
        // Play is deliberately absent from the checks below, as LengthOf looks up those sounds.
        // The remaining kinds may leave the sound's name empty.
        foreach (var e in all.SelectMany(bank => bank.events))
        foreach (SoundAction action in e.actions)
            if (action.does == SoundActionKind.SetParameter)
            {
                Expect(parameters.Contains(action.name), e.name, "parameter", action.name);
                // The invariant culture makes the same definition pass or fail alike on machines
                // with different regional settings.
                Expect(float.TryParse(action.value, CultureInfo.InvariantCulture, out _), e.name, "number", action.value);
            }
            else if (action.does is SoundActionKind.SetState or SoundActionKind.SetSwitch)
            {
                var groups = action.does == SoundActionKind.SetState ? states : switches;
                // It is enough that one of the groups with this name has the value, whichever bank
                // defines it.
                Expect(groups[action.name].Any(values => values.Contains(action.value)), e.name, action.name, action.value);
            }
            else if (action.does != SoundActionKind.Play)
                Expect(action.name == "" || sounds.ContainsKey(action.name), e.name, "sound", action.name);

        void CheckCurves(string user, List<SoundCurve> curves)
        {
            foreach (SoundCurve curve in curves)
                Expect(parameters.Contains(curve.parameter), user, "parameter", curve.parameter);
        }

        void Expect(bool isKnown, string user, string kind, string name)
        {
            if (!isKnown)
                problems.Add($"\"{user}\" refers to the {kind} \"{name}\", which is not defined in any bank.");
        }
    }

    /// <summary>
    /// Merges groups that share a name, keeping each value once in order of first appearance: Day,
    /// Night and Night, Dusk become Day, Night, Dusk.
    /// </summary>
    List<T> Groups<T>(Func<SoundBank, List<SoundGroup>> groups, Func<string, List<string>, T> make) =>
        [
            .. banks
                .SelectMany(bank => groups(bank.Bank))
                .GroupBy(group => group.name)
                .Select(same => make(same.Key, [.. same.SelectMany(group => group.values).Distinct()])),
        ];

    /// <summary>
    /// Reports warnings about the definitions. The client would ignore the invalid parts, but the packer fails.
    /// </summary>
    void Note(LogRecord record)
    {
        // Errors and warnings alike fail the build; only plain Log messages are let through.
        if (record.kind != LogKind.Log)
            problems.Add(record.message);
    }
}
