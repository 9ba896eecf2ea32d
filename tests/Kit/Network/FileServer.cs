using System.Collections.Concurrent;
using System.Net;
using System.Net.Sockets;
using System.Text;

namespace Tests;

/// <summary>The way in which the file server responds to a request.</summary>
public enum FileResponse
{
    Complete,

    /// <summary>Sends half of the file and keeps the connection open.</summary>
    Stall,

    /// <summary>Sends half of the file, then closes the connection.</summary>
    Disconnect,
    NotFound,
}

/// <summary>A local HTTP server for files that can also simulate failures.</summary>
public sealed class FileServer : IDisposable
{
    readonly TcpListener listener = new(IPAddress.Loopback, 0);
    readonly CancellationTokenSource shutdown = new();
    readonly Func<string, byte[]> getContent;
    readonly TaskCompletionSource concurrencyReached = new();
    int activeCount;

    /// <param name="getContent">Returns the content of the file at a path.</param>
    public FileServer(Func<string, byte[]> getContent)
    {
        this.getContent = getContent;
        listener.Start();
        // The main thread cannot accept connections: some tests block it while they wait for responses.
        _ = Task.Run(AcceptConnections);
    }

    /// <summary>Gets or sets the response to all requests. It has no effect if <see cref="SelectResponse"/> is set.</summary>
    public FileResponse Response { get; set; }

    /// <summary>
    /// Selects the response by path and request count, which starts at 1 for each path. Overrides <see cref="Response"/>.
    /// </summary>
    public Func<string, int, FileResponse>? SelectResponse { get; init; }

    /// <summary>Gets the requested paths in the order of the requests.</summary>
    public ConcurrentQueue<string> Requests { get; } = [];

    /// <summary>
    /// Gets or sets the number of transfers that must be active at the same time before the server completes any of them.
    /// </summary>
    public int RequiredConcurrency { get; set; } = 1;

    /// <summary>
    /// Gets the highest number of simultaneous transfers that has occurred. Stalled transfers are not counted.
    /// </summary>
    public int MaxConcurrency { get; private set; }

    public string GetUrl(string path) => $"http://{listener.LocalEndpoint}/{path}";

    public void Dispose()
    {
        shutdown.Cancel();
        listener.Stop();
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
        string request = await reader.ReadLineAsync(shutdown.Token) ?? "";
        while (await reader.ReadLineAsync(shutdown.Token) is { Length: > 0 }) { }
        string path = request.Split(' ')[1].TrimStart('/');
        FileResponse response = SelectResponse?.Invoke(path, Requests.Count(other => other == path) + 1) ?? Response;
        // Select the response first: a test that waits for the request may then change it for the next one.
        Requests.Enqueue(path);
        byte[] content = getContent(path);

        string status = response == FileResponse.NotFound ? "404 Not Found" : "200 OK";
        string header = $"HTTP/1.1 {status}\r\nContent-Length: {content.Length}\r\nConnection: close\r\n\r\n";
        await stream.WriteAsync(Encoding.ASCII.GetBytes(header), shutdown.Token);
        await stream.WriteAsync(content.AsMemory(0, content.Length / 2), shutdown.Token);
        if (response == FileResponse.Stall)
            await Task.Delay(Timeout.Infinite, shutdown.Token);
        lock (shutdown)
        {
            MaxConcurrency = Math.Max(MaxConcurrency, ++activeCount);
            if (activeCount == RequiredConcurrency)
                concurrencyReached.TrySetResult();
        }
        await concurrencyReached.Task.WaitAsync(shutdown.Token);
        await Task.Delay(20, shutdown.Token); // An excess transfer would start now.
        lock (shutdown)
            activeCount--;
        if (response != FileResponse.Disconnect)
            await stream.WriteAsync(content.AsMemory(content.Length / 2), shutdown.Token);
    }
}
