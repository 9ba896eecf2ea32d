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
    static readonly JsonDocumentOptions handwritten = new()
    {
        CommentHandling = JsonCommentHandling.Skip,
        AllowTrailingCommas = true,
    };

    readonly string expiredPath = path + ".expired";
    readonly Lock access = new();
    volatile Known? known;

    sealed record Known(JsonObject Content, DateTime Written);

    public JsonArray Zones => List("zones");

    public JsonArray Roles => List("roles");

    JsonArray List(string name) => Read()[name]?.DeepClone() as JsonArray ?? [];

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
    public long ExpiredUntil(string userId) => DataUtils.GetLong(ReadExpired(), userId);

    public void Expire(string userId, long until)
    {
        lock (access)
        {
            JsonObject expired = ReadExpired();
            expired[userId] = until;
            WholeFile.Write(expiredPath, Json.Write(expired), isPrivate: true);
        }
    }

    JsonObject ReadExpired() => File.Exists(expiredPath) ? Parse(expiredPath) : [];

    JsonObject Read()
    {
        if (!File.Exists(path))
            Make();
        DateTime written = File.GetLastWriteTimeUtc(path);
        if (known is not { } state || state.Written != written)
            known = state = new(Parse(path), written);
        return state.Content;
    }

    static JsonObject Parse(string path)
    {
        try
        {
            JsonObject content =
                JsonNode.Parse(File.ReadAllText(path), documentOptions: handwritten) as JsonObject
                ?? throw new JsonException("It does not contain a JSON object.");
            _ = content.Count; // throws an exception if a name occurs twice
            return content;
        }
        catch (Exception fault) when (fault is JsonException or ArgumentException)
        {
            throw new InvalidDataException($"Cannot read {path}: {fault.Message}", fault);
        }
    }

    /// <summary>Creates the file. If several clients do this at the same time, the first file is kept.</summary>
    void Make()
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
        string made = $"{path}.{Environment.ProcessId}";
        WholeFile.Write(made, content.ToJsonString(new() { WriteIndented = true }), isPrivate: true);
        try
        {
            File.Move(made, path);
        }
        catch (IOException) when (File.Exists(path))
        {
            File.Delete(made);
        }
    }
}
