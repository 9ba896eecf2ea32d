using System.Globalization;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json;

namespace GameServer;

/// <summary>
/// Validates login tokens, which consist of a user ID, a time and a signature, separated by full stops. The client shares the
/// signing key with game servers in a file. A file next to it specifies which tokens were revoked. Both files are read at every
/// login.
/// </summary>
public sealed class TokenValidator(string serversFile)
{
    /// <summary>Returns the ID of the user, or null if the token is invalid or revoked.</summary>
    public long? GetUser(string token)
    {
        int end = token.LastIndexOf('.');
        if (end < 0 || !File.Exists(serversFile))
            return null;
        using var servers = JsonDocument.Parse(
            File.ReadAllText(serversFile),
            new() { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true }
        );
        byte[] key = servers.RootElement.GetProperty("tokenKey").GetBytesFromBase64();
        if (key.Length == 0)
            return null;
        string signature = Convert.ToHexStringLower(HMACSHA256.HashData(key, Encoding.ASCII.GetBytes(token[..end])));
        if (
            !CryptographicOperations.FixedTimeEquals(
                Encoding.ASCII.GetBytes(signature),
                Encoding.ASCII.GetBytes(token[(end + 1)..])
            )
        )
            return null;
        string[] parts = token[..end].Split('.');
        return long.Parse(parts[1], CultureInfo.InvariantCulture) > GetRevocationTime(parts[0])
            ? long.Parse(parts[0], CultureInfo.InvariantCulture)
            : null;
    }

    long GetRevocationTime(string user)
    {
        if (!File.Exists(serversFile + ".expired"))
            return 0;
        using var expired = JsonDocument.Parse(File.ReadAllText(serversFile + ".expired"));
        return expired.RootElement.TryGetProperty(user, out JsonElement time) ? time.GetInt64() : 0;
    }
}
