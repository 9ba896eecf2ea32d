using System.Collections.Concurrent;
using System.Net;
using System.Net.Sockets;
using System.Security.Cryptography;
using System.Text;
using Engine;
using Kaldor;

namespace Download.Tests;

/// <summary>
/// A request that the server received: the path, the first requested byte, which is null without a range, and the number of
/// earlier requests for the path.
/// </summary>
/// <param name="BypassesCaches">Whether the request bypasses caches.</param>
sealed record ReceivedRequest(string Path, long? RangeStart, int PreviousRequests, bool BypassesCaches);

/// <summary>A fault of the server or the connection. By default, the response is correct.</summary>
sealed record ServerFault
{
    public static readonly ServerFault None = new();

    /// <summary>Gets the HTTP status of an empty response, or 0 for the normal response.</summary>
    public int Status { get; init; }

    /// <summary>Gets the number of body bytes after which the server closes the connection.</summary>
    public int? CutAfter { get; init; }

    /// <summary>Gets the number of body bytes after which the server stops sending.</summary>
    public int? StallAfter { get; init; }

    /// <summary>Gets whether the server sends the complete file instead of the requested range.</summary>
    public bool IgnoresRange { get; init; }

    /// <summary>Gets the maximum length of a range. The response header specifies the actual range.</summary>
    public int MaxRangeLength { get; init; } = int.MaxValue;

    /// <summary>Gets whether the server sends the start of the file but declares it as the requested range.</summary>
    public bool DeclaresWrongRange { get; init; }

    /// <summary>Gets whether the server declares another range than the requested one.</summary>
    public bool SendsOtherRange { get; init; }

    /// <summary>Gets whether the server sends the requested range even if the file has changed.</summary>
    public bool IgnoresCondition { get; init; }

    /// <summary>Gets the content that replaces the file, or null.</summary>
    public byte[]? Replacement { get; init; }

    /// <summary>Gets whether the server sends data endlessly, without a length.</summary>
    public bool IsEndless { get; init; }
}

/// <summary>
/// A local HTTP server for the files and the list of a package. It supports persistent connections and ranges, and can simulate
/// faults of a server or a connection.
/// </summary>
sealed class PackageServer : IDisposable
{
    public const string ListPath = "list.json";

    readonly TcpListener listener = new(IPAddress.Loopback, 0);
    readonly CancellationTokenSource shutdown = new();
    long sentBytes;

    public PackageServer()
    {
        listener.Start();
        // The main thread cannot accept connections, as it waits for responses.
        _ = Task.Run(AcceptConnections);
    }

    /// <summary>Gets the files of the package. Null is a gap in the list.</summary>
    public List<(string Path, byte[] Content, string[] Labels, bool IsBundle)?> Files { get; } = [];

    /// <summary>Gets or sets the function that selects the fault for a request.</summary>
    public Func<ReceivedRequest, ServerFault> SelectFault { get; set; } = _ => ServerFault.None;

    /// <summary>Gets or sets the function that changes the package list before it is sent.</summary>
    public Func<string, string> TransformList { get; set; } = text => text;

    public ConcurrentQueue<ReceivedRequest> Requests { get; } = [];

    /// <summary>Gets the total number of body bytes that were sent.</summary>
    public long SentBytes => Interlocked.Read(ref sentBytes);

    /// <summary>Gets or sets the callback after each chunk, with the total number of sent bytes.</summary>
    public Action<long>? OnSent { get; set; }

    public string Url => $"http://{listener.LocalEndpoint}/";

    public string ListUrl => Url + ListPath;

    public static string Md5(byte[] content) => Convert.ToHexStringLower(MD5.HashData(content));

    public void Add(string path, byte[] content, params string[] labels) => Files.Add((path, content, labels, false));

    public void AddBundle(string path, byte[] content, params string[] labels) => Files.Add((path, content, labels, true));

    public void Replace(string path, byte[] content)
    {
        int index = Files.FindIndex(file => file?.Path == path);
        Files[index] = (path, content, Files[index]!.Value.Labels, Files[index]!.Value.IsBundle);
    }

    public void Dispose()
    {
        shutdown.Cancel();
        listener.Stop();
    }

    string CreateList()
    {
        var list = new PackageList();
        foreach (var file in Files)
        {
            list.files.Add(
                file is not { } entry
                    ? new()
                    : new()
                    {
                        path = entry.Path,
                        md5 = Md5(entry.Content),
                        size = entry.Content.Length,
                        labels = [.. entry.Labels],
                        store = entry.IsBundle ? Md5(entry.Content) : "",
                    }
            );
        }
        return TransformList(JsonUtility.ToJson(list));
    }

    async Task AcceptConnections()
    {
        while (!shutdown.IsCancellationRequested)
            _ = HandleConnection(await listener.AcceptTcpClientAsync(shutdown.Token));
    }

    async Task HandleConnection(TcpClient client)
    {
        using TcpClient connection = client;
        await using NetworkStream stream = client.GetStream();
        using var reader = new StreamReader(stream);
        while (await reader.ReadLineAsync(shutdown.Token) is { Length: > 0 } request)
        {
            var headers = new Dictionary<string, string>(StringComparer.OrdinalIgnoreCase);
            while (await reader.ReadLineAsync(shutdown.Token) is { Length: > 0 } line)
                headers[line.Split(':')[0]] = line[(line.IndexOf(':') + 1)..].Trim();
            string path = Uri.UnescapeDataString(request.Split(' ')[1].TrimStart('/'));
            if (!await Respond(stream, path, headers))
                return;
        }
    }

    /// <summary>Sends the response and returns whether the connection stays open.</summary>
    async Task<bool> Respond(NetworkStream stream, string path, Dictionary<string, string> headers)
    {
        byte[]? content =
            path == ListPath ? Encoding.UTF8.GetBytes(CreateList()) : Files.FirstOrDefault(file => file?.Path == path)?.Content;
        headers.TryGetValue("Range", out string? range);
        long? from = range is null ? null : long.Parse(range["bytes=".Length..].Split('-')[0]);
        ReceivedRequest request;
        lock (Requests)
            Requests.Enqueue(
                request = new(path, from, Requests.Count(other => other.Path == path), headers.ContainsKey("Cache-Control"))
            );
        ServerFault fault = SelectFault(request);
        content = fault.Replacement ?? content;
        int status =
            fault.Status > 0 ? fault.Status
            : content is null ? 404
            : 200;
        if (status != 200)
        {
            await Write(stream, $"HTTP/1.1 {status} No\r\nContent-Length: 0\r\nRetry-After: 1\r\n\r\n");
            return true;
        }
        if (fault.IsEndless)
        {
            await Write(stream, "HTTP/1.1 200 OK\r\nConnection: close\r\n\r\n");
            return await SendBody(stream, content!, fault with { CutAfter = int.MaxValue }, endless: true);
        }

        string tag = $"\"{Md5(content!)}\"";
        bool isChanged =
            !fault.IgnoresCondition && headers.TryGetValue("If-Range", out string? requestedTag) && requestedTag != tag;
        string extraHeaders = $"ETag: {tag}\r\n";
        byte[] body = content!;
        if (from >= content!.Length && !fault.IgnoresRange && !isChanged)
        {
            await Write(stream, "HTTP/1.1 416 No\r\nContent-Length: 0\r\n\r\n");
            return true;
        }
        if (from is { } start && !fault.IgnoresRange && !isChanged)
        {
            string end = range!.Split('-')[1];
            long last = Math.Min(end == "" ? content.Length - 1 : long.Parse(end), start + fault.MaxRangeLength - 1);
            body = fault.DeclaresWrongRange ? content[..(int)(content.Length - start)] : content[(int)start..(int)(last + 1)];
            start += fault.SendsOtherRange ? 1 : 0;
            status = 206;
            extraHeaders += $"Content-Range: bytes {start}-{start + body.Length - 1}/{content.Length}\r\n";
        }
        await Write(stream, $"HTTP/1.1 {status} OK\r\nContent-Length: {body.Length}\r\n{extraHeaders}\r\n");
        return await SendBody(stream, body, fault, endless: false);
    }

    async Task<bool> SendBody(NetworkStream stream, byte[] body, ServerFault fault, bool endless)
    {
        const int chunkSize = 16 * 1024;
        int byteLimit = Math.Min(fault.CutAfter ?? int.MaxValue, fault.StallAfter ?? int.MaxValue);
        for (long position = 0; endless || position < body.Length; )
        {
            int offset = endless ? 0 : (int)position;
            int count = (int)Math.Min(Math.Min(chunkSize, body.Length - offset), byteLimit - position);
            if (count == 0)
            {
                if (fault.StallAfter is not null)
                    await Task.Delay(Timeout.Infinite, shutdown.Token);
                return false;
            }
            await stream.WriteAsync(body.AsMemory(offset, count), shutdown.Token);
            position += count;
            long total = Interlocked.Add(ref sentBytes, count);
            OnSent?.Invoke(total);
        }
        return true;
    }

    async Task Write(NetworkStream stream, string text) => await stream.WriteAsync(Encoding.ASCII.GetBytes(text), shutdown.Token);
}
