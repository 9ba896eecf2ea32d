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

    /// <summary>
    /// The response was not received or saved completely, for example because the connection failed, the time limit was
    /// exceeded or the request was aborted.
    /// </summary>
    NetworkError,

    /// <summary>The server responded with an error status.</summary>
    HttpError,
}

/// <summary>
/// Downloads a URL to memory or to a file. The download runs in the background, independently of the frames. A routine can yield
/// the request to wait for it. All errors are reported by <see cref="result"/> and <see cref="error"/>.
/// </summary>
public sealed class WebRequest(string url, string? filePath = null) : IEnumerator, IDisposable
{
    /// <summary>The maximum size in bytes of the body that is kept from an error response.</summary>
    const int MaxErrorBodySize = 1 << 20;

    const string TemporarySuffix = ".part";

    /// <summary>The maximum number of characters of the file name that are used in the name of the temporary file.</summary>
    const int MaxNamePrefixLength = 50;

    static readonly HttpClient client = HttpClientFactory.Create(new() { PooledConnectionLifetime = TimeSpan.FromMinutes(5) });

    readonly CancellationTokenSource cancellation = new();
    Task? downloadTask;
    Action<WebRequest>? completionListeners;
    bool isCompletionReported;
    byte[] body = [];
    string? charset;
    long receivedBytes;
    long expectedBytes;
    volatile bool isAborted;
    volatile bool isFinished;

    public string url { get; } = url;

    /// <summary>
    /// Gets or sets the time limit for the whole request in seconds. 0 means no limit. Must be set before <see cref="Send"/>.
    /// </summary>
    public int timeout { get; set; }

    public bool isDone => isFinished;

    public WebRequestResult result { get; private set; }

    /// <summary>Gets the error message, or an empty string if there was no error.</summary>
    public string error { get; private set; } = "";

    /// <summary>Gets the HTTP status code, or 0 if there is no response.</summary>
    public int responseCode { get; private set; }

    public long downloadedBytes => Interlocked.Read(ref receivedBytes);

    /// <summary>
    /// Gets the progress from 0 to 1. If the server does not send the length of the response, the progress is 0 until the end.
    /// </summary>
    public float downloadProgress
    {
        get
        {
            long length = Interlocked.Read(ref expectedBytes);
            return result == WebRequestResult.Success ? 1f
                : length > 0 ? Math.Min(1f, (float)((double)downloadedBytes / length))
                : 0f;
        }
    }

    /// <summary>
    /// Gets the body of the response. The array is empty until the request is done, and if the response was saved to a file.
    /// </summary>
    public byte[] data => isFinished ? body : [];

    /// <summary>
    /// Gets the body as text. The encoding from the response headers is only used if the body is not valid UTF-8, because many
    /// servers specify a wrong one.
    /// </summary>
    public string text =>
        new StreamReader(new MemoryStream(data), Utf8.IsValid(data) ? Encoding.UTF8 : GetEncoding(charset)).ReadToEnd();

    /// <summary>
    /// Raised on the main thread when the request is done. A listener that is added later is called immediately.
    /// </summary>
    public event Action<WebRequest> Completed
    {
        add
        {
            if (isCompletionReported)
                value(this);
            else
                completionListeners += value;
        }
        remove => completionListeners -= value;
    }

    /// <summary>Starts the request. Further calls have no effect.</summary>
    public void Send()
    {
        if (downloadTask is not null)
            return;
        if (timeout > 0)
            cancellation.CancelAfter(TimeSpan.FromSeconds(timeout));
        downloadTask = Task.Run(Run);
    }

    /// <summary>Stops an unfinished request with an error and deletes its incomplete file.</summary>
    public void Abort()
    {
        if (isFinished)
            return;
        isAborted = true;
        cancellation.Cancel();
    }

    /// <summary>Blocks the calling thread until the request is done.</summary>
    public void Wait() => (downloadTask ?? throw new InvalidOperationException("The request has not been sent.")).Wait();

    public void Dispose() => Abort();

    object? IEnumerator.Current => null;

    bool IEnumerator.MoveNext() => !isFinished;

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
                isAborted ? "The request was aborted."
                : cancellation.IsCancellationRequested ? $"The request took more than {timeout} s."
                : HttpClientFactory.GetErrorMessage(e);
            result = WebRequestResult.NetworkError;
        }
        isFinished = true;
        MainThread.Post(ReportCompletion);
    }

    async Task<WebRequestResult> Fetch()
    {
        using HttpResponseMessage response = await client.GetAsync(
            url,
            HttpCompletionOption.ResponseHeadersRead,
            cancellation.Token
        );
        responseCode = (int)response.StatusCode;
        charset = response.Content.Headers.ContentType?.CharSet;
        Interlocked.Exchange(ref expectedBytes, response.Content.Headers.ContentLength ?? 0);
        if (response.IsSuccessStatusCode && filePath is null)
            Limits.WebResponse.Check(expectedBytes);
        await using Stream responseStream = await response.Content.ReadAsStreamAsync(cancellation.Token);
        // Some servers compress texts without being asked to. Files are saved without decompression, because their checksums
        // refer to the transmitted data.
        bool isCompressed = filePath is null && response.Content.Headers.ContentEncoding.Contains("gzip");
        await using Stream source = isCompressed ? new GZipStream(responseStream, CompressionMode.Decompress) : responseStream;
        if (!response.IsSuccessStatusCode)
            body = await ReadToMemory(source, MaxErrorBodySize);
        else if (filePath is null)
            body = await ReadToMemory(source, Limits.WebResponse.Maximum + 1);
        else
            await ReadToFile(source, filePath);
        if (response.IsSuccessStatusCode)
            return WebRequestResult.Success;
        error = $"HTTP {responseCode} {response.ReasonPhrase}";
        return WebRequestResult.HttpError;
    }

    async Task<byte[]> ReadToMemory(Stream source, long maxLength)
    {
        using var target = new UnmanagedBuffer();
        await Copy(
            source,
            data =>
            {
                target.Append(data.Span);
                return default;
            },
            maxLength
        );
        return target.Length <= Limits.WebResponse.Maximum ? target.Span.ToArray() : throw Limits.WebResponse.CreateException();
    }

    /// <summary>
    /// Downloads to a temporary file and renames it when it is complete. The temporary name is unique, because other requests,
    /// even of other clients, may download the same file.
    /// </summary>
    async Task ReadToFile(Stream source, string path)
    {
        path = Path.GetFullPath(path);
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        // Shorten the name: the suffix makes it longer, and file systems limit the length of names.
        string pathPrefix = Path.GetFileName(path) is { Length: > MaxNamePrefixLength } name
            ? Path.Combine(Path.GetDirectoryName(path)!, name[..MaxNamePrefixLength])
            : path;
        DeleteAbandonedFiles(pathPrefix);
        string temporaryPath = $"{pathPrefix}.{Guid.NewGuid():N}{TemporarySuffix}";
        try
        {
            await using var target = new FileStream(temporaryPath, FileMode.CreateNew, FileAccess.Write, FileShare.None);
            await Copy(source, data => target.WriteAsync(data, cancellation.Token), long.MaxValue);
            await target.FlushAsync();
            File.Move(temporaryPath, path, overwrite: true);
        }
        catch
        {
            File.Delete(temporaryPath);
            throw;
        }
    }

    /// <summary>
    /// Deletes the incomplete files of clients that were killed during a download of the same file. Files that are still in use
    /// are locked.
    /// </summary>
    static void DeleteAbandonedFiles(string pathPrefix)
    {
        foreach (
            string abandonedFile in Directory.GetFiles(
                Path.GetDirectoryName(pathPrefix)!,
                $"{Path.GetFileName(pathPrefix)}.*{TemporarySuffix}"
            )
        )
        {
            try
            {
                using FileStream exclusiveAccess = File.Open(abandonedFile, FileMode.Open, FileAccess.Write, FileShare.None);
                File.Delete(abandonedFile);
            }
            catch (IOException) { }
        }
    }

    async Task Copy(Stream source, Func<ReadOnlyMemory<byte>, ValueTask> write, long remaining)
    {
        var buffer = new byte[65536];
        int count;
        while (remaining > 0 && (count = await source.ReadAsync(buffer, cancellation.Token)) > 0)
        {
            count = (int)Math.Min(count, remaining);
            remaining -= count;
            await write(buffer.AsMemory(0, count));
            Interlocked.Add(ref receivedBytes, count);
        }
    }

    static Encoding GetEncoding(string? charset)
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

    void ReportCompletion()
    {
        isCompletionReported = true;
        Listeners.Call(completionListeners, this);
        completionListeners = null;
    }
}
