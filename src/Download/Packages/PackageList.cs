using System.Text;
using System.Text.Json;
using Engine;
using Microsoft.Win32.SafeHandles;

namespace Kaldor;

/// <summary>
/// The list of a package's files, which lies on the server beside them and is written by the packer. The place of a file in the
/// list is its number, which it keeps from version to version; where a file is gone, an empty entry stays.
/// </summary>
public sealed class PackageList
{
    public const int CurrentVersion = 1;

    /// <summary>The maximum size of a list in bytes.</summary>
    internal const int MaxSize = 64 << 20;

    public int version = CurrentVersion;
    public List<PackageFile> files = [];

    public static PackageList Read(string json) => Read(Encoding.UTF8.GetBytes(json));

    /// <summary>Reads a list from an open file.</summary>
    internal static PackageList Read(SafeFileHandle file)
    {
        if (RandomAccess.GetLength(file) > MaxSize)
            throw Unusable(KaldorKvexErrorCode.kIsNotKvexFile, $"It has more than {MaxSize} bytes.");
        using var json = new UnmanagedBuffer();
        var buffer = new byte[65536];
        for (int read; (read = RandomAccess.Read(file, buffer, json.Length)) > 0; )
            json.Append(buffer.AsSpan(0, read));
        return Read(json.Span);
    }

    static PackageList Read(ReadOnlySpan<byte> json)
    {
        // Some editors write this mark in front of a text.
        if (json.StartsWith(Encoding.UTF8.Preamble))
            json = json[Encoding.UTF8.Preamble.Length..];
        PackageList list;
        try
        {
            // Another record, such as {"error":"..."}, would be read as an empty list, and all files of the package would be deleted.
            if (CountFiles(json) is not { } count)
                throw Unusable(KaldorKvexErrorCode.kIsNotKvexFile, "It names no files.");
            // An entry needs more memory than its text.
            Limits.ListEntries.Check(count);
            list = JsonUtility.FromJson<PackageList>(json);
        }
        catch (Exception e) when (e is JsonException or InvalidDataException)
        {
            throw Unusable(KaldorKvexErrorCode.kIsNotKvexFile, e.Message);
        }
        if (list.files.Contains(null!))
            throw Unusable(KaldorKvexErrorCode.kKvexHeaderError, "It has a null where a file belongs.");
        return list.version == CurrentVersion
            ? list
            : throw Unusable(KaldorKvexErrorCode.kVersionError, $"It has version {list.version}.");
    }

    /// <summary>Returns the number of entries under "files"; null if there is no such array.</summary>
    static int? CountFiles(ReadOnlySpan<byte> json)
    {
        int? count = null;
        var reader = new Utf8JsonReader(json);
        reader.Read();
        while (reader.Read() && reader.TokenType == JsonTokenType.PropertyName)
        {
            bool isFiles = reader.ValueTextEquals("files"u8);
            reader.Read();
            if (!isFiles || reader.TokenType != JsonTokenType.StartArray)
            {
                reader.Skip();
                continue;
            }
            for (count ??= 0; reader.Read() && reader.TokenType != JsonTokenType.EndArray; count++)
                reader.Skip();
        }
        return count;
    }

    internal static DownloadFault Unusable(int code, string reason) =>
        new(FaultKind.WrongContent, code, $"The list of the package cannot be used. {reason}");
}

public sealed class PackageFile
{
    /// <summary>Where it lies on the server, beside the list, and below the package's folder here. Empty for a file that is gone.</summary>
    public string path = "";

    /// <summary>In lowercase.</summary>
    public string md5 = "";
    public long size;
    public List<string> labels = [];

    /// <summary>The name under which a store takes it, for a bundle its hash. Empty for what is no member of a store.</summary>
    public string store = "";
}
