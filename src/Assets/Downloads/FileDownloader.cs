using System.Diagnostics;
using System.Security.Cryptography;
using Engine;
using ScriptHost;
using Debug = Engine.Debug;

namespace Ambrix.AssetBundles;

/// <summary>
/// One attempt to download a file and to check its MD5. It gives up when nothing has arrived for a while, or more than the file can have,
/// and moves on only when it is updated; the transfer and the check go on in the background. What is not the file is deleted.
/// </summary>
[ScriptApi]
public sealed class FileDownloader(string url)
{
    WebRequest? request;
    Task<bool>? check;
    string md5 = "";
    string savePath = "";
    int timeout;

    /// <summary>How large the file is by the manifest; 0 when it does not say.</summary>
    long size;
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
        size = PatchManager.Instance._localPatchManifest.SizeOf(md5);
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
            CheckSize();
            CheckTimeout();
            return;
        }
        isError = CheckError();
        if (!isError)
            check ??= Task.Run(IsAsExpected);
        isDone = isError || check!.IsCompleted;
        // Who expects no MD5 has to know himself whether it is the file.
        if (isDone && !isError && !check!.Result && md5 != "")
            AssetPathHelper.DeleteAssetPath(savePath);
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

    void CheckSize()
    {
        if (isAborted || size == 0 || request!.downloadedBytes <= size)
            return;
        Debug.LogError($"{URL} gives more than the {size} bytes of the file");
        request.Abort();
        isAborted = true;
    }

    // In the background, where scripts must not run: so this asks no slot, as HashUtility.FileMD5 would.
    bool IsAsExpected() => HashUtility.OfFile(savePath, file => Convert.ToHexStringLower(MD5.HashData(file))) == md5;
}
