using System.Text.Json;

namespace Engine.Rendering;

/// <summary>
/// Files of much data: a line of JSON that says what follows, readable in any editor, and the data behind it.
/// </summary>
static class HeadedFile
{
    /// <summary>Fills in the header and gives the data.</summary>
    public static ReadOnlyMemory<byte> Read<T>(string path, ReadOnlyMemory<byte> content, ref T header)
    {
        int end = content.Span.IndexOf((byte)'\n');
        if (end < 0)
            throw new InvalidDataException($"{path} does not begin with a line of JSON");
        using var json = JsonDocument.Parse(content[..end]);
        new StoreReader(path).Read(ValueFormat.Of<T>(), ref header, json.RootElement, "header");
        return content[(end + 1)..];
    }

    public static byte[] Write<T>(T header, ReadOnlySpan<byte> data)
    {
        using var indented = JsonDocument.Parse(StoreWriter.Write(writer => ValueFormat.Of<T>().Write(header, writer)));
        return [.. JsonSerializer.SerializeToUtf8Bytes(indented.RootElement), (byte)'\n', .. data];
    }
}
