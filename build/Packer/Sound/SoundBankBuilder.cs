/*
 * Turns sound bank definitions and the sound files they name into one packed bank per definition,
 * plus a manifest. BuildBanks drives a single-use instance: the constructor indexes the sound
 * files, CreateBank fills the bank and sound tables, CreateManifest derives event durations and
 * required banks from those tables, and CheckNames verifies the remaining references. The manifest
 * has to wait until all definitions are loaded, because a sound, bus or group may come from any
 * bank. Findings gather in one shared problem list, which BuildBanks throws as a single exception
 * instead of returning a result.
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
sealed class SoundBankBuilder
{
    /// <summary>The directory of the sound files, which can be in subdirectories.</summary>
    const string SoundDirectory = "Assets/Content/Wwise/";
    const string DefinitionExtension = ".json";

    /// <summary>
    /// Keyed by path without extension, because definitions name their files that way.
    /// Steps/Grass.wav and Steps/Grass.ogg therefore collide, and the constructor reports the
    /// second.
    /// </summary>
    readonly Dictionary<string, ContentFile> soundFiles = [];
    /// <summary>
    /// The bank numbers in the sounds table are indexes into this list, so entries must not be
    /// removed or reordered.
    /// </summary>
    readonly List<(string Path, SoundBank Bank, Dictionary<string, StoredWave> Waves)> banks = [];
    /// <summary>
    /// Sounds of all banks by name. If several banks define the same name, the first one loaded is
    /// kept.
    /// </summary>
    readonly Dictionary<string, (SoundNode Node, int Bank)> sounds = [];
    readonly List<string> problems = [];

    SoundBankBuilder(IEnumerable<ContentFile> files)
    {
        foreach (var file in files.Where(IsSoundFile))
            if (!soundFiles.TryAdd(Path.ChangeExtension(file.Path, null), file))
                problems.Add($"{file.Path}: There is another sound file of that name. Remove one of them.");
    }

    /// <summary>Returns the files, with the definitions and sound files replaced by the banks and the manifest.</summary>
    public static IEnumerable<ContentFile> BuildBanks(IReadOnlyCollection<ContentFile> files)
    {
        var definitions = files.Where(IsDefinition).ToList();
        // Without definitions the input is returned untouched: sound files stay in it, and
        // duplicates among them are not looked for.
        if (definitions.Count == 0)
            return files;
        var builder = new SoundBankBuilder(files);
        // Attached before the first definition is loaded, so that warnings logged on the way
        // become problems. The finally block detaches the builder even if a bank throws; otherwise
        // it would go on collecting messages after this call.
        Debug.Logged += builder.CollectWarning;
        try
        {
            // ConvertAll runs at once, so the tables are complete before CreateManifest follows
            // references between banks.
            var createdFiles = definitions.ConvertAll(builder.CreateBank);
            createdFiles.Add(new(WwiseBanksManifestAssetPath, StoredFile.Write(builder.CreateManifest())));
            builder.CheckNames();
            if (builder.problems.Count > 0)
                throw new InvalidDataException(string.Join('\n', builder.problems));
            return files.Where(file => !IsDefinition(file) && !IsSoundFile(file)).Concat(createdFiles);
        }
        finally
        {
            Debug.Logged -= builder.CollectWarning;
        }
    }

    static bool IsDefinition(ContentFile file) =>
        file.Path.StartsWith(PackedBank.BankDirectory, StringComparison.Ordinal)
        && file.Path.EndsWith(DefinitionExtension, StringComparison.Ordinal);

    static bool IsSoundFile(ContentFile file) =>
        file.Path.StartsWith(SoundDirectory, StringComparison.Ordinal)
        && SoundFile.Extensions.Any(extension => file.Path.EndsWith(extension, StringComparison.OrdinalIgnoreCase));

    ContentFile CreateBank(ContentFile definition)
    {
        SoundBank bank =
            (SoundBank?)AssetFormats.Load(definition.Path, definition.Content, typeof(SoundBank))
            ?? throw new InvalidDataException($"{definition.Path} is not a sound bank.");
        var waves = new Dictionary<string, StoredWave>();
        foreach (string name in bank.sounds.SelectMany(sound => sound.files).Distinct())
        {
            // A missing file is only noted, so that one run can list them all. A file that cannot
            // be decoded makes SoundFile.Read throw, which ends the build immediately.
            if (soundFiles.TryGetValue(SoundDirectory + name, out var file))
                waves[name] = SoundFile.Read(file.Path, file.Content);
            else
                problems.Add($"{definition.Path}: The sound file {SoundDirectory}{name} does not exist.");
        }
        // The current count is the index that this bank receives from the Add below, so this loop
        // has to come first.
        foreach (SoundNode sound in bank.sounds)
            sounds.TryAdd(sound.name, (sound, banks.Count));
        banks.Add((definition.Path, bank, waves));
        // The packed bank is written from the definition's content as it was read, not from the
        // parsed object. Changing the parsed bank here would not reach the output.
        return new(Path.ChangeExtension(definition.Path, PackedBank.Extension), PackedBank.Write(definition.Content, waves));
    }

    /// <summary>
    /// Requires the complete tables. It also adds problems, for undefined or too deeply nested
    /// sounds and for clashing event IDs, so it must run before BuildBanks tests the problem count.
    /// </summary>
    WwiseBanksManifestAsset CreateManifest()
    {
        var manifest = new WwiseBanksManifestAsset
        {
            SwitchGroups = MergeGroups<WwiseAkSwitch>(
                bank => bank.switches,
                (name, values) => new() { GroupName = name, ValueNames = values }
            ),
            StateGroups = MergeGroups<WwiseAkState>(
                bank => bank.states,
                (name, values) => new() { GroupName = name, ValueNames = values }
            ),
            RTPCs = [.. banks.SelectMany(bank => bank.Bank.parameters).Select(parameter => parameter.name).Distinct()],
        };
        foreach (var (path, bank, waves) in banks)
        {
            // The language is the directory part of what follows the bank directory: a remainder
            // of English/Voice.json gives English, and Voice.json gives an empty string.
            string language = Path.GetDirectoryName(path[PackedBank.BankDirectory.Length..])!;
            // Only waves that stay compressed are listed, which SoundFile decides: Ogg Vorbis
            // files longer than ten seconds. This happens before the check for known bank names,
            // so that the files of each language are included.
            foreach (var (name, wave) in waves.Where(wave => wave.Value.IsCompressed))
                manifest.StreamedFileInfos.Add(
                    new()
                    {
                        FileID = SoundEvent.GetId(name).ToString(),
                        Language = language,
                        AudioSampleFileName = name,
                    }
                );
            // List a bank once, even if it exists in several languages.
            string bankName = Path.GetFileNameWithoutExtension(path);
            // The first bank of a name supplies the events and the localization flag for all
            // languages.
            if (manifest.SoundBankList.Exists(existing => existing.SoundBankName == bankName))
                continue;
            manifest.SoundBankList.Add(
                new()
                {
                    SoundBankName = bankName,
                    isLocalized = bank.isLocalized,
                    EventList = bank.events.ConvertAll(e => CreateEvent(e, bankName)),
                }
            );
        }
        var events = manifest.SoundBankList.SelectMany(bank => bank.EventList);
        // IDs are computed from names, so two different names can clash. The same event name in
        // two differently named banks is caught as well.
        foreach (var group in events.GroupBy(e => e.ID).Where(group => group.Count() > 1))
            problems.Add(
                $"The sound events {string.Join(" and ", group.Select(e => e.Name))} have the same ID. Rename one of them."
            );
        return manifest;
    }

    /// <summary>
    /// An event lasts as long as its longest Play action: sounds of 1.5 and 4 seconds give 4.
    /// Without a Play action it is a one-shot of 0 seconds. For an endless event the type carries
    /// the information and the duration is stored as 0, not as infinity.
    /// </summary>
    WwiseAkEvent CreateEvent(SoundEvent e, string bank)
    {
        var requiredBanks = new HashSet<string> { bank };
        double length = 0.0;
        foreach (var action in e.actions.Where(action => action.does == SoundActionKind.Play))
            length = Math.Max(length, GetMaxDuration(action.name, e.name, requiredBanks, 0));
        bool isEndless = double.IsInfinity(length);
        return new()
        {
            ID = SoundEvent.GetId(e.name),
            Name = e.name,
            DurationType = isEndless ? DurationTypeEnum.Infinite : DurationTypeEnum.OneShot,
            Duration = isEndless ? 0f : (float)length,
            SoundBankList = requiredBanks,
        };
    }

    /// <summary>
    /// Returns the maximum duration of a sound in seconds, or infinity if it loops. Adds the banks that the sound requires.
    /// </summary>
    double GetMaxDuration(string sound, string user, HashSet<string> requiredBanks, int depth)
    {
        // An empty name means that nothing plays: it adds no time, no bank and no problem.
        if (sound == "")
            return 0.0;
        // The depth is 0 for the sound that an event plays, so nine nested levels pass and a tenth
        // is reported. This limit is what ends the recursion when sounds contain each other in a
        // circle.
        if (depth > 8 || !sounds.TryGetValue(sound, out var definition))
        {
            problems.Add(
                $"\"{user}\" plays \"{sound}\", which {(depth > 8 ? "contains itself" : "is not defined in any bank")}."
            );
            return 0.0;
        }
        var (node, bank) = definition;
        requiredBanks.Add(Path.GetFileNameWithoutExtension(banks[bank].Path));
        AddSharedBanks(node, requiredBanks);
        double maxDuration = 0.0;
        // All choices are followed, even short ones, because the recursion also collects the banks
        // that each of them needs.
        foreach (SoundChoice choice in node.choices)
            maxDuration = Math.Max(maxDuration, GetMaxDuration(choice.sound, sound, requiredBanks, depth + 1));
        // The lowest possible pitch gives the longest playback. With pitch 0 and a spread of 1200,
        // the factor is 2^(1200/1200) = 2, so a wave of 3 seconds counts as 6. Files without a
        // wave were already reported by CreateBank and are skipped.
        foreach (string file in node.files)
            if (banks[bank].Waves.TryGetValue(file, out var wave))
                maxDuration = Math.Max(maxDuration, wave.Length * Math.Pow(2.0, (node.pitchSpread - node.pitch) / 1200.0));
        // Decided last, so that a looping sound still contributes the banks of its choices.
        // Infinity survives Math.Max in the callers, so one looping choice makes the whole event
        // endless.
        return node.loops ? double.PositiveInfinity : maxDuration;
    }

    /// <summary>Adds the banks that define the buses of a sound, and the groups and parameters that affect it.</summary>
    void AddSharedBanks(SoundNode node, HashSet<string> requiredBanks)
    {
        var curves = node.curves.ToList();
        var buses = new HashSet<string>();
        var allBuses = banks.SelectMany(bank => bank.Bank.buses).ToList();
        // Climbs from the sound's bus through its parents and gathers their curves, since the
        // parameters of an ancestor also affect the sound. A name without a bus ends the loop, and
        // so does a bus already visited, because Add then returns false. Circular parents thus
        // cannot hang the build.
        for (
            string busName = node.bus;
            allBuses.Find(bus => bus.name == busName) is { } bus && buses.Add(busName);
            busName = bus.parent
        )
            curves.AddRange(bus.curves);
        // Does not stop at the first match: if several banks define the same bus, group or
        // parameter, all of them are required.
        foreach (var (path, bank, _) in banks)
            if (
                bank.buses.Exists(bus => buses.Contains(bus.name))
                || bank.states.Concat(bank.switches).Any(group => group.name == node.group)
                || bank.parameters.Exists(parameter => curves.Exists(curve => curve.parameter == parameter.name))
            )
                requiredBanks.Add(Path.GetFileNameWithoutExtension(path));
    }

    /// <summary>Reports unknown names, which the game would silently ignore.</summary>
    void CheckNames()
    {
        SoundBank[] allBanks = [.. banks.Select(bank => bank.Bank)];
        HashSet<string> buses = [.. allBanks.SelectMany(bank => bank.buses).Select(bus => bus.name)],
            parameters = [.. allBanks.SelectMany(bank => bank.parameters).Select(parameter => parameter.name)];
        // A lookup accepts repeated names and returns an empty sequence for an unknown one, so the
        // checks below need no test for missing keys.
        var states = allBanks.SelectMany(bank => bank.states).ToLookup(group => group.name, group => group.values);
        var switches = allBanks.SelectMany(bank => bank.switches).ToLookup(group => group.name, group => group.values);

        foreach (var bus in allBanks.SelectMany(bank => bank.buses))
        {
            CheckReference(bus.parent == "" || buses.Contains(bus.parent), bus.name, "bus", bus.parent);
            CheckCurves(bus.name, bus.curves);
        }
        foreach (var sound in allBanks.SelectMany(bank => bank.sounds))
        {
            CheckReference(sound.bus == "" || buses.Contains(sound.bus), sound.name, "bus", sound.bus);
            CheckCurves(sound.name, sound.curves);
            // Joins the values of all states and switches with the group's name, from whichever
            // banks define them.
            var values = states[sound.group].Concat(switches[sound.group]).SelectMany(groupValues => groupValues).ToList();
            CheckReference(sound.group == "" || values.Count > 0, sound.name, "group", sound.group);
            // If the group has no values, the choices are not checked, so an unknown group yields
            // one problem and not another for each choice.
            foreach (SoundChoice choice in sound.choices)
                CheckReference(values.Count == 0 || values.Contains(choice.value), sound.name, "value", choice.value);
        }
        // Play actions are passed over here, because GetMaxDuration reports their unknown sounds
        // while the manifest is made.
        foreach (var e in allBanks.SelectMany(bank => bank.events))
        foreach (SoundAction action in e.actions)
            if (action.does == SoundActionKind.SetParameter)
            {
                CheckReference(parameters.Contains(action.name), e.name, "parameter", action.name);
                // Parsed with the invariant culture, so that the result does not depend on the
                // settings of the build machine.
                CheckReference(float.TryParse(action.value, CultureInfo.InvariantCulture, out _), e.name, "number", action.value);
            }
            else if (action.does is SoundActionKind.SetState or SoundActionKind.SetSwitch)
            {
                var groups = action.does == SoundActionKind.SetState ? states : switches;
                // The group's name serves as the kind in the message, as in: "Footstep" refers to
                // the Surface "Grass".
                CheckReference(
                    groups[action.name].Any(values => values.Contains(action.value)),
                    e.name,
                    action.name,
                    action.value
                );
            }
            else if (action.does != SoundActionKind.Play)
                CheckReference(action.name == "" || sounds.ContainsKey(action.name), e.name, "sound", action.name);

        void CheckCurves(string user, List<SoundCurve> curves)
        {
            foreach (SoundCurve curve in curves)
                CheckReference(parameters.Contains(curve.parameter), user, "parameter", curve.parameter);
        }

        void CheckReference(bool isKnown, string user, string kind, string name)
        {
            if (!isKnown)
                problems.Add($"\"{user}\" refers to the {kind} \"{name}\", which is not defined in any bank.");
        }
    }

    /// <summary>
    /// Combines groups of the same name across banks. If one bank lists Grass and Stone and another
    /// Stone and Wood, the result is a single group with Grass, Stone and Wood.
    /// </summary>
    List<T> MergeGroups<T>(Func<SoundBank, List<SoundGroup>> groups, Func<string, List<string>, T> create) =>
        [
            .. banks
                .SelectMany(bank => groups(bank.Bank))
                .GroupBy(group => group.name)
                .Select(groupings => create(groupings.Key, [.. groupings.SelectMany(group => group.values).Distinct()])),
        ];

    /// <summary>
    /// Reports warnings about the definitions. The client would ignore the invalid parts, but the packer fails.
    /// </summary>
    void CollectWarning(LogRecord record)
    {
        // Every kind except plain Log counts, whichever code logs it while the builder is
        // attached.
        if (record.kind != LogKind.Log)
            problems.Add(record.message);
    }
}
