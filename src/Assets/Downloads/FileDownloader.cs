using System.Diagnostics;
using System.Security.Cryptography;
using Engine;
using ScriptHost;
using Debug = Engine.Debug;

namespace Ambrix.AssetBundles;

/// <summary>
/// One attempt to download a file and to check its MD5. It gives up when nothing has arrived for a while, and moves on only
/// when it is updated; the transfer and the check go on in the background.
/// </summary>
[ScriptApi]
public sealed class FileDownloader(string url)
{
    WebRequest? request;
    Task<bool>? check;
    string md5 = "";
    string savePath = "";
    int timeout;
    long latestDownloadBytes;
    long latestProgress;
    bool isAborted;
    bool isDone;
    bool isError;

    public string URL { get; } = url;

    /// <summary>From 0 to 100.</summary>
    public float DownloadProgress => (request?.downloadProgress ?? 0) * 100;

    public ulong DownloadedBytes => (ulong)(request?.downloadedBytes ?? 0);

    /// <summary>Starts the download; a second call changes nothing.</summary>
    /// <param name="timeout">How many seconds may pass without a new byte; 0 sets no limit.</param>
    public void SendRequest(string savePath, string md5, int timeout)
    {
        if (HotFix.Replaces(768, this, savePath, md5, timeout))
            return;
        if (request is not null)
            return;
        this.savePath = savePath;
        this.md5 = md5;
        this.timeout = timeout;
        latestProgress = Stopwatch.GetTimestamp();
        request = new(GetRequestURL(), savePath);
        request.Send();
    }

    public void Update()
    {
        if (HotFix.Replaces(769, this))
            return;
        if (isDone || request is null)
            return;
        if (!request.isDone)
        {
            CheckTimeout();
            return;
        }
        isError = CheckError();
        if (!isError)
            check ??= Task.Run(IsAsExpected);
        isDone = isError || check!.IsCompleted;
    }

    public string GetRequestURL()
    {
        if (HotFix.Replaces(770, out string result, this))
            return result;
        return URL;
    }

    /// <summary>Aborts the download when it stands still.</summary>
    public void CheckTimeout()
    {
        if (HotFix.Replaces(771, this))
            return;
        if (isAborted || request is null)
            return;
        if (request.downloadedBytes != latestDownloadBytes)
        {
            latestDownloadBytes = request.downloadedBytes;
            latestProgress = Stopwatch.GetTimestamp();
        }
        if (timeout <= 0 || Stopwatch.GetElapsedTime(latestProgress).TotalSeconds <= timeout)
            return;
        Debug.LogError("Web file request timeout : " + URL);
        request.Abort();
        isAborted = true;
    }

    /// <summary>Whether the request has ended without the file.</summary>
    public bool CheckError()
    {
        if (HotFix.Replaces(772, out bool result, this))
            return result;
        return request?.result is WebRequestResult.NetworkError or WebRequestResult.HttpError;
    }

    /// <summary>
    /// Aborts the request and waits for its end, which is near: otherwise it could delete the file of the next attempt.
    /// </summary>
    public void DisposeWebRequest()
    {
        if (HotFix.Replaces(773, this))
            return;
        request?.Dispose();
        request?.Wait();
    }

    public void Dispose()
    {
        if (HotFix.Replaces(774, this))
            return;
        DisposeWebRequest();
    }

    public bool IsDone()
    {
        if (HotFix.Replaces(775, out bool result, this))
            return result;
        return isDone;
    }

    public bool HasError()
    {
        if (HotFix.Replaces(776, out bool result, this))
            return result;
        return isError;
    }

    /// <summary>Whether the file has arrived with the expected MD5.</summary>
    public bool IsMd5()
    {
        if (HotFix.Replaces(777, out bool result, this))
            return result;
        return isDone && !isError && check!.Result;
    }

    public void ReportError()
    {
        if (HotFix.Replaces(778, this))
            return;
        Debug.LogError($"URL : {URL} Error : {request?.error}");
    }

    // In the background, where scripts must not run: so this asks no slot, as HashUtility.FileMD5 would.
    bool IsAsExpected() => HashUtility.OfFile(savePath, file => Convert.ToHexStringLower(MD5.HashData(file))) == md5;
}
