using System.Text.Json;
using Engine;
using Logging;

namespace Kaldor;

/// <summary>
/// The list of a package's files, which lies on the server beside them and is written by the packer. The place of a file in the
/// list is its number, which it keeps from version to version; where a file is gone, an empty entry stays.
/// </summary>
public sealed class PackageList
{
    public const int CurrentVersion = 1;

    public int version = CurrentVersion;
    public List<PackageFile> files = [];

    public static PackageList Read(string json)
    {
        PackageList list;
        try
        {
            list = JsonUtility.FromJson<PackageList>(json);
        }
        catch (JsonException e)
        {
            throw Unusable(KaldorKvexErrorCode.kIsNotKvexFile, e.Message);
        }
        // Another record, such as {"error":"..."}, would pass for an empty list, by which all files here are deleted.
        if (!HasFiles(json))
            throw Unusable(KaldorKvexErrorCode.kIsNotKvexFile, "It names no files.");
        if (list.files.Contains(null!))
            throw Unusable(KaldorKvexErrorCode.kKvexHeaderError, "It has a null where a file belongs.");
        return list.version == CurrentVersion
            ? list
            : throw Unusable(KaldorKvexErrorCode.kVersionError, $"It has version {list.version}.");
    }

    static bool HasFiles(string json)
    {
        using var document = JsonDocument.Parse(json);
        return document.RootElement.TryGetProperty("files", out JsonElement files) && files.ValueKind == JsonValueKind.Array;
    }

    internal static DownloadFault Unusable(int code, string reason) =>
        new(FaultKind.WrongContent, code, $"The list of the package cannot be used. {Printable.Quote(reason)}");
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
