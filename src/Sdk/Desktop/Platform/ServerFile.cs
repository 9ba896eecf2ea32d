using System.Security.Cryptography;
using System.Text.Json;
using System.Text.Json.Nodes;
using Ambrix.AssetBundles;
using Engine;
using UNBridgeLib;

namespace Sdk.Desktop;

/// <summary>
/// The file that this platform side shares with the game servers: the zones with their servers, the roles on them, and the key that
/// signs login tokens. It may be edited; a missing one is made, with a server on this machine. Beside it lies a list of the tokens that
/// are no longer good.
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

    /// <summary>Without a key anybody could sign.</summary>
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

    /// <summary>Tokens of a user are good when they were made after this, in milliseconds since 1970.</summary>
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
                ?? throw new JsonException("It holds no JSON object.");
            _ = content.Count; // fails when a name comes twice
            return content;
        }
        catch (Exception fault) when (fault is JsonException or ArgumentException)
        {
            throw new InvalidDataException($"{path} cannot be read: {fault.Message}", fault);
        }
    }

    /// <summary>When several clients do this at once, the first file stays.</summary>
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
