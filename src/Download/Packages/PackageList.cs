using System.Text;
using System.Text.Json;
using Engine;
using Microsoft.Win32.SafeHandles;

namespace Kaldor;

/// <summary>
/// The list of a package's files. The packer writes it, and the server provides it next to the files. The index of a file is the
/// same in all versions; an empty entry replaces a removed file.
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
            throw CreateError(KaldorKvexErrorCode.kIsNotKvexFile, $"It is larger than {MaxSize} bytes.");
        using var json = new UnmanagedBuffer();
        var buffer = new byte[65536];
        for (int bytesRead; (bytesRead = RandomAccess.Read(file, buffer, json.Length)) > 0; )
            json.Append(buffer.AsSpan(0, bytesRead));
        return Read(json.Span);
    }

    static PackageList Read(ReadOnlySpan<byte> json)
    {
        // Skip the byte order mark that some editors write.
        if (json.StartsWith(Encoding.UTF8.Preamble))
            json = json[Encoding.UTF8.Preamble.Length..];
        PackageList list;
        try
        {
            // Another JSON object, such as {"error":"..."}, would be read as an empty list, and all files of the package would be
            // deleted.
            if (CountFiles(json) is not { } count)
                throw CreateError(KaldorKvexErrorCode.kIsNotKvexFile, "It contains no list of files.");
            // Check the number of entries first, because an entry needs more memory than its text.
            Limits.ListEntries.Check(count);
            list = JsonUtility.FromJson<PackageList>(json);
        }
        catch (Exception e) when (e is JsonException or InvalidDataException)
        {
            throw CreateError(KaldorKvexErrorCode.kIsNotKvexFile, e.Message);
        }
        if (list.files.Contains(null!))
            throw CreateError(KaldorKvexErrorCode.kKvexHeaderError, "It contains a null entry.");
        return list.version == CurrentVersion
            ? list
            : throw CreateError(KaldorKvexErrorCode.kVersionError, $"It has version {list.version}.");
    }

    /// <summary>Returns the number of entries in the array "files", or null if there is no such array.</summary>
    static int? CountFiles(ReadOnlySpan<byte> json)
    {
        int? count = null;
        var reader = new Utf8JsonReader(json);
        reader.Read();
        while (reader.Read() && reader.TokenType == JsonTokenType.PropertyName)
        {
            bool isFileArray = reader.ValueTextEquals("files"u8);
            reader.Read();
            if (!isFileArray || reader.TokenType != JsonTokenType.StartArray)
            {
                reader.Skip();
                continue;
            }
            for (count ??= 0; reader.Read() && reader.TokenType != JsonTokenType.EndArray; count++)
                reader.Skip();
        }
        return count;
    }

    internal static DownloadException CreateError(int code, string reason) =>
        new(DownloadErrorKind.WrongContent, code, $"The list of the package cannot be used. {reason}");
}

public sealed class PackageFile
{
    /// <summary>
    /// The path relative to the file list on the server, and relative to the package's directory on this computer. Empty for a
    /// removed file.
    /// </summary>
    public string path = "";

    /// <summary>The MD5 hash of the file in hexadecimal digits.</summary>
    public string md5 = "";
    public long size;
    public List<string> labels = [];

    /// <summary>
    /// The name of the file in a store. For an asset bundle, this is its hash. Empty if the file is not saved in a store.
    /// </summary>
    public string store = "";
}
