using System.Security.Cryptography;
using System.Text.Json;
using System.Text.Json.Nodes;
using Ambrix.AssetBundles;
using Engine;
using UNBridgeLib;

namespace Sdk.Desktop;

/// <summary>
/// The file that the platform side shares with the game servers. It contains the zones with their servers, the roles, and the key
/// that signs login tokens. Operators can edit it. A missing file is created, with a server on this computer. The file next to
/// it, with the extension ".expired", lists expired tokens.
/// </summary>
sealed class ServerFile(string path)
{
    static readonly JsonDocumentOptions parseOptions = new()
    {
        CommentHandling = JsonCommentHandling.Skip,
        AllowTrailingCommas = true,
    };

    readonly string expiredPath = path + ".expired";
    readonly Lock expiredLock = new();
    volatile CachedContent? cache;

    sealed record CachedContent(JsonObject Content, DateTime WriteTime);

    public JsonArray Zones => GetList("zones");

    public JsonArray Roles => GetList("roles");

    JsonArray GetList(string name) => Read()[name]?.DeepClone() as JsonArray ?? [];

    /// <summary>
    /// Gets the key that signs login tokens. Throws an <see cref="InvalidDataException"/> if it is missing, because anyone could
    /// forge tokens without a key.
    /// </summary>
    public byte[] TokenKey
    {
        get
        {
            string text = DataUtils.GetString(Read(), "tokenKey");
            byte[] key = new byte[text.Length];
            return Convert.TryFromBase64String(text, key, out int length) && length > 0
                ? key[..length]
                : throw new InvalidDataException($"{path} has no tokenKey in base64.");
        }
    }

    /// <summary>
    /// Returns the time up to which a user's tokens have expired, in milliseconds since 1970. Tokens that were created later are
    /// valid.
    /// </summary>
    public long GetExpirationTime(string userId) => DataUtils.GetLong(ReadExpired(), userId);

    public void ExpireTokens(string userId, long until)
    {
        lock (expiredLock)
        {
            JsonObject expired = ReadExpired();
            expired[userId] = until;
            AtomicFile.Write(expiredPath, Json.Serialize(expired), isPrivate: true);
        }
    }

    JsonObject ReadExpired() => File.Exists(expiredPath) ? Parse(expiredPath) : [];

    JsonObject Read()
    {
        if (!File.Exists(path))
            CreateFile();
        DateTime writeTime = File.GetLastWriteTimeUtc(path);
        if (cache is not { } cached || cached.WriteTime != writeTime)
            cache = cached = new(Parse(path), writeTime);
        return cached.Content;
    }

    static JsonObject Parse(string path)
    {
        try
        {
            JsonObject content =
                JsonNode.Parse(File.ReadAllText(path), documentOptions: parseOptions) as JsonObject
                ?? throw new JsonException("It does not contain a JSON object.");
            _ = content.Count; // throws an exception if a name occurs twice
            return content;
        }
        catch (Exception exception) when (exception is JsonException or ArgumentException)
        {
            throw new InvalidDataException($"Cannot read {path}: {exception.Message}", exception);
        }
    }

    /// <summary>Creates the file. If several clients do this at the same time, the first file is kept.</summary>
    void CreateFile()
    {
        var server = new QMSDK.QMServerModel
        {
            serverId = 1,
            serverName = "This machine",
            serverType = 1,
            serverEntry = "127.0.0.1:7000",
            opStatus = 1,
            realServerId = 1,
            onlineLoad = 1,
            pingAddr = "127.0.0.1:7000",
        };
        var content = new JsonObject
        {
            ["tokenKey"] = Convert.ToBase64String(RandomNumberGenerator.GetBytes(32)),
            ["zones"] = new JsonArray(
                new JsonObject
                {
                    ["zoneId"] = 1,
                    ["zoneName"] = "Home",
                    ["servers"] = new JsonArray(JsonNode.Parse(JsonUtility.ToJson(server))),
                }
            ),
            ["roles"] = new JsonArray(),
        };
        string temporaryPath = $"{path}.{Environment.ProcessId}";
        AtomicFile.Write(temporaryPath, content.ToJsonString(new() { WriteIndented = true }), isPrivate: true);
        try
        {
            File.Move(temporaryPath, path);
        }
        catch (IOException) when (File.Exists(path))
        {
            File.Delete(temporaryPath);
        }
    }
}
