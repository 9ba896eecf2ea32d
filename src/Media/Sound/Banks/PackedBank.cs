/*
 * Stores a sound bank in one binary file and reads it back. Write puts a signature, a version and
 * the definition first, then a count and one entry for each wave; Read takes the same fields in
 * the same order, so both must change together. BankFormat connects Read to the asset system for
 * files with the bank extension. Damaged input ends in an exception, not in a partly filled bank.
 */
using System.Text;
using Engine;
using Engine.Sound;

[assembly: Feature(typeof(BankFormat))]

namespace Engine.Sound;

/// <summary>A sound bank as the asset packer writes it: the bank's definition and the samples of its sounds.</summary>
public sealed class PackedBank : Object
{
    /// <summary>The asset directory of the banks. The banks of each language are in a subdirectory with its name.</summary>
    public const string BankDirectory = "Assets/Content/Wwise/Banks/";
    public const string Extension = ".bank";

    /// <summary>
    /// Read rejects any other number, so a change of the layout needs a new value here and banks
    /// that are packed again.
    /// </summary>
    const int FormatVersion = 1;

    PackedBank(SoundBank content, Dictionary<string, StoredWave> waves) => (Content, Waves) = (content, waves);

    public SoundBank Content { get; }

    /// <summary>Gets the samples by the names that the definition uses for the sound files.</summary>
    internal Dictionary<string, StoredWave> Waves { get; }

    static ReadOnlySpan<byte> Magic => "VSBK"u8;

    /// <summary>Returns the content of a bank file: the definition, followed by the samples.</summary>
    public static byte[] Write(byte[] definition, IReadOnlyDictionary<string, StoredWave> waves)
    {
        using var file = new MemoryStream();
        using var writer = new BinaryWriter(file, Encoding.UTF8);
        // The signature is written as raw bytes without a length, so Read takes exactly
        // Magic.Length bytes to compare it.
        writer.Write(Magic);
        writer.Write(FormatVersion);
        writer.Write(definition.Length);
        writer.Write(definition);
        writer.Write(waves.Count);
        foreach (var (name, wave) in waves)
        {
            // BinaryWriter puts the length in bytes before the string, which ReadString decodes.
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
        if (!reader.ReadBytes(Magic.Length).Span.SequenceEqual(Magic) || reader.ReadInt32() != FormatVersion)
            throw new InvalidDataException("The file is not a sound bank, or has an unsupported version.");
        var definition = reader.ReadBytes(reader.ReadInt32());
        // The added ".json" gives the embedded definition a different extension from the bank
        // itself. A null result is only rejected at the end, after the waves are read.
        var content = (SoundBank?)AssetFormats.Load(path + ".json", definition, typeof(SoundBank));
        var waves = new Dictionary<string, StoredWave>();
        for (int remaining = reader.ReadInt32(); remaining > 0; remaining--)
        {
            string name = reader.ReadString();
            int channels = reader.ReadInt32(),
                rate = reader.ReadInt32();
            long frames = reader.ReadInt64();
            bool isCompressed = reader.ReadBytes(1).Span[0] != 0;
            var data = reader.ReadBytes(reader.ReadInt32());
            // Uncompressed samples take two bytes per channel, so 1000 stereo frames need exactly
            // 1000 * 2 * 2 = 4000 bytes. The size of compressed data does not follow from the
            // frame count, so only a positive count is required.
            bool isValid = isCompressed ? frames > 0 : frames > 0 && frames * channels * sizeof(short) == data.Length;
            if (channels is not (1 or 2) || rate is < 1000 or > 400_000 || !isValid)
                throw new InvalidDataException($"The samples of {name} are damaged.");
            // If a name occurs twice, the later entry replaces the earlier one.
            waves[name] = new(data, channels, rate, frames, isCompressed);
        }
        return new(content ?? throw new InvalidDataException("The definition of the sound bank is damaged."), waves);
    }

    /// <summary>
    /// Reads the values that a <see cref="BinaryWriter"/> has written. Blocks are returned without copying them.
    /// </summary>
    ref struct ByteReader(ReadOnlyMemory<byte> remaining)
    {
        /// <summary>
        /// Each read shortens this field, which is the only record of the position. A copy of the
        /// reader would therefore advance separately.
        /// </summary>
        ReadOnlyMemory<byte> remaining = remaining;

        public ReadOnlyMemory<byte> ReadBytes(int count)
        {
            // Lengths come from the file, so a damaged one can be negative or too large. Both
            // cases are caught before slicing.
            if (count < 0 || count > remaining.Length)
                throw new EndOfStreamException("The sound bank is incomplete.");
            var bytes = remaining[..count];
            remaining = remaining[count..];
            return bytes;
        }

        public int ReadInt32() => BitConverter.ToInt32(ReadBytes(sizeof(int)).Span);

        public long ReadInt64() => BitConverter.ToInt64(ReadBytes(sizeof(long)).Span);

        public string ReadString()
        {
            // Each length byte holds seven bits, lowest first, and a value of 128 or more means
            // that another byte follows. The bytes 172 and 2 give 44 + (2 << 7) = 300. At most
            // four bytes are read, so the length cannot become negative.
            int length = 0;
            for (int shift = 0; ; shift += 7)
            {
                byte value = ReadBytes(1).Span[0];
                length |= (value & 127) << shift;
                if (value < 128 || shift > 14)
                    return Encoding.UTF8.GetString(ReadBytes(length).Span);
            }
        }
    }
}

sealed class BankFormat : IAssetFormat
{
    public string[] Extensions => [PackedBank.Extension];

    /// <summary>
    /// A request for PackedBank or one of its base types is served; for other types the result is
    /// null and the content is not read.
    /// </summary>
    public Object? Load(string path, ReadOnlyMemory<byte> content, Type type) =>
        type.IsAssignableFrom(typeof(PackedBank)) ? PackedBank.Read(path, content) : null;
}
