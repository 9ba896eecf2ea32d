using Engine;
using ScriptHost;

[assembly: ScriptApiOf(typeof(Stream), WithoutMembers = true)]

namespace ScriptHost;

/// <summary>
/// The methods of streams for scripts. The members of <see cref="Stream"/> itself are not exported, because they read into
/// arrays, of which scripts would only have copies.
/// </summary>
public static class StreamMembers
{
    /// <summary>Reads the next bytes. Returns fewer bytes than requested only at the end of the stream.</summary>
    public static byte[] Read(this Stream stream, int count)
    {
        Limits.ReadBytes.Check(count);
        byte[] bytes = new byte[count];
        return bytes[..stream.ReadAtLeast(bytes, count, throwOnEndOfStream: false)];
    }
}
