using Engine;
using ScriptHost;

[assembly: ScriptApiOf(typeof(Stream), WithoutMembers = true)]

namespace ScriptHost;

/// <summary>What scripts can do with a stream. Its own members read into arrays, of which scripts would have copies.</summary>
public static class StreamMembers
{
    /// <summary>The next bytes; fewer at the end of the stream.</summary>
    public static byte[] Read(this Stream stream, int count)
    {
        Limits.ReadBytes.Check(count);
        byte[] bytes = new byte[count];
        return bytes[..stream.ReadAtLeast(bytes, count, throwOnEndOfStream: false)];
    }
}
