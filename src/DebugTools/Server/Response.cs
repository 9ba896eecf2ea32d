using System.Text;

namespace VoskEngine;

/// <summary>What the <see cref="WebServer"/> answers. Who handles no request leaves it as it is.</summary>
public sealed class Response
{
    readonly StringBuilder text = new();
    byte[]? dataBytes;

    public int statusCode { get; set; } = 404;
    public string message { get; set; } = "Not Found";
    public Headers headers { get; } = new();

    /// <summary>Adds to the body.</summary>
    public void Write(string part) => text.Append(part);

    /// <summary>Sends these bytes in the place of what was written.</summary>
    public void SetBytes(byte[] bytes) => dataBytes = bytes;

    internal byte[] ToBytes()
    {
        byte[] body = dataBytes ?? Encoding.UTF8.GetBytes(text.ToString());
        headers.Set("Connection", "Close");
        headers.Set("Content-Length", body.Length);
        return [.. Encoding.UTF8.GetBytes($"HTTP/1.1 {statusCode} {message}\r\n{headers}\r\n"), .. body];
    }
}
