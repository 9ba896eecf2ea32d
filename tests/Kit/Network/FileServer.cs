using System.Collections.Concurrent;
using System.Net;
using System.Net.Sockets;
using System.Text;

namespace Tests;

/// <summary>The way in which the file server responds to a request.</summary>
public enum Answer
{
    Whole,

    /// <summary>Sends half of the file and keeps the connection open.</summary>
    StandStill,

    /// <summary>Sends half of the file, then closes the connection.</summary>
    HangUp,
    NotFound,
}

/// <summary>A local HTTP server for files that can also simulate failures.</summary>
public sealed class FileServer : IDisposable
{
    readonly TcpListener listener = new(IPAddress.Loopback, 0);
    readonly CancellationTokenSource closing = new();
    readonly Func<string, byte[]> contentOf;
    readonly TaskCompletionSource gathered = new();
    int open;

    /// <param name="contentOf">Returns the content of the file at a path.</param>
    public FileServer(Func<string, byte[]> contentOf)
    {
        this.contentOf = contentOf;
        listener.Start();
        // The main thread cannot accept connections: some tests block it while they wait for responses.
        _ = Task.Run(Accept);
    }

    /// <summary>Gets or sets the response to requests for which <see cref="AnswerTo"/> is not set.</summary>
    public Answer Answer { get; set; }

    /// <summary>
    /// Selects the response by path and request count, which starts at 1 for each path. Overrides <see cref="Answer"/>.
    /// </summary>
    public Func<string, int, Answer>? AnswerTo { get; init; }

    /// <summary>Gets the requested paths in the order of the requests.</summary>
    public ConcurrentQueue<string> Requests { get; } = [];

    /// <summary>
    /// Gets or sets the number of transfers that must be active at the same time before the server completes any of them.
    /// </summary>
    public int Gathers { get; set; } = 1;

    /// <summary>Gets the maximum number of simultaneous transfers, without stalled ones.</summary>
    public int MostAtOnce { get; private set; }

    public string UrlOf(string path) => $"http://{listener.LocalEndpoint}/{path}";

    public void Dispose()
    {
        closing.Cancel();
        listener.Stop();
    }

    async Task Accept()
    {
        while (!closing.IsCancellationRequested)
            _ = Serve(await listener.AcceptTcpClientAsync(closing.Token));
    }

    async Task Serve(TcpClient client)
    {
        using TcpClient connection = client;
        await using NetworkStream stream = client.GetStream();
        using var reader = new StreamReader(stream);
        string request = await reader.ReadLineAsync(closing.Token) ?? "";
        while (await reader.ReadLineAsync(closing.Token) is { Length: > 0 }) { }
        string path = request.Split(' ')[1].TrimStart('/');
        Answer answer = AnswerTo?.Invoke(path, Requests.Count(other => other == path) + 1) ?? Answer;
        // Select the response first: a test that waits for the request may then change it for the next one.
        Requests.Enqueue(path);
        byte[] content = contentOf(path);

        string status = answer == Answer.NotFound ? "404 Not Found" : "200 OK";
        string head = $"HTTP/1.1 {status}\r\nContent-Length: {content.Length}\r\nConnection: close\r\n\r\n";
        await stream.WriteAsync(Encoding.ASCII.GetBytes(head), closing.Token);
        await stream.WriteAsync(content.AsMemory(0, content.Length / 2), closing.Token);
        if (answer == Answer.StandStill)
            await Task.Delay(Timeout.Infinite, closing.Token);
        lock (closing)
        {
            MostAtOnce = Math.Max(MostAtOnce, ++open);
            if (open == Gathers)
                gathered.TrySetResult();
        }
        await gathered.Task.WaitAsync(closing.Token);
        await Task.Delay(20, closing.Token); // An excess transfer would start now.
        lock (closing)
            open--;
        if (answer != Answer.HangUp)
            await stream.WriteAsync(content.AsMemory(content.Length / 2), closing.Token);
    }
}
