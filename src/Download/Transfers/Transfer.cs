using System.Buffers;
using System.Collections.Concurrent;
using System.Diagnostics;
using System.Net;
using System.Net.Http.Headers;
using Engine;
using static Kaldor.KaldorDownloadErrorCode;

namespace Kaldor;

/// <summary>
/// Fetches one file into a part, goes on where the line broke, turns to other hosts, and checks what has arrived. Whoever asked
/// for it takes the whole part from there.
/// </summary>
sealed class Transfer(FileSource source, SpeedLimit limit)
{
    const int BufferSize = 256 * 1024;

    /// <summary>A file with an MD5 that is smaller than this is not worth a note of its version.</summary>
    const int Small = 1 << 20;

    static readonly HttpClient client = WebClients.Create(
        new()
        {
            ConnectTimeout = TimeSpan.FromSeconds(15),
            PooledConnectionLifetime = TimeSpan.FromMinutes(5),
            UseCookies = false,
        }
    );

    /// <summary>A server that has sent nothing for so long leaves the line to others.</summary>
    static readonly TimeSpan patience = TimeSpan.FromSeconds(2);

    /// <summary>Servers that gave nothing lately. Others come first for a while, or each of many files would wait for them anew.</summary>
    static readonly ConcurrentDictionary<string, long> silentSince = new();

    long received;
    long fetched;
    long latest = Stopwatch.GetTimestamp();
    volatile bool isResting;

    /// <summary>How long a server may be silent.</summary>
    internal static TimeSpan Silence { get; set; } = TimeSpan.FromSeconds(20);

    /// <summary>How long the first pause after a fault is. Each further one is twice as long, up to ten times the first.</summary>
    internal static TimeSpan Pause { get; set; } = TimeSpan.FromSeconds(1);

    /// <summary>The bytes of the file that are there, those of earlier runs included.</summary>
    public long Received
    {
        get => Interlocked.Read(ref received);
        // Until the part is open, which takes a while when it is large.
        init => received = value;
    }

    /// <summary>The bytes that came over the line.</summary>
    public long Fetched => Interlocked.Read(ref fetched);

    /// <summary>The size of the file; -1 until it is known.</summary>
    public long Size { get; private set; } = source.Size;

    /// <summary>The host that was asked last.</summary>
    public string Host { get; private set; } = source.Address.Host;

    /// <summary>It waits, for the server or before another try, and uses neither the line nor the disk.</summary>
    public bool IsResting => isResting || Stopwatch.GetElapsedTime(Interlocked.Read(ref latest)) > patience;

    /// <summary>No cache on the way may answer, since it may have an old version. Once something else has come, none may anyway.</summary>
    public bool PassesCaches { get; set; }

    /// <summary>Hears that it rests. Runs in the background.</summary>
    public Action? Rested { get; init; }

    /// <summary>Hears of an answer that begins, and of a further try. Runs in the background.</summary>
    public Action<DownloadStatus>? Changed { get; init; }

    /// <summary>
    /// Returns when the part holds the whole file. Throws a <see cref="DownloadFault"/> that says why it does not, and an
    /// <see cref="OperationCanceledException"/> when it was stopped; what has arrived stays in the part.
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
                // A line that breaks again and again still brings the file, as long as each try gets further.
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
        // The former part of the file was to blame, or a server that does not give the range that it names.
        Clear(part);
        await Try(address, part, stop);
    }

    /// <summary>Has the server send what the part lacks. Answers false when it does not go on where the part ends.</summary>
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
            // Some successes, such as 204, come without the file.
            if ((int)response.StatusCode is not (200 or 203 or 206))
                throw DownloadFault.OfStatus(response);
            if (!isFitting)
                throw new DownloadFault(FaultKind.WrongContent, kUnknownCheck, "The server gives another range.");
            if (isPartial && !isRange && (source.Start > 0 || source.End >= 0))
                throw new DownloadFault(FaultKind.Refused, kHttp200, "The server gives the whole file only.");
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
            throw new DownloadFault(FaultKind.Line, kReadTimeOut, $"{address.Host} was silent for {Silence.TotalSeconds} s.");
        }
        catch (HttpRequestException e)
        {
            throw DownloadFault.OfLine(e);
        }
        catch (UriFormatException e)
        {
            throw new DownloadFault(FaultKind.Refused, kUrlInvalid, $"The server names another address. {e.Message}");
        }
    }

    async Task Read(Stream body, PartFile part, CancellationTokenSource silence, CancellationToken stop)
    {
        try
        {
            while (true)
            {
                silence.CancelAfter(Silence);
                // One byte more than there should be, to notice when there is.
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
                    throw new DownloadFault(FaultKind.WrongContent, kUnknownCheck, "The server sends more than the file.");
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

    /// <summary>Asks for what is missing, on the condition that the file has not changed since. Answers whether that is a range.</summary>
    bool AskForRange(HttpRequestMessage request, PartFile part)
    {
        // Without a name for the version only the MD5 tells whether the ends fit together.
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

    /// <summary>Some servers give the range whatever If-Range says; then the answer still names the version.</summary>
    static bool IsSameVersion(HttpResponseMessage response, PartFile part) =>
        part.Length == 0
        || part.Version == ""
        || VersionOf(response) is var version && (version == "" || version == part.Version);

    /// <summary>What If-Range may name: a strong tag, else the time of the last change.</summary>
    static string VersionOf(HttpResponseMessage response) =>
        response.Headers.ETag is { IsWeak: false } tag ? tag.Tag
        : response.Content.Headers.LastModified is { } time ? time.ToString("r")
        : "";

    /// <summary>The size of the file by what the answer says. A server may give less of a range than was asked for.</summary>
    long? AnnouncedSize(HttpResponseMessage response, PartFile part)
    {
        HttpContentHeaders headers = response.Content.Headers;
        return response.StatusCode != HttpStatusCode.PartialContent ? headers.ContentLength
            : source.End < 0 && headers.ContentRange?.Length is { } whole ? whole - source.Start
            : part.Length + headers.ContentLength;
    }

    /// <summary>Refuses an answer that cannot be the file, such as the page of a network that wants a login. The part stays.</summary>
    void SetSize(long? announced)
    {
        if (source.Size >= 0 && announced is not null && announced != source.Size)
            throw new DownloadFault(
                FaultKind.Trouble,
                kUnknownCheck,
                $"The server has a file of {announced} bytes where one of {source.Size} is wanted."
            );
        if (source.Size < 0)
            Size = announced ?? -1;
    }

    /// <summary>Answers what is wrong with the whole part, if anything is.</summary>
    DownloadFault? Check(PartFile part)
    {
        if (Size >= 0 && part.Length < Size)
            throw new DownloadFault(FaultKind.Line, kUnknownNetworkError, $"{part.Length} of {Size} bytes have arrived.");
        if (Size >= 0 && part.Length > Size)
            return new(FaultKind.WrongContent, kUnknownCheck, $"{part.Length} bytes have arrived where {Size} are wanted.");
        return source.Md5 == "" || part.GetMd5() == source.Md5
            ? null
            : new(FaultKind.WrongContent, kMd5Invalid, "What has arrived is not the file: its MD5 is another one.");
    }

    void Clear(PartFile part)
    {
        part.Clear();
        Interlocked.Exchange(ref received, 0);
    }
}
