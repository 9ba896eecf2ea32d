using System.Text.Json;

namespace Engine.Rendering;

/// <summary>
/// A file format for binary data: a line of JSON that describes the data, followed by the data itself. The header is readable in
/// any text editor.
/// </summary>
static class JsonHeaderFile
{
    /// <summary>Reads the header and returns the data.</summary>
    public static ReadOnlyMemory<byte> Read<T>(string path, ReadOnlyMemory<byte> content, ref T header)
    {
        int end = content.Span.IndexOf((byte)'\n');
        if (end < 0)
            throw new InvalidDataException($"Cannot read {path}: it does not start with a line of JSON.");
        using var json = JsonDocument.Parse(content[..end]);
        new StoreReader(path).Read(ValueFormat.Get<T>(), ref header, json.RootElement, "header");
        return content[(end + 1)..];
    }

    public static byte[] Write<T>(T header, ReadOnlySpan<byte> data)
    {
        using var indented = JsonDocument.Parse(StoreWriter.Write(writer => ValueFormat.Get<T>().Write(header, writer)));
        return [.. JsonSerializer.SerializeToUtf8Bytes(indented.RootElement), (byte)'\n', .. data];
    }
}
