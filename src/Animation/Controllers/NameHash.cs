using System.IO.Hashing;
using System.Text;

namespace Engine.Animation;

/// <summary>
/// Calculates the hashes of the names of states, state machines and parameters: the CRC-32 of the name in UTF-8.
/// </summary>
static class NameHash
{
    public static int Compute(string name)
    {
        Span<byte> buffer = stackalloc byte[256];
        return (int)
            Crc32.HashToUInt32(
                Encoding.UTF8.TryGetBytes(name, buffer, out int length) ? buffer[..length] : Encoding.UTF8.GetBytes(name)
            );
    }
}
