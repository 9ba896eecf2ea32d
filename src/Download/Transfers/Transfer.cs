using System.Buffers;
using System.Collections.Concurrent;
using System.Diagnostics;
using System.Net;
using System.Net.Http.Headers;
using Engine;
using static Kaldor.KaldorDownloadErrorCode;

namespace Kaldor;

/// <summary>
/// Downloads one file into a <see cref="PartFile"/>. A transfer resumes interrupted downloads, tries other hosts, and checks the
/// received data. The caller then moves the complete file to its path.
/// </summary>
sealed class Transfer(FileSource source, SpeedLimit limit)
{
    const int BufferSize = 256 * 1024;

    /// <summary>
    /// The size in bytes below which the version of a file with an MD5 hash is not recorded, because downloading it again costs
    /// little.
    /// </summary>
    const int MinVersionedSize = 1 << 20;

    static readonly HttpClient client = HttpClientFactory.Create(
        new()
        {
            ConnectTimeout = TimeSpan.FromSeconds(15),
            PooledConnectionLifetime = TimeSpan.FromMinutes(5),
            UseCookies = false,
        }
    );

    /// <summary>The time without received data after which a transfer counts as idle.</summary>
    static readonly TimeSpan idleTimeout = TimeSpan.FromSeconds(2);

    /// <summary>
    /// The servers that recently provided no data, with the time of the failed attempt. For one minute after that time, other
    /// servers are tried first.
    /// </summary>
    static readonly ConcurrentDictionary<string, long> silentServers = new();

    long receivedBytes;
    long transferredBytes;
    long latestActivity = Stopwatch.GetTimestamp();
    volatile bool isWaitingForRetry;

    /// <summary>Gets or sets the time without received data after which a request is canceled.</summary>
    internal static TimeSpan ReceiveTimeout { get; set; } = TimeSpan.FromSeconds(20);

    /// <summary>
    /// Gets or sets the first pause after an error. Each further pause is twice as long, up to ten times the first one.
    /// </summary>
    internal static TimeSpan InitialRetryDelay { get; set; } = TimeSpan.FromSeconds(1);

    /// <summary>Gets the number of bytes of the file that exist, including those from earlier runs.</summary>
    public long ReceivedBytes
    {
        get => Interlocked.Read(ref receivedBytes);
        // The estimate is used until the part is open, which takes a while for a large file.
        init => receivedBytes = value;
    }

    /// <summary>Gets the number of bytes received over the network.</summary>
    public long TransferredBytes => Interlocked.Read(ref transferredBytes);

    /// <summary>Gets the size of the file in bytes, or -1 if it is unknown.</summary>
    public long Size { get; private set; } = source.Size;

    /// <summary>Gets the host of the latest request.</summary>
    public string Host { get; private set; } = source.Address.Host;

    /// <summary>Gets whether the transfer is idle: it is waiting for the server or for the next attempt.</summary>
    public bool IsIdle => isWaitingForRetry || Stopwatch.GetElapsedTime(Interlocked.Read(ref latestActivity)) > idleTimeout;

    /// <summary>
    /// Gets or sets whether proxies must not answer from their cache, which may contain an old version. Set automatically after
    /// a server error or wrong content.
    /// </summary>
    public bool BypassesCaches { get; set; }

    /// <summary>Called in the background when an attempt has failed and the transfer waits for the next one.</summary>
    public Action? OnIdle { get; init; }

    /// <summary>Called in the background when a response arrives, and before a further attempt.</summary>
    public Action<DownloadStatus>? OnStatusChanged { get; init; }

    /// <summary>
    /// Downloads the file into a part. Throws a <see cref="DownloadException"/> if this fails, and an
    /// <see cref="OperationCanceledException"/> if the transfer was stopped. The received data then remains in the part, unless
    /// its content was wrong.
    /// </summary>
    public async Task Run(PartFile part, CancellationToken cancellationToken)
    {
        DownloadException? error = null;
        long maxLength = part.Length;
        Interlocked.Exchange(ref receivedBytes, part.Length);
        part.CheckDiskSpace(Size - part.Length);
        var addresses = source.BackupAddresses.Prepend(source.Address).Distinct().ToList();
        for (int attempt = 1; ; attempt++)
        {
            foreach (var address in addresses.OrderBy(WasRecentlySilent).ToArray())
            {
                Host = address.Host;
                if (error is not null)
                    OnStatusChanged?.Invoke(DownloadStatus.Retry);
                try
                {
                    await DownloadFrom(address, part, cancellationToken);
                    return;
                }
                catch (DownloadException e) when (e.Kind != DownloadErrorKind.Disk)
                {
                    error = e;
                }
                if (error.Kind == DownloadErrorKind.WrongContent)
                    ClearPart(part);
                BypassesCaches |= error.Kind is DownloadErrorKind.WrongContent or DownloadErrorKind.ServerError;
                // Only attempts without progress are counted, because an unreliable connection can still deliver the file in
                // pieces.
                if (part.Length > maxLength)
                    (maxLength, attempt) = (part.Length, 1);
                else if (error.Kind == DownloadErrorKind.Connection)
                    silentServers[address.Authority] = Stopwatch.GetTimestamp();
                if (
                    error.Kind == DownloadErrorKind.Unavailable
                    || attempt >= (address == source.Address ? source.MaxAttempts : source.MaxBackupAttempts)
                )
                    addresses.Remove(address);
            }
            if (addresses.Count == 0)
                throw error!;
            TimeSpan delay = InitialRetryDelay * Math.Min(10, Math.Pow(2, attempt - 1));
            await WaitForRetry(error!.RetryAfter > delay ? error.RetryAfter : delay, cancellationToken);
        }
    }

    static bool WasRecentlySilent(Uri address) =>
        silentServers.TryGetValue(address.Authority, out long since) && Stopwatch.GetElapsedTime(since) < TimeSpan.FromMinutes(1);

    async Task WaitForRetry(TimeSpan delay, CancellationToken cancellationToken)
    {
        isWaitingForRetry = true;
        OnIdle?.Invoke();
        await Task.Delay(delay, cancellationToken);
        Interlocked.Exchange(ref latestActivity, Stopwatch.GetTimestamp());
        isWaitingForRetry = false;
    }

    async Task DownloadFrom(Uri address, PartFile part, CancellationToken cancellationToken)
    {
        bool isResumed = part.Length > 0;
        if (!isResumed || part.Length != source.Size)
        {
            while (!await RequestData(address, part, cancellationToken))
                ClearPart(part);
        }
        if (CheckContent(part) is not { } error)
        {
            source.Reader?.Invoke(part);
            return;
        }
        if (!isResumed)
            throw error;
        // The existing data was wrong, or the server sent another range than it announced. Start again.
        ClearPart(part);
        await DownloadFrom(address, part, cancellationToken);
    }

    /// <summary>
    /// Requests the missing data. Returns false if the response cannot be appended to the part, so that the download must start
    /// again.
    /// </summary>
    async Task<bool> RequestData(Uri address, PartFile part, CancellationToken cancellationToken)
    {
        using var timeout = CancellationTokenSource.CreateLinkedTokenSource(cancellationToken);
        timeout.CancelAfter(ReceiveTimeout);
        try
        {
            using var request = new HttpRequestMessage(HttpMethod.Get, address);
            bool isRangeRequested = AddRangeHeaders(request, part);
            request.Headers.CacheControl = BypassesCaches ? new() { NoCache = true } : null;
            using HttpResponseMessage response = await client.SendAsync(
                request,
                HttpCompletionOption.ResponseHeadersRead,
                timeout.Token
            );
            bool isRangeResponse = response.StatusCode == HttpStatusCode.PartialContent;
            bool isExpectedRange = isRangeResponse
                ? response.Content.Headers.ContentRange?.From == source.StartOffset + part.Length && IsSameVersion(response, part)
                : response.StatusCode != HttpStatusCode.RequestedRangeNotSatisfiable;
            if (!isExpectedRange && part.Length > 0)
                return false;
            // Some successful responses, such as 204, contain no file.
            if ((int)response.StatusCode is not (200 or 203 or 206))
                throw DownloadException.FromResponse(response);
            if (!isExpectedRange)
                throw new DownloadException(DownloadErrorKind.WrongContent, kUnknownCheck, "The server sent a different range.");
            if (isRangeRequested && !isRangeResponse && (source.StartOffset > 0 || source.EndOffset >= 0))
                throw new DownloadException(DownloadErrorKind.Unavailable, kHttp200, "The server does not support ranges.");
            SetSize(GetAnnouncedSize(response, part));
            if (!isRangeResponse)
                ClearPart(part);
            if (part.Length == 0)
                part.Version = source.Md5 != "" && source.Size < MinVersionedSize ? "" : GetVersion(response);
            part.CheckDiskSpace(Size - part.Length);
            OnStatusChanged?.Invoke(DownloadStatus.Connected);
            await using Stream body = await response.Content.ReadAsStreamAsync(timeout.Token);
            await ReceiveBody(body, part, timeout, cancellationToken);
            return true;
        }
        catch (OperationCanceledException) when (!cancellationToken.IsCancellationRequested)
        {
            throw new DownloadException(
                DownloadErrorKind.Connection,
                kReadTimeOut,
                $"{address.Host} sent no data for {ReceiveTimeout.TotalSeconds} s."
            );
        }
        catch (HttpRequestException e)
        {
            throw DownloadException.FromConnectionError(e);
        }
        catch (UriFormatException e)
        {
            throw new DownloadException(
                DownloadErrorKind.Unavailable,
                kUrlInvalid,
                $"The server redirected to an invalid address. {e.Message}"
            );
        }
    }

    async Task ReceiveBody(Stream body, PartFile part, CancellationTokenSource timeout, CancellationToken cancellationToken)
    {
        try
        {
            while (true)
            {
                timeout.CancelAfter(ReceiveTimeout);
                // Read one byte more than expected, to detect a file that is too long.
                int maxCount = Size < 0 ? BufferSize : (int)Math.Min(BufferSize, Size - part.Length + 1);
                byte[] buffer = ArrayPool<byte>.Shared.Rent(maxCount);
                int bytesRead;
                try
                {
                    bytesRead = await body.ReadAsync(buffer.AsMemory(0, limit.GetChunkSize(maxCount)), timeout.Token);
                }
                catch (IOException e)
                {
                    throw DownloadException.FromConnectionError(e);
                }
                Interlocked.Exchange(ref latestActivity, Stopwatch.GetTimestamp());
                if (bytesRead == 0)
                {
                    ArrayPool<byte>.Shared.Return(buffer);
                    return;
                }
                if (part.Length + bytesRead > Math.Min(Size < 0 ? long.MaxValue : Size, source.MaxBytes))
                    throw new DownloadException(
                        DownloadErrorKind.WrongContent,
                        kUnknownCheck,
                        "The server sent more data than expected."
                    );
                await part.Append(buffer, bytesRead);
                Interlocked.Add(ref receivedBytes, bytesRead);
                Interlocked.Add(ref transferredBytes, bytesRead);
                await limit.Wait(bytesRead, cancellationToken);
            }
        }
        finally
        {
            await part.FinishHashing();
        }
    }

    /// <summary>
    /// Adds the headers that request only the missing data, on the condition that the file has not changed. Returns whether the
    /// request specifies a range.
    /// </summary>
    bool AddRangeHeaders(HttpRequestMessage request, PartFile part)
    {
        // Without a version identifier, only an MD5 hash could show whether the old and the new data belong together.
        if (part.Length > 0 && part.Version == "" && source.Md5 == "")
            ClearPart(part);
        long startOffset = source.StartOffset + part.Length;
        if (startOffset == 0 && source.EndOffset < 0)
            return false;
        request.Headers.Range = new(startOffset, source.EndOffset < 0 ? null : source.EndOffset);
        if (part.Length > 0 && part.Version != "")
            request.Headers.TryAddWithoutValidation("If-Range", part.Version);
        return true;
    }

    /// <summary>
    /// Returns whether a response has the same version as the part. Some servers ignore If-Range, but the response still contains
    /// the version.
    /// </summary>
    static bool IsSameVersion(HttpResponseMessage response, PartFile part) =>
        part.Length == 0
        || part.Version == ""
        || GetVersion(response) is var version && (version == "" || version == part.Version);

    /// <summary>Returns the version identifier for If-Range: a strong ETag, or else the modification time.</summary>
    static string GetVersion(HttpResponseMessage response) =>
        response.Headers.ETag is { IsWeak: false } tag ? tag.Tag
        : response.Content.Headers.LastModified is { } modificationTime ? modificationTime.ToString("r")
        : "";

    /// <summary>Returns the size of the file according to a response. A server may send less than the requested range.</summary>
    long? GetAnnouncedSize(HttpResponseMessage response, PartFile part)
    {
        HttpContentHeaders headers = response.Content.Headers;
        return response.StatusCode != HttpStatusCode.PartialContent ? headers.ContentLength
            : source.EndOffset < 0 && headers.ContentRange?.Length is { } fullLength ? fullLength - source.StartOffset
            : part.Length + headers.ContentLength;
    }

    /// <summary>
    /// Sets the size of the file. Throws an exception if the response cannot be the file, for example if it is the login page of
    /// a network. The part is kept.
    /// </summary>
    void SetSize(long? announcedSize)
    {
        if (source.Size >= 0 && announcedSize is not null && announcedSize != source.Size)
            throw new DownloadException(
                DownloadErrorKind.ServerError,
                kUnknownCheck,
                $"The file on the server has {announcedSize} bytes instead of {source.Size}."
            );
        if (source.Size < 0)
            Size = announcedSize ?? -1;
    }

    /// <summary>
    /// Checks the received data. Returns an error if it is wrong, or null. Throws an exception if data is missing.
    /// </summary>
    DownloadException? CheckContent(PartFile part)
    {
        if (Size >= 0 && part.Length < Size)
            throw new DownloadException(
                DownloadErrorKind.Connection,
                kUnknownNetworkError,
                $"Only {part.Length} of {Size} bytes were received."
            );
        if (Size >= 0 && part.Length > Size)
            return new(DownloadErrorKind.WrongContent, kUnknownCheck, $"Received {part.Length} bytes instead of {Size}.");
        return source.Md5 == "" || part.GetMd5() == source.Md5
            ? null
            : new(DownloadErrorKind.WrongContent, kMd5Invalid, "The received file has a different MD5 hash.");
    }

    void ClearPart(PartFile part)
    {
        part.Clear();
        Interlocked.Exchange(ref receivedBytes, 0);
    }
}
