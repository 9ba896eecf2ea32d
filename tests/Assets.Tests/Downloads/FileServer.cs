using System.Collections.Concurrent;
using System.Net;
using System.Net.Sockets;
using System.Text;

namespace Assets.Tests.Downloads;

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

/// <summary>An HTTP server on this machine with one file, which it gives for every path, or does not.</summary>
sealed class FileServer : IDisposable
{
    readonly TcpListener listener = new(IPAddress.Loopback, 0);
    readonly CancellationTokenSource closing = new();
    readonly TaskCompletionSource gathered = new();
    int open;

    public FileServer(byte[] content)
    {
        Content = content;
        listener.Start();
        // Not on the main thread, which waits for answers in some tests.
        _ = Task.Run(Accept);
    }

    public byte[] Content { get; }

    public volatile Answer Answer;

    /// <summary>The paths that were asked for, in their order.</summary>
    public ConcurrentQueue<string> Requests { get; } = [];

    /// <summary>No file is given whole before so many were under way at one time.</summary>
    public int Gathers { get; set; } = 1;

    /// <summary>The most files that were under way at one time.</summary>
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
        using var connection = client;
        await using var stream = client.GetStream();
        using var reader = new StreamReader(stream);
        string request = await reader.ReadLineAsync(closing.Token) ?? "";
        while (await reader.ReadLineAsync(closing.Token) is { Length: > 0 }) { }
        Requests.Enqueue(request.Split(' ')[1].TrimStart('/'));
        var answer = Answer;
        lock (closing)
        {
            MostAtOnce = Math.Max(MostAtOnce, ++open);
            if (open == Gathers)
                gathered.TrySetResult();
        }

        string status = answer == Answer.NotFound ? "404 Not Found" : "200 OK";
        string head = $"HTTP/1.1 {status}\r\nContent-Length: {Content.Length}\r\nConnection: close\r\n\r\n";
        await stream.WriteAsync(Encoding.ASCII.GetBytes(head), closing.Token);
        await stream.WriteAsync(Content.AsMemory(0, Content.Length / 2), closing.Token);
        if (answer == Answer.StandStill)
            await Task.Delay(Timeout.Infinite, closing.Token);
        await gathered.Task.WaitAsync(closing.Token);
        await Task.Delay(20, closing.Token); // One file too many would come now.
        lock (closing)
            open--;
        if (answer != Answer.HangUp)
            await stream.WriteAsync(Content.AsMemory(Content.Length / 2), closing.Token);
    }
}
