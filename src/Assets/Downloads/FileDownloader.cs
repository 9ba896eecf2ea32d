using System.Diagnostics;
using System.Security.Cryptography;
using Engine;
using ScriptHost;
using Debug = Engine.Debug;

namespace Ambrix.AssetBundles;

/// <summary>
/// Downloads a file once and checks its MD5. The download is aborted if no data arrives for some time, or if more data arrives
/// than the file should have. The transfer and the check run in the background, but the state only changes in
/// <see cref="Update"/>. If an MD5 was given, a file with a different MD5 is deleted.
/// </summary>
[ScriptApi]
public sealed class FileDownloader(string url)
{
    WebRequest? request;
    Task<bool>? checksumTask;
    string md5 = "";
    string savePath = "";
    int timeout;

    /// <summary>The size of the file according to the manifest, or 0 if it is unknown.</summary>
    long expectedSize;
    long lastByteCount;
    long lastProgressTime;
    bool isAborted;
    bool isDone;
    bool isError;

    public string URL { get; } = url;

    /// <summary>Gets the progress from 0 to 100.</summary>
    public float DownloadProgress => (request?.downloadProgress ?? 0) * 100;

    public ulong DownloadedBytes => (ulong)(request?.downloadedBytes ?? 0);

    /// <summary>Starts the download. Further calls have no effect.</summary>
    /// <param name="timeout">The maximum time in seconds without new data, or 0 for no limit.</param>
    public void SendRequest(string savePath, string md5, int timeout)
    {
        if (HotFix.Replaces(768, this, savePath, md5, timeout))
            return;
        if (request is not null)
            return;
        this.savePath = savePath;
        this.md5 = md5;
        this.timeout = timeout;
        expectedSize = PatchManager.Instance._localPatchManifest.GetSize(md5);
        lastProgressTime = Stopwatch.GetTimestamp();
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
            AbortIfTooLarge();
            CheckTimeout();
            return;
        }
        isError = CheckError();
        if (!isError)
            checksumTask ??= Task.Run(HasExpectedMd5);
        isDone = isError || checksumTask!.IsCompleted;
        // Without an expected MD5, the caller must check the file itself.
        if (isDone && !isError && !checksumTask!.Result && md5 != "")
            AssetPathHelper.DeleteAssetPath(savePath);
    }

    public string GetRequestURL()
    {
        if (HotFix.Replaces(770, out string result, this))
            return result;
        return URL;
    }

    /// <summary>Aborts the download if no data has arrived for too long.</summary>
    public void CheckTimeout()
    {
        if (HotFix.Replaces(771, this))
            return;
        if (isAborted || request is null)
            return;
        if (request.downloadedBytes != lastByteCount)
        {
            lastByteCount = request.downloadedBytes;
            lastProgressTime = Stopwatch.GetTimestamp();
        }
        if (timeout <= 0 || Stopwatch.GetElapsedTime(lastProgressTime).TotalSeconds <= timeout)
            return;
        Debug.LogError("Web file request timeout : " + URL);
        request.Abort();
        isAborted = true;
    }

    /// <summary>Returns whether the request has failed.</summary>
    public bool CheckError()
    {
        if (HotFix.Replaces(772, out bool result, this))
            return result;
        return request?.result is WebRequestResult.NetworkError or WebRequestResult.HttpError;
    }

    /// <summary>
    /// Aborts the request and waits until it has ended, which takes only a moment. Otherwise, the aborted request could delete
    /// the file of the next attempt.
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

    /// <summary>Returns whether the file was downloaded and has the expected MD5.</summary>
    public bool IsMd5()
    {
        if (HotFix.Replaces(777, out bool result, this))
            return result;
        return isDone && !isError && checksumTask!.Result;
    }

    public void ReportError()
    {
        if (HotFix.Replaces(778, this))
            return;
        Debug.LogError($"URL : {URL} Error : {request?.error}");
    }

    void AbortIfTooLarge()
    {
        if (isAborted || expectedSize == 0 || request!.downloadedBytes <= expectedSize)
            return;
        Debug.LogError($"Download of {URL} aborted: the server has sent more than the expected {expectedSize} bytes");
        request.Abort();
        isAborted = true;
    }

    // This runs in the background, where scripts must not run. It therefore does not call HashUtility.FileMD5, which scripts can
    // replace.
    bool HasExpectedMd5() => HashUtility.HashFile(savePath, file => Convert.ToHexStringLower(MD5.HashData(file))) == md5;
}
