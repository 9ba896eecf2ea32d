using System.Text;

namespace Engine;

/// <summary>
/// The container of a bundle: "VBND", a version, the length of the whole and of the list of files, that list (path, offset
/// from the bundle's start, length), then the files back to back. It can lie anywhere in a larger file.
/// </summary>
public static class BundleFile
{
    const int Version = 1;
    const int HeadLength = 20;

    static ReadOnlySpan<byte> Magic => "VBND"u8;

    /// <summary>The bytes of a bundle with these files, each under the path by which assets refer to it.</summary>
    public static byte[] Write(IReadOnlyCollection<(string Path, byte[] Content)> files)
    {
        int listLength = List(files, 0).Length;
        byte[] list = List(files, HeadLength + listLength);
        using var bundle = new MemoryStream();
        using var writer = new BinaryWriter(bundle);
        writer.Write(Magic);
        writer.Write(Version);
        writer.Write(HeadLength + listLength + files.Sum(file => (long)file.Content.Length));
        writer.Write(listLength);
        writer.Write(list);
        foreach (var (_, content) in files)
            writer.Write(content);
        return bundle.ToArray();
    }

    /// <summary>
    /// The bytes of one file of a bundle that is in memory, by its name without folder and ending. Any thread can do that. Throws
    /// when there is no such file, or no whole bundle.
    /// </summary>
    public static byte[] Read(byte[] bundle, string name)
    {
        using var bytes = new BundleBytes(bundle);
        foreach (BundleEntry entry in ReadEntries(bytes))
            if (Path.GetFileNameWithoutExtension(entry.Path.AsSpan()).SequenceEqual(name))
                return bytes.Read(entry.Offset, entry.Length);
        throw new InvalidDataException($"The bundle has no \"{name}\".");
    }

    /// <summary>How many files a bundle that is in memory has.</summary>
    public static int Count(byte[] bundle)
    {
        using var bytes = new BundleBytes(bundle);
        return ReadEntries(bytes).Count;
    }

    /// <summary>The files of a bundle. Throws when the bytes are no bundle or not all of one.</summary>
    internal static List<BundleEntry> ReadEntries(BundleBytes bytes)
    {
        using var head = new BinaryReader(new MemoryStream(bytes.Read(0, HeadLength)));
        if (!head.ReadBytes(Magic.Length).AsSpan().SequenceEqual(Magic))
            throw new InvalidDataException("These bytes are no bundle.");
        if (head.ReadInt32() is var version and not Version)
            throw new InvalidDataException($"The bundle has the form {version}, which this client does not know.");
        long length = head.ReadInt64();
        if (length > bytes.Length)
            throw new InvalidDataException($"The bundle has {length} bytes, of which {bytes.Length} are there.");

        using var list = new BinaryReader(new MemoryStream(bytes.Read(HeadLength, head.ReadInt32())));
        var entries = new List<BundleEntry>();
        while (list.BaseStream.Position < list.BaseStream.Length)
            entries.Add(new(list.ReadString(), list.ReadInt64(), list.ReadInt32()));
        return entries;
    }

    static byte[] List(IEnumerable<(string Path, byte[] Content)> files, long firstOffset)
    {
        using var list = new MemoryStream();
        using var writer = new BinaryWriter(list, Encoding.UTF8);
        long offset = firstOffset;
        foreach (var (path, content) in files)
        {
            writer.Write(path);
            writer.Write(offset);
            writer.Write(content.Length);
            offset += content.Length;
        }
        return list.ToArray();
    }
}

/// <summary>A file in a bundle; the offset counts from the bundle's start.</summary>
readonly record struct BundleEntry(string Path, long Offset, int Length);
