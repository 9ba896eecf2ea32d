using System.Text;

namespace VoskEngine;

/// <summary>
/// A response of the <see cref="WebServer"/>. Without changes by a handler, it reports that the page was not found.
/// </summary>
public sealed class Response
{
    readonly StringBuilder text = new();
    byte[]? dataBytes;

    public int statusCode { get; set; } = 404;
    public string message { get; set; } = "Not Found";
    public Headers headers { get; } = new();

    /// <summary>Appends text to the body.</summary>
    public void Write(string part) => text.Append(part);

    /// <summary>Sets the body to binary data, which is sent instead of the written text.</summary>
    public void SetBytes(byte[] bytes) => dataBytes = bytes;

    internal byte[] ToBytes()
    {
        byte[] body = dataBytes ?? Encoding.UTF8.GetBytes(text.ToString());
        headers.Set("Connection", "Close");
        headers.Set("Content-Length", body.Length);
        return [.. Encoding.UTF8.GetBytes($"HTTP/1.1 {statusCode} {message}\r\n{headers}\r\n"), .. body];
    }
}
