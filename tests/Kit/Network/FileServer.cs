using System.Collections.Concurrent;
using System.Net;
using System.Net.Sockets;
using System.Text;

namespace Tests;

/// <summary>What the server does with a request.</summary>
public enum Answer
{
    Whole,

    /// <summary>Sends half of the file, then nothing more.</summary>
    StandStill,

    /// <summary>Sends half of the file, then closes the connection.</summary>
    HangUp,
    NotFound,
}

/// <summary>An HTTP server on this machine that gives files, or does not.</summary>
public sealed class FileServer : IDisposable
{
    readonly TcpListener listener = new(IPAddress.Loopback, 0);
    readonly CancellationTokenSource closing = new();
    readonly Func<string, byte[]> contentOf;
    readonly TaskCompletionSource gathered = new();
    int open;

    /// <param name="contentOf">The content of the file at a path.</param>
    public FileServer(Func<string, byte[]> contentOf)
    {
        this.contentOf = contentOf;
        listener.Start();
        // Not on the main thread, which waits for answers in some tests.
        _ = Task.Run(Accept);
    }

    /// <summary>What happens to requests.</summary>
    public Answer Answer { get; set; }

    /// <summary>The same by the path and the number of times that it was asked for; it comes first.</summary>
    public Func<string, int, Answer>? AnswerTo { get; init; }

    /// <summary>The paths that were asked for, in their order.</summary>
    public ConcurrentQueue<string> Requests { get; } = [];

    /// <summary>No file is given whole before so many were under way at one time.</summary>
    public int Gathers { get; set; } = 1;

    /// <summary>The most files that were under way at one time, without those that stood still.</summary>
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
        // Whoever waits for the request may then set the answer to the next one.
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
        await Task.Delay(20, closing.Token); // One file too many would come now.
        lock (closing)
            open--;
        if (answer != Answer.HangUp)
            await stream.WriteAsync(content.AsMemory(content.Length / 2), closing.Token);
    }
}
