using System.Globalization;
using System.Security.Cryptography;

namespace Sdk.Desktop;

/// <summary>
/// Creates and checks password hashes. The stored text contains the number of iterations, the salt and the hash. Each call takes
/// about 25 ms.
/// </summary>
static class PasswordHash
{
    const int Iterations = 100_000;
    const int HashLength = 32;

    public static string Create(string password)
    {
        byte[] salt = RandomNumberGenerator.GetBytes(16);
        return $"{Iterations}${Convert.ToBase64String(salt)}${Convert.ToBase64String(ComputeHash(password, salt, Iterations))}";
    }

    /// <summary>Returns whether a password matches a stored hash. Returns false if no hash is stored.</summary>
    public static bool Matches(string password, string storedHash)
    {
        if (storedHash.Split('$') is not [var iterations, var salt, var hash])
            return false;
        byte[] actualHash = ComputeHash(
            password,
            Convert.FromBase64String(salt),
            int.Parse(iterations, CultureInfo.InvariantCulture)
        );
        return CryptographicOperations.FixedTimeEquals(actualHash, Convert.FromBase64String(hash));
    }

    static byte[] ComputeHash(string password, byte[] salt, int iterations) =>
        Rfc2898DeriveBytes.Pbkdf2(password, salt, iterations, HashAlgorithmName.SHA256, HashLength);
}
