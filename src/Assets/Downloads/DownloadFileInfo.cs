using Engine;
using Engine.Events;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>How far a download is.</summary>
[ScriptApi]
public enum WebTaskRequestStatus
{
    WT_Downloading = 0,

    /// <summary>The file did not arrive.</summary>
    WT_NETFaield = 1,

    /// <summary>The file arrived, but its MD5 is not the expected one.</summary>
    WT_MD5 = 2,
    WT_Complete = 3,
}

/// <summary>One file of the <see cref="DownloadSystem"/>, and who is told when it is done.</summary>
[ScriptApi]
public sealed class DownloadFileInfo(ulong fileNo, string webURL, string hash, string tmpFilePath, int timeout)
{
    public delegate void SuccessMsg(ulong fileNo, string path, string hash);

    public delegate void FaildMsg(ulong fileNo);

    public readonly ulong file_no = fileNo;
    public readonly string WebURL = webURL;

    /// <summary>The expected MD5, in lowercase.</summary>
    public readonly string Hash = hash;

    /// <summary>Where the file goes.</summary>
    public readonly string TmpFilePath = tmpFilePath;

    /// <summary>How many seconds may pass without a new byte; 0 sets no limit.</summary>
    public int timeout = timeout;
    public int Weight;

    SuccessMsg? completed;
    FaildMsg? failed;
    FileDownloader? downloader;

    public void Update()
    {
        if (HotFix.Replaces(747, this))
            return;
        downloader?.Update();
    }

    /// <summary>Sends the request, unless there is one that was not stopped.</summary>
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

    /// <summary>From 0 to 100.</summary>
    public float GetPct()
    {
        if (HotFix.Replaces(750, out float result, this))
            return result;
        return downloader?.DownloadProgress ?? 0;
    }

    /// <summary>The bytes that have arrived.</summary>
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

    /// <summary>Ends the request, so that the next start sends a new one.</summary>
    public void Stop()
    {
        if (HotFix.Replaces(753, this))
            return;
        downloader?.Dispose();
        downloader = null;
    }

    /// <summary>Tells everybody that the file is there, once.</summary>
    public void FinishCb()
    {
        if (HotFix.Replaces(754, this))
            return;
        // One of them may have the file fetched anew and ask to be told of that.
        var callbacks = completed;
        (completed, failed) = (null, null);
        Listeners.Call(callbacks, this, static (callback, file) => callback(file.file_no, file.TmpFilePath, file.Hash));
    }

    public void AddFinishCb(SuccessMsg? cb)
    {
        if (HotFix.Replaces(755, this, cb))
            return;
        completed += cb;
    }

    /// <summary>Sets who is told of a failure. There is one at most, and the first one stays.</summary>
    public void AddFailCb(FaildMsg? cb)
    {
        if (HotFix.Replaces(756, this, cb))
            return;
        if (cb is null)
            return;
        if (failed is null)
            failed = cb;
        else
            Debug.LogWarning("same Resource Has One FailCB");
    }

    public void FailedCb()
    {
        if (HotFix.Replaces(757, this))
            return;
        if (failed is null)
            Debug.LogError($"{WebURL} could not be downloaded, and nobody asked to be told");
        Listeners.Call(failed, file_no, static (callback, number) => callback(number));
    }
}
