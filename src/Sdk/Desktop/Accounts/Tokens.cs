using System.Globalization;
using System.Security.Cryptography;
using System.Text;

namespace Sdk.Desktop;

/// <summary>
/// Login tokens: the user's id, the time and a signature over both, with full stops between. Game servers check them with the same key.
/// They take tokens of up to 511 characters; these have about 80.
/// </summary>
static class Tokens
{
    public static string Make(ServerFile servers, string userId)
    {
        // The clock may have been set back since the user's former tokens expired.
        long now = Math.Max(DateTimeOffset.UtcNow.ToUnixTimeMilliseconds(), servers.ExpiredUntil(userId) + 1);
        string signed = string.Create(CultureInfo.InvariantCulture, $"{userId}.{now}");
        return $"{signed}.{Sign(servers, signed)}";
    }

    /// <summary>The user whose token it is; null when it is nobody's or no longer good.</summary>
    public static string? Check(ServerFile servers, string token)
    {
        if (token.Split('.') is not [var userId, var time, var signature])
            return null;
        bool isGenuine = CryptographicOperations.FixedTimeEquals(
            Encoding.UTF8.GetBytes(signature),
            Encoding.UTF8.GetBytes(Sign(servers, $"{userId}.{time}"))
        );
        return isGenuine && long.Parse(time, CultureInfo.InvariantCulture) > servers.ExpiredUntil(userId) ? userId : null;
    }

    /// <summary>Ends a token that was good, and all that its user got before.</summary>
    public static void Expire(ServerFile servers, string token)
    {
        string[] parts = token.Split('.');
        long made = long.Parse(parts[1], CultureInfo.InvariantCulture);
        servers.Expire(parts[0], Math.Max(DateTimeOffset.UtcNow.ToUnixTimeMilliseconds(), made));
    }

    static string Sign(ServerFile servers, string text) =>
        Convert.ToHexStringLower(HMACSHA256.HashData(servers.TokenKey, Encoding.UTF8.GetBytes(text)));
}
