using System.Globalization;
using System.Security.Cryptography;

namespace Sdk.Desktop;

/// <summary>
/// Creates and checks password hashes. The stored text contains the number of iterations, the salt and the hash. Each call takes
/// about 25 ms.
/// </summary>
static class SaltedHash
{
    const int Rounds = 100_000;
    const int Length = 32;

    public static string Of(string password)
    {
        byte[] salt = RandomNumberGenerator.GetBytes(16);
        return $"{Rounds}${Convert.ToBase64String(salt)}${Convert.ToBase64String(Hash(password, salt, Rounds))}";
    }

    /// <summary>Returns whether a password matches a stored hash. Returns false if no hash is stored.</summary>
    public static bool Fits(string password, string stored)
    {
        if (stored.Split('$') is not [var rounds, var salt, var hash])
            return false;
        byte[] given = Hash(password, Convert.FromBase64String(salt), int.Parse(rounds, CultureInfo.InvariantCulture));
        return CryptographicOperations.FixedTimeEquals(given, Convert.FromBase64String(hash));
    }

    static byte[] Hash(string password, byte[] salt, int rounds) =>
        Rfc2898DeriveBytes.Pbkdf2(password, salt, rounds, HashAlgorithmName.SHA256, Length);
}
