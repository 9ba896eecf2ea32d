using System.Text;

namespace Engine;

/// <summary>
/// Reads and writes the file format of bundles. A bundle consists of "VBND", a version, the length of the bundle, the length of
/// the file list, the file list (path, offset from the start of the bundle, and length of each file), and the contents of the
/// files. It can be part of a larger file.
/// </summary>
public static class BundleFile
{
    const int Version = 1;
    const int HeaderLength = 20;

    static ReadOnlySpan<byte> Magic => "VBND"u8;

    /// <summary>Creates a bundle from files. Assets refer to the files by these paths.</summary>
    public static byte[] Write(IReadOnlyCollection<(string Path, byte[] Content)> files)
    {
        int listLength = WriteList(files, 0).Length;
        byte[] list = WriteList(files, HeaderLength + listLength);
        using var bundle = new MemoryStream();
        using var writer = new BinaryWriter(bundle);
        writer.Write(Magic);
        writer.Write(Version);
        writer.Write(HeaderLength + listLength + files.Sum(file => (long)file.Content.Length));
        writer.Write(listLength);
        writer.Write(list);
        foreach (var (_, content) in files)
            writer.Write(content);
        return bundle.ToArray();
    }

    /// <summary>
    /// Returns the content of a file in a bundle that is in memory. The name has no folder and extension. This method can be
    /// called on any thread. It throws an exception if there is no such file, or if the bundle is invalid.
    /// </summary>
    public static byte[] Read(byte[] bundle, string name)
    {
        using var data = new BundleData(bundle);
        foreach (BundleEntry entry in ReadEntries(data))
            if (Path.GetFileNameWithoutExtension(entry.Path.AsSpan()).SequenceEqual(name))
                return data.Read(entry.Offset, entry.Length);
        throw new InvalidDataException($"The bundle contains no file \"{name}\".");
    }

    /// <summary>Returns the number of files in a bundle that is in memory.</summary>
    public static int Count(byte[] bundle)
    {
        using var data = new BundleData(bundle);
        return ReadEntries(data).Count;
    }

    /// <summary>Returns the list of files in a bundle. Throws an exception if the bundle is invalid or incomplete.</summary>
    internal static List<BundleEntry> ReadEntries(BundleData data)
    {
        using var header = new BinaryReader(new MemoryStream(data.Read(0, HeaderLength)));
        if (!header.ReadBytes(Magic.Length).AsSpan().SequenceEqual(Magic))
            throw new InvalidDataException("The data is not a bundle.");
        if (header.ReadInt32() is var version and not Version)
            throw new InvalidDataException($"The bundle has format version {version}, which this client does not support.");
        long length = header.ReadInt64();
        if (length > data.Length)
            throw new InvalidDataException($"The bundle is incomplete: only {data.Length} of {length} bytes exist.");

        using var list = new BinaryReader(new MemoryStream(data.Read(HeaderLength, header.ReadInt32())));
        var entries = new List<BundleEntry>();
        while (list.BaseStream.Position < list.BaseStream.Length)
            entries.Add(new(list.ReadString(), list.ReadInt64(), list.ReadInt32()));
        return entries;
    }

    static byte[] WriteList(IEnumerable<(string Path, byte[] Content)> files, long firstOffset)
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

/// <summary>A file in a bundle. The offset is relative to the start of the bundle.</summary>
readonly record struct BundleEntry(string Path, long Offset, int Length);
