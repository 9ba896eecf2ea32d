using System.Collections;
using System.IO.Compression;
using System.Text;
using System.Text.Unicode;
using Engine.Events;

namespace Engine;

public enum WebRequestResult
{
    InProgress,
    Success,

    /// <summary>No complete answer came: no connection, a broken one, the time was up, or the request was aborted.</summary>
    NetworkError,

    /// <summary>The server answered that it does not give what was asked for.</summary>
    HttpError,
}

/// <summary>
/// Fetches what a URL names, into memory or into a file. The work goes on in the background, whether frames pass or not;
/// a routine can wait for the request itself. Whatever goes wrong ends the request and is told by its result.
/// </summary>
public sealed class WebRequest(string url, string? file = null) : IEnumerator, IDisposable
{
    /// <summary>How much is kept of an answer that is an error. It says what went wrong; a server may send any amount.</summary>
    const int MostOfAnError = 1 << 20;

    const string Unfinished = ".part";

    /// <summary>How much of its own name an unfinished file has.</summary>
    const int LongestStart = 50;

    static readonly HttpClient client = WebClients.Create(new() { PooledConnectionLifetime = TimeSpan.FromMinutes(5) });

    readonly CancellationTokenSource ending = new();
    Task? work;
    Action<WebRequest>? completed;
    bool announced;
    byte[] body = [];
    string? charset;
    long received;
    long expected;
    volatile bool aborted;
    volatile bool done;

    public string url { get; } = url;

    /// <summary>Seconds for the whole request; 0 sets no limit.</summary>
    public int timeout { get; set; }

    public bool isDone => done;

    public WebRequestResult result { get; private set; }

    /// <summary>What went wrong; empty while nothing did.</summary>
    public string error { get; private set; } = "";

    /// <summary>The server's status number, 0 without an answer.</summary>
    public int responseCode { get; private set; }

    public long downloadedBytes => Interlocked.Read(ref received);

    /// <summary>From 0 to 1. It stays 0 to the end when the server does not tell the length.</summary>
    public float downloadProgress
    {
        get
        {
            long length = Interlocked.Read(ref expected);
            return result == WebRequestResult.Success ? 1f
                : length > 0 ? Math.Min(1f, (float)((double)downloadedBytes / length))
                : 0f;
        }
    }

    /// <summary>The answer's body, once the request is done; empty when it went into a file.</summary>
    public byte[] data => done ? body : [];

    /// <summary>
    /// The body as text. Many servers name some encoding for texts in UTF-8, so what they say counts only for others.
    /// </summary>
    public string text =>
        new StreamReader(new MemoryStream(data), Utf8.IsValid(data) ? Encoding.UTF8 : EncodingOf(charset)).ReadToEnd();

    /// <summary>Runs on the main thread when the request is done, at once for who comes later.</summary>
    public event Action<WebRequest> Completed
    {
        add
        {
            if (announced)
                value(this);
            else
                completed += value;
        }
        remove => completed -= value;
    }

    /// <summary>Starts the request; a second call changes nothing.</summary>
    public void Send()
    {
        if (work is not null)
            return;
        if (timeout > 0)
            ending.CancelAfter(TimeSpan.FromSeconds(timeout));
        work = Task.Run(Run);
    }

    /// <summary>Ends a request that is not done with an error. What a file has received so far is deleted.</summary>
    public void Abort()
    {
        if (done)
            return;
        aborted = true;
        ending.Cancel();
    }

    /// <summary>Blocks until the request is done.</summary>
    public void Wait() => (work ?? throw new InvalidOperationException("The request was not sent.")).Wait();

    public void Dispose() => Abort();

    object? IEnumerator.Current => null;

    bool IEnumerator.MoveNext() => !done;

    void IEnumerator.Reset() => throw new NotSupportedException();

    async Task Run()
    {
        try
        {
            result = await Fetch();
        }
        catch (Exception e)
        {
            error =
                aborted ? "The request was aborted."
                : ending.IsCancellationRequested ? $"The request took more than {timeout} s."
                : WebClients.Describe(e);
            result = WebRequestResult.NetworkError;
        }
        done = true;
        MainThread.Post(Announce);
    }

    async Task<WebRequestResult> Fetch()
    {
        using HttpResponseMessage response = await client.GetAsync(url, HttpCompletionOption.ResponseHeadersRead, ending.Token);
        responseCode = (int)response.StatusCode;
        charset = response.Content.Headers.ContentType?.CharSet;
        Interlocked.Exchange(ref expected, response.Content.Headers.ContentLength ?? 0);
        if (response.IsSuccessStatusCode && file is null)
            Limits.WebAnswer.Check(expected);
        await using Stream answer = await response.Content.ReadAsStreamAsync(ending.Token);
        // Some servers compress texts without being asked to. Files are stored as they arrive, because their checksums are of that form.
        bool isPacked = file is null && response.Content.Headers.ContentEncoding.Contains("gzip");
        await using Stream source = isPacked ? new GZipStream(answer, CompressionMode.Decompress) : answer;
        if (!response.IsSuccessStatusCode)
            body = await ReadToMemory(source, MostOfAnError);
        else if (file is null)
            body = await ReadToMemory(source, Limits.WebAnswer.Most + 1);
        else
            await ReadToFile(source, file);
        if (response.IsSuccessStatusCode)
            return WebRequestResult.Success;
        error = $"HTTP {responseCode} {response.ReasonPhrase}";
        return WebRequestResult.HttpError;
    }

    async Task<byte[]> ReadToMemory(Stream source, long most)
    {
        using var target = new UnmanagedBuffer();
        await Copy(
            source,
            data =>
            {
                target.Append(data.Span);
                return default;
            },
            most
        );
        return target.Length <= Limits.WebAnswer.Most ? target.Span.ToArray() : throw Limits.WebAnswer.Refusal();
    }

    /// <summary>
    /// The file appears when it is whole. Until then it has a name of its own, because other requests, also those of other
    /// clients, may fetch the same.
    /// </summary>
    async Task ReadToFile(Stream source, string path)
    {
        path = Path.GetFullPath(path);
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        // The name is to be longer, and systems limit that.
        string start = Path.GetFileName(path) is { Length: > LongestStart } name
            ? Path.Combine(Path.GetDirectoryName(path)!, name[..LongestStart])
            : path;
        DeleteAbandoned(start);
        string unfinished = $"{start}.{Guid.NewGuid():N}{Unfinished}";
        try
        {
            await using var target = new FileStream(unfinished, FileMode.CreateNew, FileAccess.Write, FileShare.None);
            await Copy(source, data => target.WriteAsync(data, ending.Token), long.MaxValue);
            await target.FlushAsync();
            File.Move(unfinished, path, overwrite: true);
        }
        catch
        {
            File.Delete(unfinished);
            throw;
        }
    }

    /// <summary>Deletes what requests for the same file have left whose client was killed. Those that go on hold a lock.</summary>
    static void DeleteAbandoned(string start)
    {
        foreach (string old in Directory.GetFiles(Path.GetDirectoryName(start)!, $"{Path.GetFileName(start)}.*{Unfinished}"))
        {
            try
            {
                using FileStream mine = File.Open(old, FileMode.Open, FileAccess.Write, FileShare.None);
                File.Delete(old);
            }
            catch (IOException) { }
        }
    }

    async Task Copy(Stream source, Func<ReadOnlyMemory<byte>, ValueTask> write, long most)
    {
        var buffer = new byte[65536];
        int count;
        while (most > 0 && (count = await source.ReadAsync(buffer, ending.Token)) > 0)
        {
            count = (int)Math.Min(count, most);
            most -= count;
            await write(buffer.AsMemory(0, count));
            Interlocked.Add(ref received, count);
        }
    }

    static Encoding EncodingOf(string? charset)
    {
        try
        {
            string name = charset?.Trim('"') ?? "";
            return CodePagesEncodingProvider.Instance.GetEncoding(name) ?? Encoding.GetEncoding(name);
        }
        catch (Exception e) when (e is ArgumentException or NotSupportedException)
        {
            return Encoding.UTF8;
        }
    }

    void Announce()
    {
        announced = true;
        Listeners.Call(completed, this);
        completed = null;
    }
}
