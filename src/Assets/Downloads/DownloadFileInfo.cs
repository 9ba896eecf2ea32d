using Engine;
using Engine.Events;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>The state of a download.</summary>
[ScriptApi]
public enum WebTaskRequestStatus
{
    WT_Downloading = 0,

    /// <summary>The file could not be downloaded, or its download was not started.</summary>
    WT_NETFaield = 1,

    /// <summary>The file was downloaded, but does not have the expected MD5, or no MD5 was specified.</summary>
    WT_MD5 = 2,
    WT_Complete = 3,
}

/// <summary>A file that the <see cref="DownloadSystem"/> downloads, with the callbacks for its completion.</summary>
[ScriptApi]
public sealed class DownloadFileInfo(ulong fileNo, string webURL, string hash, string tmpFilePath, int timeout)
{
    public delegate void SuccessMsg(ulong fileNo, string path, string hash);

    public delegate void FaildMsg(ulong fileNo);

    public readonly ulong file_no = fileNo;
    public readonly string WebURL = webURL;

    /// <summary>The expected MD5 in lowercase.</summary>
    public readonly string Hash = hash;

    /// <summary>The path to which the file is written.</summary>
    public readonly string TmpFilePath = tmpFilePath;

    /// <summary>The maximum time in seconds without new data, or 0 for no limit.</summary>
    public int timeout = timeout;
    public int Weight;

    SuccessMsg? successCallbacks;
    FaildMsg? failureCallback;
    FileDownloader? downloader;

    public void Update()
    {
        if (HotFix.Replaces(747, this))
            return;
        downloader?.Update();
    }

    /// <summary>
    /// Starts the download. Does nothing if the download was already started, unless it was stopped afterwards.
    /// </summary>
    public void Start()
    {
        if (HotFix.Replaces(748, this))
            return;
        if (downloader is not null)
            return;
        downloader = new(WebURL);
        downloader.SendRequest(TmpFilePath, Hash, timeout);
    }

    public bool IsFinish()
    {
        if (HotFix.Replaces(749, out bool result, this))
            return result;
        return downloader?.IsDone() == true;
    }

    /// <summary>Returns the progress from 0 to 100.</summary>
    public float GetPct()
    {
        if (HotFix.Replaces(750, out float result, this))
            return result;
        return downloader?.DownloadProgress ?? 0;
    }

    /// <summary>Returns the number of downloaded bytes.</summary>
    public ulong GetSize()
    {
        if (HotFix.Replaces(751, out ulong result, this))
            return result;
        return downloader?.DownloadedBytes ?? 0;
    }

    public WebTaskRequestStatus GetRet()
    {
        if (HotFix.Replaces(752, out WebTaskRequestStatus result, this))
            return result;
        return downloader is null ? WebTaskRequestStatus.WT_NETFaield
            : !downloader.IsDone() ? WebTaskRequestStatus.WT_Downloading
            : downloader.HasError() ? WebTaskRequestStatus.WT_NETFaield
            : downloader.IsMd5() ? WebTaskRequestStatus.WT_Complete
            : WebTaskRequestStatus.WT_MD5;
    }

    /// <summary>Stops the download. The next start sends a new request.</summary>
    public void Stop()
    {
        if (HotFix.Replaces(753, this))
            return;
        downloader?.Dispose();
        downloader = null;
    }

    /// <summary>Removes all callbacks, and calls those for a successful download.</summary>
    public void FinishCb()
    {
        if (HotFix.Replaces(754, this))
            return;
        // A callback may start the download again and add itself for that one.
        var callbacks = successCallbacks;
        (successCallbacks, failureCallback) = (null, null);
        Listeners.Call(callbacks, this, static (callback, file) => callback(file.file_no, file.TmpFilePath, file.Hash));
    }

    public void AddFinishCb(SuccessMsg? cb)
    {
        if (HotFix.Replaces(755, this, cb))
            return;
        successCallbacks += cb;
    }

    /// <summary>Sets the callback for a failed download. If there is already a callback, the new one is ignored.</summary>
    public void AddFailCb(FaildMsg? cb)
    {
        if (HotFix.Replaces(756, this, cb))
            return;
        if (cb is null)
            return;
        if (failureCallback is null)
            failureCallback = cb;
        else
            Debug.LogWarning("same Resource Has One FailCB");
    }

    public void FailedCb()
    {
        if (HotFix.Replaces(757, this))
            return;
        if (failureCallback is null)
            Debug.LogError($"Cannot download {WebURL}, and no failure callback is set");
        Listeners.Call(failureCallback, file_no, static (callback, fileId) => callback(fileId));
    }
}
