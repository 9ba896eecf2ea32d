using System.Text;
using Engine;
using Engine.Sound;

[assembly: Feature(typeof(BankFormat))]

namespace Engine.Sound;

/// <summary>A bank as the packer makes it: what people have written about it, and the samples of its sounds.</summary>
public sealed class PackedBank : Object
{
    /// <summary>Where the banks lie. Below it, those for one language have a folder of its name.</summary>
    public const string Folder = "Assets/Content/Wwise/Banks/";
    public const string Extension = ".bank";

    const int Version = 1;

    PackedBank(SoundBank content, Dictionary<string, StoredWave> waves) => (Content, Waves) = (content, waves);

    public SoundBank Content { get; }

    /// <summary>By the names that the sounds have for their files.</summary>
    internal Dictionary<string, StoredWave> Waves { get; }

    static ReadOnlySpan<byte> Magic => "VSBK"u8;

    /// <summary>The file of a bank: its text, then the samples.</summary>
    public static byte[] Write(byte[] text, IReadOnlyDictionary<string, StoredWave> waves)
    {
        using var file = new MemoryStream();
        using var writer = new BinaryWriter(file, Encoding.UTF8);
        writer.Write(Magic);
        writer.Write(Version);
        writer.Write(text.Length);
        writer.Write(text);
        writer.Write(waves.Count);
        foreach (var (name, wave) in waves)
        {
            writer.Write(name);
            writer.Write(wave.Channels);
            writer.Write(wave.Rate);
            writer.Write(wave.Frames);
            writer.Write(wave.IsCompressed);
            writer.Write(wave.Data.Length);
            writer.Write(wave.Data.Span);
        }
        return file.ToArray();
    }

    internal static PackedBank Read(string path, ReadOnlyMemory<byte> file)
    {
        var reader = new ByteReader(file);
        if (!reader.Take(Magic.Length).Span.SequenceEqual(Magic) || reader.Int() != Version)
            throw new InvalidDataException("These bytes are no sound bank that this client knows.");
        var text = reader.Take(reader.Int());
        var content = (SoundBank?)AssetFormats.Load(path + ".json", text, typeof(SoundBank));
        var waves = new Dictionary<string, StoredWave>();
        for (int left = reader.Int(); left > 0; left--)
        {
            string name = reader.Text();
            int channels = reader.Int(),
                rate = reader.Int();
            long frames = reader.Long();
            bool isCompressed = reader.Take(1).Span[0] != 0;
            var data = reader.Take(reader.Int());
            bool fits = isCompressed ? frames > 0 : frames > 0 && frames * channels * sizeof(short) == data.Length;
            if (channels is not (1 or 2) || rate is < 1000 or > 400_000 || !fits)
                throw new InvalidDataException($"The samples of {name} are damaged.");
            waves[name] = new(data, channels, rate, frames, isCompressed);
        }
        return new(content ?? throw new InvalidDataException("Its text is damaged."), waves);
    }

    /// <summary>Reads what a binary writer wrote, and gives the larger parts without copying them.</summary>
    ref struct ByteReader(ReadOnlyMemory<byte> rest)
    {
        ReadOnlyMemory<byte> rest = rest;

        public ReadOnlyMemory<byte> Take(int count)
        {
            if (count < 0 || count > rest.Length)
                throw new EndOfStreamException("The bank is not all there.");
            var taken = rest[..count];
            rest = rest[count..];
            return taken;
        }

        public int Int() => BitConverter.ToInt32(Take(sizeof(int)).Span);

        public long Long() => BitConverter.ToInt64(Take(sizeof(long)).Span);

        public string Text()
        {
            int length = 0;
            for (int shift = 0; ; shift += 7)
            {
                byte next = Take(1).Span[0];
                length |= (next & 127) << shift;
                if (next < 128 || shift > 14)
                    return Encoding.UTF8.GetString(Take(length).Span);
            }
        }
    }
}

sealed class BankFormat : IAssetFormat
{
    public string[] Extensions => [PackedBank.Extension];

    public Object? Load(string path, ReadOnlyMemory<byte> content, Type type) =>
        type.IsAssignableFrom(typeof(PackedBank)) ? PackedBank.Read(path, content) : null;
}
