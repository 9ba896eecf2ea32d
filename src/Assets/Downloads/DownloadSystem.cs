using Engine;
using Engine.Events;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>
/// Downloads files in the order in which they were added, with a limited number at a time, and calls the callbacks of each file.
/// Scripts must call <see cref="Update"/> regularly, and must request retries themselves. A callback may call
/// <see cref="Update"/> as well, for example while it waits for a missing bundle. Main thread only.
/// </summary>
[ScriptApi]
public static class DownloadSystem
{
    static readonly Dictionary<string, ulong> idsByUrl = [];
    static readonly Dictionary<ulong, DownloadFileInfo> files = [];
    static readonly SortedSet<ulong> pending = [];
    static readonly HashSet<ulong> processing = [];
    static readonly Queue<ulong> finishedIds = [];
    static readonly List<Action> runningCallbacks = [];
    static readonly HashSet<ulong> removedCallbacks = [];
    static ulong lastId;

    /// <summary>The callbacks that each update calls, by their IDs.</summary>
    public static readonly Dictionary<ulong, Action> TickCallback = [];

    /// <summary>Not used by the download system. Scripts can store callbacks here.</summary>
    public static readonly Dictionary<ulong, Action<WebTaskRequestStatus>> CompletedCallback = [];

    /// <summary>Not used by the download system. Scripts can store a value here.</summary>
    public static int speed;

    /// <summary>The maximum number of files that are downloaded at the same time.</summary>
    public static int MaxDownloader = 1;

    /// <summary>Returns a new ID for a file or a callback.</summary>
    public static ulong GetNexFileNo()
    {
        if (HotFix.Replaces(758, out ulong result))
            return result;
        return ++lastId;
    }

    /// <summary>Stops all downloads and removes all files and callbacks.</summary>
    public static void Dispose()
    {
        if (HotFix.Replaces(759))
            return;
        foreach (DownloadFileInfo file in files.Values)
            file.Stop();
        idsByUrl.Clear();
        files.Clear();
        pending.Clear();
        processing.Clear();
        finishedIds.Clear();
        TickCallback.Clear();
        CompletedCallback.Clear();
        removedCallbacks.Clear();
    }

    public static bool SetMaxDownlaoder(int m)
    {
        if (HotFix.Replaces(760, out bool result, m))
            return result;
        MaxDownloader = m;
        return true;
    }

    public static void Update()
    {
        if (HotFix.Replaces(761))
            return;
        FinishFiles();
        RunTickCallbacks();
        while (processing.Count < MaxDownloader && pending.Count > 0)
        {
            ulong id = pending.Min;
            pending.Remove(id);
            processing.Add(id);
            files[id].Start();
        }
    }

    /// <summary>Returns the file with an ID, or null.</summary>
    public static DownloadFileInfo? CheckDownloadInfo(ulong fileno)
    {
        if (HotFix.Replaces(762, out DownloadFileInfo? result, fileno))
            return result;
        return files.GetValueOrDefault(fileno);
    }

    /// <summary>
    /// Adds a file to the queue. If a file with this URL exists already, even a completed one, it is returned instead.
    /// <paramref name="Weight"/> does not affect the order.
    /// </summary>
    public static DownloadFileInfo AddDownloaderFile(string mainURL, string savePath, string hash, int Weight, int timeout)
    {
        if (HotFix.Replaces(763, out DownloadFileInfo result, mainURL, savePath, hash, Weight, timeout))
            return result;
        if (idsByUrl.TryGetValue(mainURL, out ulong existingId))
            return files[existingId];
        var file = new DownloadFileInfo(GetNexFileNo(), mainURL, hash, savePath, timeout);
        idsByUrl.Add(mainURL, file.file_no);
        files.Add(file.file_no, file);
        pending.Add(file.file_no);
        return file;
    }

    /// <summary>Stops a download and removes it from the system. Returns false if there is no download with this ID.</summary>
    public static bool RemoveDownloadFile(ulong file_no)
    {
        if (HotFix.Replaces(764, out bool result, file_no))
            return result;
        if (!files.Remove(file_no, out var file))
            return false;
        file.Stop();
        idsByUrl.Remove(file.WebURL);
        pending.Remove(file_no);
        processing.Remove(file_no);
        return true;
    }

    /// <summary>
    /// Adds a file whose download has succeeded or failed to the queue again. Call <see cref="DownloadFileInfo.Stop"/> first.
    /// Otherwise the previous result is reported again.
    /// </summary>
    public static bool RetryDownloadFile(ulong file_no)
    {
        if (HotFix.Replaces(765, out bool result, file_no))
            return result;
        if (!files.TryGetValue(file_no, out var file))
            return false;
        if (processing.Contains(file_no) || !pending.Add(file_no))
        {
            Debug.Log($"DownloadySystem not fnisih {file_no} {file.WebURL}");
            return false;
        }
        return true;
    }

    /// <summary>Adds a callback that each update calls. Returns the ID with which it can be removed.</summary>
    public static ulong AddCallback(Action cb)
    {
        if (HotFix.Replaces(766, out ulong result, cb))
            return result;
        ulong key = GetNexFileNo();
        TickCallback.Add(key, cb);
        return key;
    }

    /// <summary>Removes a callback at the end of the current or next update, which may still call it.</summary>
    public static void RemoveCallback(ulong key)
    {
        if (HotFix.Replaces(767, key))
            return;
        removedCallbacks.Add(key);
    }

    static void FinishFiles()
    {
        foreach (ulong id in processing)
        {
            DownloadFileInfo file = files[id];
            file.Update();
            if (file.IsFinish())
                finishedIds.Enqueue(id);
        }
        processing.ExceptWith(finishedIds);
        // Callbacks may add, remove and retry files, which changes all collections.
        while (finishedIds.TryDequeue(out ulong id))
        {
            if (!files.TryGetValue(id, out var file))
                continue;
            if (file.GetRet() == WebTaskRequestStatus.WT_Complete)
                file.FinishCb();
            else
                file.FailedCb();
        }
    }

    static void RunTickCallbacks()
    {
        if (runningCallbacks.Count > 0)
            return;
        runningCallbacks.AddRange(TickCallback.Values);
        foreach (Action callback in runningCallbacks)
            Listeners.Call(callback);
        runningCallbacks.Clear();
        foreach (ulong key in removedCallbacks)
            TickCallback.Remove(key);
        removedCallbacks.Clear();
    }
}
