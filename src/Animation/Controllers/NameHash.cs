using System.Text;

namespace Engine.Animation;

/// <summary>The numbers that stand for the names of states, machines and parameters: the CRC-32 of the name in UTF-8.</summary>
static class NameHash
{
    static readonly uint[] table = MakeTable();

    public static int Of(string name)
    {
        Span<byte> room = stackalloc byte[256];
        ReadOnlySpan<byte> text = Encoding.UTF8.TryGetBytes(name, room, out int length)
            ? room[..length]
            : Encoding.UTF8.GetBytes(name);
        uint hash = uint.MaxValue;
        foreach (byte b in text)
            hash = table[(byte)hash ^ b] ^ hash >> 8;
        return (int)~hash;
    }

    static uint[] MakeTable()
    {
        var made = new uint[256];
        for (uint i = 0; i < made.Length; i++)
        {
            uint value = i;
            for (int bit = 0; bit < 8; bit++)
                value = (value & 1) != 0 ? 0xEDB88320 ^ value >> 1 : value >> 1;
            made[i] = value;
        }
        return made;
    }
}
