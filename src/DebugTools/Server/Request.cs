using System.Globalization;
using System.Text;

namespace VoskEngine;

/// <summary>A request to the <see cref="WebServer"/>.</summary>
public sealed class Request
{
    /// <summary>The maximum size in bytes of the header, and of the body.</summary>
    const int MaxSize = 1 << 20;

    public required string method { get; init; }
    public required string path { get; init; }
    public required string protocol { get; init; }
    public Headers headers { get; } = new();
    public string? body { get; private set; }

    /// <summary>Gets the unprocessed body of a form, or null if the request contains no form or no body.</summary>
    public string? query { get; private set; }

    public override string ToString() => $"{method} {path} {protocol}\r\n{headers}\r\n";

    /// <summary>Reads a request. Returns null if the request is invalid or too long.</summary>
    internal static async Task<Request?> Read(Stream stream, CancellationToken cancellationToken)
    {
        var buffer = new byte[4096];
        int length = 0;
        int bodyOffset;
        while ((bodyOffset = FindBody(buffer.AsSpan(0, length))) < 0)
        {
            if (length == MaxSize)
                return null;
            if (length == buffer.Length)
                Array.Resize(ref buffer, length * 2);
            int bytesRead = await stream.ReadAsync(buffer.AsMemory(length), cancellationToken);
            if (bytesRead == 0)
                return null;
            length += bytesRead;
        }

        string[] lines = Encoding.UTF8.GetString(buffer, 0, bodyOffset).Split('\n');
        string[] parts = lines[0].Trim().Split(' ');
        if (parts is not [var method, var path, var protocol])
            return null;
        var request = new Request
        {
            method = method,
            path = path,
            protocol = protocol,
        };
        foreach (string line in lines.Skip(1))
            request.headers.AddHeaderLine(line);

        if (request.headers.Contains("Content-Length"))
        {
            if (
                !int.TryParse(request.headers.Get("Content-Length"), NumberStyles.None, null, out int contentLength)
                || contentLength > MaxSize
            )
                return null;
            byte[] content = new byte[contentLength];
            int bufferedCount = Math.Min(contentLength, length - bodyOffset);
            buffer.AsSpan(bodyOffset, bufferedCount).CopyTo(content);
            await stream.ReadExactlyAsync(content.AsMemory(bufferedCount), cancellationToken);
            request.body = Encoding.UTF8.GetString(content);
        }
        if (request.headers.Get("Content-Type").Contains("application/x-www-form-urlencoded", StringComparison.OrdinalIgnoreCase))
            request.query = request.body;
        return request;
    }

    /// <summary>Returns the offset of the request body, or -1 if the header is incomplete.</summary>
    static int FindBody(ReadOnlySpan<byte> bytes)
    {
        for (int start = 0; ; )
        {
            int lineLength = bytes[start..].IndexOf((byte)'\n');
            if (lineLength < 0)
                return -1;
            bool isEmpty = bytes.Slice(start, lineLength).Trim((byte)'\r').IsEmpty;
            start += lineLength + 1;
            if (isEmpty && start > lineLength + 1)
                return start;
        }
    }
}
