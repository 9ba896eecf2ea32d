using System.Globalization;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json;

namespace GameServer;

/// <summary>
/// Knows by their login tokens who players are: user, time and signature, with full stops between. The key stands in the file that the
/// client shares with game servers, the tokens that are no longer good in another one beside it. Both are read at every login.
/// </summary>
public sealed class TokenCheck(string serversFile)
{
    /// <summary>The user's id; null when the token is nobody's or no longer good.</summary>
    public long? UserOf(string token)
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
        string[] signed = token[..end].Split('.');
        return long.Parse(signed[1], CultureInfo.InvariantCulture) > ExpiredUntil(signed[0])
            ? long.Parse(signed[0], CultureInfo.InvariantCulture)
            : null;
    }

    long ExpiredUntil(string user)
    {
        if (!File.Exists(serversFile + ".expired"))
            return 0;
        using var expired = JsonDocument.Parse(File.ReadAllText(serversFile + ".expired"));
        return expired.RootElement.TryGetProperty(user, out JsonElement until) ? until.GetInt64() : 0;
    }
}
