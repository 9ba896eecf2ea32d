/*
 * Takes sounds from source files through the packer, the manifest and the decoder to the mixer.
 * Write and CreateSoundFile fill a temporary folder with bank definitions and with tones made by
 * ffmpeg, and ReadFiles hands the whole folder to the packer. The other tests read single sound
 * files, some of them damaged on purpose, and follow the decoded frames or the log. Decoding runs
 * alongside the test, so frames are waited for before they are read.
 */
using System.Buffers.Binary;
using System.Text;
using AK.Wwise;
using Engine;
using Engine.Sound;
using Packer;
using Tests;

namespace MediaTests.Sound;

/// <summary>Tests sounds from source files through the packer to playback.</summary>
public sealed class PackedBankTests : SoundTest
{
    readonly TempDirectory folder = new();

    public override void Dispose()
    {
        base.Dispose();
        folder.Dispose();
    }

    [Fact]
    public void PackerCreatesBanksAndEventDurations()
    {
        // Event "Forever" needs the bus "Loud", which only the second bank defines, while "Other"
        // in the second bank plays "A" from this one. Each event therefore depends on both banks.
        Write(
            "Banks/One.json",
            """
            { "Engine.Sound.SoundBank": {
                "sounds": [ { "name": "A", "files": ["Sounds/Long", "Sounds/Short"] }, { "name": "B", "files": ["Sounds/Short"], "loops": true, "bus": "Loud" } ],
                "events": [ { "name": "Once", "actions": [ { "name": "A" } ] }, { "name": "Forever", "actions": [ { "name": "B" }, { "name": "A" } ] } ] } }
            """
        );
        Write(
            "Banks/Two.json",
            """
            { "Engine.Sound.SoundBank": { "states": [ { "name": "Time", "values": ["Day"] } ], "parameters": [ { "name": "Wind" } ], "buses": [ { "name": "Loud" } ],
                "events": [ { "name": "Other", "actions": [ { "name": "A" } ] }, { "name": "Set", "actions": [ { "does": "SetState", "name": "Time", "value": "Day" } ] } ] } }
            """
        );
        CreateSoundFile("Sounds/Long.ogg", 12.0);
        // The definitions name the files without an extension, so the packer must find this one in
        // spite of its capital letters.
        CreateSoundFile("Sounds/Short.WAV", 0.5);

        // Paths are the keys, so two results with the same path would already fail here.
        var files = Packer.Sound.SoundBankBuilder.BuildBanks(ReadFiles()).ToDictionary(file => file.Path);
        Assert.Equal(["One.bank", "Two.bank", "WwiseBanksManifestAsset.asset"], files.Keys.Select(Path.GetFileName).Order());
        ContentFile asset = files[WwiseBanksManifestAsset.WwiseBanksManifestAssetPath];
        var manifest = (WwiseBanksManifestAsset)AssetFormats.Load(asset.Path, asset.Content, typeof(WwiseBanksManifestAsset))!;
        var events = manifest.SoundBankList.SelectMany(bank => bank.EventList).ToDictionary(e => e.Name);
        // "A" has files of 12 and 0.5 seconds; the event reports the longer one.
        Assert.Equal(12f, events["Once"].Duration, 0.01f);
        // "B" loops, so the event has no finite duration even though "A" ends.
        Assert.Equal(WwiseBanksManifestAsset.DurationTypeEnum.Infinite, events["Forever"].DurationType);
        Assert.Equal(["One", "Two"], events["Other"].SoundBankList.Order());
        Assert.Equal(["One", "Two"], events["Forever"].SoundBankList.Order()); // because its bus is in the second bank
        // The ID does not depend on upper or lower case, and an event that only sets a state lasts
        // no time.
        Assert.Equal((0f, SoundEvent.GetId("SET")), (events["Set"].Duration, events["Set"].ID));
        // Only the file of 12 seconds is streamed; the short one is not listed.
        Assert.Equal("Sounds/Long", Assert.Single(manifest.StreamedFileInfos).AudioSampleFileName);
        Assert.Equal(("Time", "Wind"), (manifest.StateGroups[0].GroupName, manifest.RTPCs[0]));

        // The packer reports inconsistent definitions, so that they do not reach the game.
        CreateSoundFile("Sounds/Short.ogg", 0.5);
        // This replaces the second bank with one that names a sound and a bus nobody defines and
        // gives a parameter a value that is not a number. "Sounds/Short" now also exists with two
        // extensions.
        Write(
            "Banks/Two.json",
            """
            { "Engine.Sound.SoundBank": { "sounds": [ { "name": "D", "bus": "Musik" } ], "parameters": [ { "name": "Wind" } ],
                "events": [ { "name": "Odd", "actions": [ { "name": "C" }, { "does": "SetParameter", "name": "Wind", "value": "loud" } ] } ] } }
            """
        );
        // One exception must name all the problems, so the packer has to go on after the first.
        string problems = Assert
            .Throws<InvalidDataException>(() => Packer.Sound.SoundBankBuilder.BuildBanks(ReadFiles()))
            .Message;
        Assert.All(["C", "Musik", "loud"], name => Assert.Contains($"\"{name}\"", problems));
        Assert.Contains("another sound file of that name", problems);
    }

    [Fact]
    public void WaveWithUnknownLengthIsRead()
    {
        byte[] file = File.ReadAllBytes(CreateSoundFile("Sounds/Short.wav", 0.5));
        // The four bytes after the chunk name hold its size. A size of 0xFFFFFFFF is what a writer
        // leaves that cannot go back to fill it in, so the length must come from the bytes
        // present.
        file.AsSpan(file.AsSpan().IndexOf("data"u8) + 4, 4).Fill(0xFF);
        Assert.Equal(Rate / 2, Packer.Sound.SoundFile.Read("Short.wav", file).Frames);
    }

    [Fact]
    public void LongSoundIsStreamedFromAnyPositionSeamlessly()
    {
        string path = CreateSoundFile("Sounds/Long.ogg", 11.0);
        StoredWave wave = Packer.Sound.SoundFile.Read(path, File.ReadAllBytes(path));
        Assert.True(wave.IsCompressed);
        Assert.Equal(11L * Rate, wave.Frames);
        // The second start lies 1000 frames before the end, so the second of reading that follows
        // crosses the seam of the loop.
        foreach (long startFrame in (long[])[20_000, wave.Frames - 1000])
        {
            SampleSource stream = wave.Open(loops: true, startFrame);
            // Frame numbers keep counting past the end of the wave instead of starting again at 0.
            // Eleven seconds hold exactly 5500 periods, so the same sine formula is valid on both
            // sides of the seam.
            for (long frame = startFrame; frame < startFrame + Rate; frame += 1000)
            {
                // The frames must be decoded before they are read, so the loop waits until the
                // whole piece is available.
                RunFramesUntil(() => stream.AvailableFrames >= frame + 1000);
                var samples = stream.Read(0, frame, 1000, new short[1000]);
                // The expected peak is 4096, and the tolerance of 400 leaves room for the losses
                // of the compression.
                for (int i = 0; i < samples.Length; i++)
                    Assert.Equal(4096.0 * Math.Sin((frame + i) * 500.0 * 2.0 * Math.PI / Rate), samples[i], 400.0);
                // Frames are given back only after they have been compared.
                stream.ReleaseBefore(frame + 1000);
            }
            stream.Close();
        }

        // A truncated sound logs an error and ends.
        var endEvents = new List<string>();
        // Only a twentieth of the data is kept while the stated number of frames stays, so the
        // decoder runs out of data early.
        LoadBank(new() { name = "Cut" }, wave with { Data = wave.Data[..(wave.Data.Length / 20)] });
        Post("Cut", root, endEvents);
        Waiting.Until(() => endEvents.Count > 0, static () => MixSeconds(0.1));
        Assert.Single(endEvents);
        Assert.Contains("Cannot decode the rest of a sound", TakeProblem());
    }

    [Fact]
    public void FileWithWrongLastPagePositionEnds()
    {
        byte[] file = File.ReadAllBytes(CreateSoundFile("Sounds/Short.ogg", 0.5));
        Span<byte> page = file.AsSpan(file.AsSpan().LastIndexOf("OggS"u8));
        // Byte 6 of an Ogg page starts the 64-bit position of its last sample. The value 1
        // contradicts the real length.
        BinaryPrimitives.WriteInt64LittleEndian(page[6..], 1);
        // The checksum is computed over the page with its own four bytes set to zero, so they are
        // cleared first.
        page[22..26].Clear();
        uint checksum = 0;
        foreach (byte value in page)
        {
            // This is the CRC of Ogg: it starts at 0 and takes the highest bit first. The
            // shifted-out bit is 0 or 1, so the multiplication applies the polynomial only when it
            // is 1.
            checksum ^= (uint)value << 24;
            for (int bit = 0; bit < 8; bit++)
                checksum = checksum << 1 ^ (checksum >> 31) * 0x04C11DB7;
        }
        // Without a matching checksum a decoder would reject the page for that reason, and the
        // wrong position would not be tested.
        BinaryPrimitives.WriteUInt32LittleEndian(page[22..], checksum);

        // The stated length of half a second is the one that must be reached, despite the position
        // in the last page.
        SampleSource stream = new StoredWave(file, 1, Rate, Rate / 2, IsCompressed: true).Open(loops: false);
        RunFramesUntil(() => stream.IsComplete);
        Assert.Equal(Rate / 2, stream.AvailableFrames);
    }

    List<ContentFile> ReadFiles() =>
        [
            .. Directory
                .GetFiles(folder.Path, "*", SearchOption.AllDirectories)
                .Select(path => new ContentFile(Path.GetRelativePath(folder.Path, path), File.ReadAllBytes(path))),
        ];

    string Write(string name, string text) => folder.WriteFile("Assets/Content/Wwise/" + name, Encoding.UTF8.GetBytes(text));

    /// <summary>Creates a sound file with a tone of 500 Hz.</summary>
    string CreateSoundFile(string name, double seconds)
    {
        // Writing an empty file first creates the folders and gives the path, which ffmpeg then
        // overwrites.
        string path = Write(name, "");
        // The invariant format keeps the decimal point. A culture with a comma would turn 0.5 into
        // 0,5 and break the argument.
        string source = FormattableString.Invariant($"sine=frequency=500:sample_rate={Rate}:duration={seconds}");
        string[] codecArguments = name.EndsWith(".ogg") ? ["-c:a", "libvorbis"] : [];
        Ffmpeg.CreateFile(path, ["-f", "lavfi", "-i", source, .. codecArguments]);
        return path;
    }
}
