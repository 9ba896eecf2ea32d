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
    const int Small = 1 << 20;

    static readonly HttpClient client = WebClients.Create(
        new()
        {
            ConnectTimeout = TimeSpan.FromSeconds(15),
            PooledConnectionLifetime = TimeSpan.FromMinutes(5),
            UseCookies = false,
        }
    );

    /// <summary>The time without received data after which a transfer counts as idle.</summary>
    static readonly TimeSpan patience = TimeSpan.FromSeconds(2);

    /// <summary>
    /// The servers that recently provided no data, with the time. Other servers are tried first for a minute, so that not every
    /// file waits for them.
    /// </summary>
    static readonly ConcurrentDictionary<string, long> silentSince = new();

    long received;
    long fetched;
    long latest = Stopwatch.GetTimestamp();
    volatile bool isResting;

    /// <summary>Gets or sets the time without received data after which a request is canceled.</summary>
    internal static TimeSpan Silence { get; set; } = TimeSpan.FromSeconds(20);

    /// <summary>
    /// Gets or sets the first pause after an error. Each further pause is twice as long, up to ten times the first one.
    /// </summary>
    internal static TimeSpan Pause { get; set; } = TimeSpan.FromSeconds(1);

    /// <summary>Gets the number of bytes of the file that exist, including those from earlier runs.</summary>
    public long Received
    {
        get => Interlocked.Read(ref received);
        // The estimate is used until the part is open, which takes a while for a large file.
        init => received = value;
    }

    /// <summary>Gets the number of bytes received over the network.</summary>
    public long Fetched => Interlocked.Read(ref fetched);

    /// <summary>Gets the size of the file in bytes, or -1 if it is unknown.</summary>
    public long Size { get; private set; } = source.Size;

    /// <summary>Gets the host of the latest request.</summary>
    public string Host { get; private set; } = source.Address.Host;

    /// <summary>Gets whether the transfer is idle: it is waiting for the server or for the next attempt.</summary>
    public bool IsResting => isResting || Stopwatch.GetElapsedTime(Interlocked.Read(ref latest)) > patience;

    /// <summary>
    /// Gets or sets whether proxies must not answer from their cache, which may contain an old version. This is set automatically
    /// after unexpected data was received.
    /// </summary>
    public bool PassesCaches { get; set; }

    /// <summary>Called in the background when the transfer becomes idle.</summary>
    public Action? Rested { get; init; }

    /// <summary>Called in the background when a response arrives, and before a further attempt.</summary>
    public Action<DownloadStatus>? Changed { get; init; }

    /// <summary>
    /// Downloads the file into a part. Throws a <see cref="DownloadFault"/> if this fails, and an
    /// <see cref="OperationCanceledException"/> if the transfer was stopped. In both cases, the received data remains in the
    /// part.
    /// </summary>
    public async Task Run(PartFile part, CancellationToken stop)
    {
        DownloadFault? fault = null;
        long furthest = part.Length;
        Interlocked.Exchange(ref received, part.Length);
        part.CheckRoom(Size - part.Length);
        var addresses = source.Backups.Prepend(source.Address).Distinct().ToList();
        for (int round = 1; ; round++)
        {
            foreach (var address in addresses.OrderBy(IsSilent).ToArray())
            {
                Host = address.Host;
                if (fault is not null)
                    Changed?.Invoke(DownloadStatus.Retry);
                try
                {
                    await Try(address, part, stop);
                    return;
                }
                catch (DownloadFault e) when (e.Kind != FaultKind.Disk)
                {
                    fault = e;
                }
                if (fault.Kind == FaultKind.WrongContent)
                    Clear(part);
                PassesCaches |= fault.Kind is FaultKind.WrongContent or FaultKind.Trouble;
                // Only attempts without progress are counted, because an unreliable connection can still deliver the file in
                // pieces.
                if (part.Length > furthest)
                    (furthest, round) = (part.Length, 1);
                else if (fault.Kind == FaultKind.Line)
                    silentSince[address.Authority] = Stopwatch.GetTimestamp();
                if (fault.Kind == FaultKind.Refused || round >= (address == source.Address ? source.Tries : source.BackupTries))
                    addresses.Remove(address);
            }
            if (addresses.Count == 0)
                throw fault!;
            TimeSpan pause = Pause * Math.Min(10, Math.Pow(2, round - 1));
            await Rest(fault!.Pause > pause ? fault.Pause : pause, stop);
        }
    }

    static bool IsSilent(Uri address) =>
        silentSince.TryGetValue(address.Authority, out long since) && Stopwatch.GetElapsedTime(since) < TimeSpan.FromMinutes(1);

    async Task Rest(TimeSpan time, CancellationToken stop)
    {
        isResting = true;
        Rested?.Invoke();
        await Task.Delay(time, stop);
        Interlocked.Exchange(ref latest, Stopwatch.GetTimestamp());
        isResting = false;
    }

    async Task Try(Uri address, PartFile part, CancellationToken stop)
    {
        bool isResumed = part.Length > 0;
        if (!isResumed || part.Length != source.Size)
        {
            while (!await Ask(address, part, stop))
                Clear(part);
        }
        if (Check(part) is not { } fault)
        {
            source.Read?.Invoke(part);
            return;
        }
        if (!isResumed)
            throw fault;
        // The existing data was wrong, or the server sent another range than it announced. Start again.
        Clear(part);
        await Try(address, part, stop);
    }

    /// <summary>Requests the missing data. Returns false if the response does not continue at the end of the part.</summary>
    async Task<bool> Ask(Uri address, PartFile part, CancellationToken stop)
    {
        using var silence = CancellationTokenSource.CreateLinkedTokenSource(stop);
        silence.CancelAfter(Silence);
        try
        {
            using var request = new HttpRequestMessage(HttpMethod.Get, address);
            bool isPartial = AskForRange(request, part);
            request.Headers.CacheControl = PassesCaches ? new() { NoCache = true } : null;
            using HttpResponseMessage response = await client.SendAsync(
                request,
                HttpCompletionOption.ResponseHeadersRead,
                silence.Token
            );
            bool isRange = response.StatusCode == HttpStatusCode.PartialContent;
            bool isFitting = isRange
                ? response.Content.Headers.ContentRange?.From == source.Start + part.Length && IsSameVersion(response, part)
                : response.StatusCode != HttpStatusCode.RequestedRangeNotSatisfiable;
            if (!isFitting && part.Length > 0)
                return false;
            // Some successful responses, such as 204, contain no file.
            if ((int)response.StatusCode is not (200 or 203 or 206))
                throw DownloadFault.OfStatus(response);
            if (!isFitting)
                throw new DownloadFault(FaultKind.WrongContent, kUnknownCheck, "The server sent a different range.");
            if (isPartial && !isRange && (source.Start > 0 || source.End >= 0))
                throw new DownloadFault(FaultKind.Refused, kHttp200, "The server does not support ranges.");
            SetSize(AnnouncedSize(response, part));
            if (!isRange)
                Clear(part);
            if (part.Length == 0)
                part.Version = source.Md5 != "" && source.Size < Small ? "" : VersionOf(response);
            part.CheckRoom(Size - part.Length);
            Changed?.Invoke(DownloadStatus.Connected);
            await using Stream body = await response.Content.ReadAsStreamAsync(silence.Token);
            await Read(body, part, silence, stop);
            return true;
        }
        catch (OperationCanceledException) when (!stop.IsCancellationRequested)
        {
            throw new DownloadFault(FaultKind.Line, kReadTimeOut, $"{address.Host} sent no data for {Silence.TotalSeconds} s.");
        }
        catch (HttpRequestException e)
        {
            throw DownloadFault.OfLine(e);
        }
        catch (UriFormatException e)
        {
            throw new DownloadFault(FaultKind.Refused, kUrlInvalid, $"The server redirected to an invalid address. {e.Message}");
        }
    }

    async Task Read(Stream body, PartFile part, CancellationTokenSource silence, CancellationToken stop)
    {
        try
        {
            while (true)
            {
                silence.CancelAfter(Silence);
                // Read one byte more than expected, to detect a file that is too long.
                int most = Size < 0 ? BufferSize : (int)Math.Min(BufferSize, Size - part.Length + 1);
                byte[] buffer = ArrayPool<byte>.Shared.Rent(most);
                int read;
                try
                {
                    read = await body.ReadAsync(buffer.AsMemory(0, limit.PieceOf(most)), silence.Token);
                }
                catch (IOException e)
                {
                    throw DownloadFault.OfLine(e);
                }
                Interlocked.Exchange(ref latest, Stopwatch.GetTimestamp());
                if (read == 0)
                {
                    ArrayPool<byte>.Shared.Return(buffer);
                    return;
                }
                if (part.Length + read > Math.Min(Size < 0 ? long.MaxValue : Size, source.MostBytes))
                    throw new DownloadFault(FaultKind.WrongContent, kUnknownCheck, "The server sent more data than expected.");
                await part.Append(buffer, read);
                Interlocked.Add(ref received, read);
                Interlocked.Add(ref fetched, read);
                await limit.Pass(read, stop);
            }
        }
        finally
        {
            await part.Settle();
        }
    }

    /// <summary>
    /// Requests the missing data, on the condition that the file has not changed. Returns whether the request specifies a range.
    /// </summary>
    bool AskForRange(HttpRequestMessage request, PartFile part)
    {
        // Without a version identifier, only an MD5 hash could show whether the old and the new data belong together.
        if (part.Length > 0 && part.Version == "" && source.Md5 == "")
            Clear(part);
        long from = source.Start + part.Length;
        if (from == 0 && source.End < 0)
            return false;
        request.Headers.Range = new(from, source.End < 0 ? null : source.End);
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
        || VersionOf(response) is var version && (version == "" || version == part.Version);

    /// <summary>Returns the version identifier for If-Range: a strong ETag, or else the modification time.</summary>
    static string VersionOf(HttpResponseMessage response) =>
        response.Headers.ETag is { IsWeak: false } tag ? tag.Tag
        : response.Content.Headers.LastModified is { } time ? time.ToString("r")
        : "";

    /// <summary>Returns the size of the file according to a response. A server may send less than the requested range.</summary>
    long? AnnouncedSize(HttpResponseMessage response, PartFile part)
    {
        HttpContentHeaders headers = response.Content.Headers;
        return response.StatusCode != HttpStatusCode.PartialContent ? headers.ContentLength
            : source.End < 0 && headers.ContentRange?.Length is { } whole ? whole - source.Start
            : part.Length + headers.ContentLength;
    }

    /// <summary>
    /// Sets the size of the file. Throws an exception if the response cannot be the file, for example if it is the login page of
    /// a network. The part is kept.
    /// </summary>
    void SetSize(long? announced)
    {
        if (source.Size >= 0 && announced is not null && announced != source.Size)
            throw new DownloadFault(
                FaultKind.Trouble,
                kUnknownCheck,
                $"The file on the server has {announced} bytes instead of {source.Size}."
            );
        if (source.Size < 0)
            Size = announced ?? -1;
    }

    /// <summary>Checks the complete part. Returns an error, or null if the part is correct.</summary>
    DownloadFault? Check(PartFile part)
    {
        if (Size >= 0 && part.Length < Size)
            throw new DownloadFault(FaultKind.Line, kUnknownNetworkError, $"Only {part.Length} of {Size} bytes were received.");
        if (Size >= 0 && part.Length > Size)
            return new(FaultKind.WrongContent, kUnknownCheck, $"Received {part.Length} bytes instead of {Size}.");
        return source.Md5 == "" || part.GetMd5() == source.Md5
            ? null
            : new(FaultKind.WrongContent, kMd5Invalid, "The received file has a different MD5 hash.");
    }

    void Clear(PartFile part)
    {
        part.Clear();
        Interlocked.Exchange(ref received, 0);
    }
}
