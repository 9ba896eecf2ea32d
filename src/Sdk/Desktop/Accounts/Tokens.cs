using System.Globalization;
using System.Security.Cryptography;
using System.Text;

namespace Sdk.Desktop;

/// <summary>
/// Creates and checks login tokens. A token contains the user ID, the time and a signature over both, separated by periods. Game
/// servers check tokens with the same key. They accept up to 511 characters; these tokens have about 80.
/// </summary>
static class Tokens
{
    public static string Make(ServerFile servers, string userId)
    {
        // A new token must be later than the user's expired tokens, even if the clock was set back.
        long now = Math.Max(DateTimeOffset.UtcNow.ToUnixTimeMilliseconds(), servers.ExpiredUntil(userId) + 1);
        string signed = string.Create(CultureInfo.InvariantCulture, $"{userId}.{now}");
        return $"{signed}.{Sign(servers, signed)}";
    }

    /// <summary>Returns the user ID of a valid token, or null if the token is forged or has expired.</summary>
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

    /// <summary>Invalidates a valid token and all earlier tokens of its user.</summary>
    public static void Expire(ServerFile servers, string token)
    {
        string[] parts = token.Split('.');
        long made = long.Parse(parts[1], CultureInfo.InvariantCulture);
        servers.Expire(parts[0], Math.Max(DateTimeOffset.UtcNow.ToUnixTimeMilliseconds(), made));
    }

    static string Sign(ServerFile servers, string text) =>
        Convert.ToHexStringLower(HMACSHA256.HashData(servers.TokenKey, Encoding.UTF8.GetBytes(text)));
}
