using System.Globalization;
using System.Security.Cryptography;
using System.Text;

namespace Sdk.Desktop;

/// <summary>
/// Creates and checks login tokens. A token contains the user ID, the time and a signature over both, separated by periods.
/// Game servers check tokens with the same key. They accept up to 511 characters; these tokens have about 100.
/// </summary>
static class LoginTokens
{
    public static string Create(ServerFile servers, string userId)
    {
        // A new token must be later than the user's expired tokens, even if the clock was set back.
        long now = Math.Max(DateTimeOffset.UtcNow.ToUnixTimeMilliseconds(), servers.GetExpirationTime(userId) + 1);
        string signedText = string.Create(CultureInfo.InvariantCulture, $"{userId}.{now}");
        return $"{signedText}.{Sign(servers, signedText)}";
    }

    /// <summary>Returns the user ID of a valid token, or null if the token is forged or has expired.</summary>
    public static string? GetUserId(ServerFile servers, string token)
    {
        if (token.Split('.') is not [var userId, var time, var signature])
            return null;
        bool isGenuine = CryptographicOperations.FixedTimeEquals(
            Encoding.UTF8.GetBytes(signature),
            Encoding.UTF8.GetBytes(Sign(servers, $"{userId}.{time}"))
        );
        return isGenuine && long.Parse(time, CultureInfo.InvariantCulture) > servers.GetExpirationTime(userId) ? userId : null;
    }

    /// <summary>Invalidates a valid token and all earlier tokens of its user.</summary>
    public static void Expire(ServerFile servers, string token)
    {
        string[] parts = token.Split('.');
        long creationTime = long.Parse(parts[1], CultureInfo.InvariantCulture);
        servers.ExpireTokens(parts[0], Math.Max(DateTimeOffset.UtcNow.ToUnixTimeMilliseconds(), creationTime));
    }

    static string Sign(ServerFile servers, string text) =>
        Convert.ToHexStringLower(HMACSHA256.HashData(servers.TokenKey, Encoding.UTF8.GetBytes(text)));
}
