using Engine;
using Engine.Events;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>
/// Downloads files, a limited number at a time, in the order in which they were added, and tells who asked for them. Nothing
/// moves unless the scripts call <see cref="Update"/>, and nothing is tried again unless they ask. A callback that waits for a
/// missing bundle has them call it from within. Main thread only.
/// </summary>
[ScriptApi]
public static class DownloadSystem
{
    static readonly Dictionary<string, ulong> numbersByUrl = [];
    static readonly Dictionary<ulong, DownloadFileInfo> files = [];
    static readonly SortedSet<ulong> waiting = [];
    static readonly HashSet<ulong> processing = [];
    static readonly Queue<ulong> finished = [];
    static readonly List<Action> ticking = [];
    static readonly HashSet<ulong> removedCallbacks = [];
    static ulong latestNumber;

    /// <summary>Called on every update, by number.</summary>
    public static readonly Dictionary<ulong, Action> TickCallback = [];

    /// <summary>For scripts to keep callbacks of their own in; nothing here calls them.</summary>
    public static readonly Dictionary<ulong, Action<WebTaskRequestStatus>> CompletedCallback = [];

    /// <summary>For scripts to keep a figure in.</summary>
    public static int speed;

    /// <summary>How many files are downloaded at a time.</summary>
    public static int MaxDownloader = 1;

    /// <summary>The next number for a file or a callback.</summary>
    public static ulong GetNexFileNo()
    {
        if (HotFix.Replaces(758, out ulong result))
            return result;
        return ++latestNumber;
    }

    /// <summary>Forgets all files and callbacks.</summary>
    public static void Dispose()
    {
        if (HotFix.Replaces(759))
            return;
        foreach (DownloadFileInfo file in files.Values)
            file.Stop();
        numbersByUrl.Clear();
        files.Clear();
        waiting.Clear();
        processing.Clear();
        finished.Clear();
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
        while (processing.Count < MaxDownloader && waiting.Count > 0)
        {
            ulong next = waiting.Min;
            waiting.Remove(next);
            processing.Add(next);
            files[next].Start();
        }
    }

    /// <summary>A file's record, or null.</summary>
    public static DownloadFileInfo? CheckDownloadInfo(ulong fileno)
    {
        if (HotFix.Replaces(762, out DownloadFileInfo? result, fileno))
            return result;
        return files.GetValueOrDefault(fileno);
    }

    /// <summary>
    /// Adds a file to those that wait. A URL that is known keeps its record, also when it is finished, until the file is
    /// removed. The weight has no effect on the order.
    /// </summary>
    public static DownloadFileInfo AddDownloaderFile(string mainURL, string savePath, string hash, int Weight, int timeout)
    {
        if (HotFix.Replaces(763, out DownloadFileInfo result, mainURL, savePath, hash, Weight, timeout))
            return result;
        if (numbersByUrl.TryGetValue(mainURL, out ulong known))
            return files[known];
        var file = new DownloadFileInfo(GetNexFileNo(), mainURL, hash, savePath, timeout);
        numbersByUrl.Add(mainURL, file.file_no);
        files.Add(file.file_no, file);
        waiting.Add(file.file_no);
        return file;
    }

    /// <summary>Stops a download and forgets the file.</summary>
    public static bool RemoveDownloadFile(ulong file_no)
    {
        if (HotFix.Replaces(764, out bool result, file_no))
            return result;
        if (!files.Remove(file_no, out var file))
            return false;
        file.Stop();
        numbersByUrl.Remove(file.WebURL);
        waiting.Remove(file_no);
        processing.Remove(file_no);
        return true;
    }

    /// <summary>
    /// Lets a finished file wait again. Without <see cref="DownloadFileInfo.Stop"/> before, it ends as it did the last time.
    /// </summary>
    public static bool RetryDownloadFile(ulong file_no)
    {
        if (HotFix.Replaces(765, out bool result, file_no))
            return result;
        if (!files.TryGetValue(file_no, out var file))
            return false;
        if (processing.Contains(file_no) || !waiting.Add(file_no))
        {
            Debug.Log($"DownloadySystem not fnisih {file_no} {file.WebURL}");
            return false;
        }
        return true;
    }

    /// <summary>Has something called on every update; the answer is the number for removing it.</summary>
    public static ulong AddCallback(Action cb)
    {
        if (HotFix.Replaces(766, out ulong result, cb))
            return result;
        ulong key = GetNexFileNo();
        TickCallback.Add(key, cb);
        return key;
    }

    /// <summary>Removes a callback at the end of the next update.</summary>
    public static void RemoveCallback(ulong key)
    {
        if (HotFix.Replaces(767, key))
            return;
        removedCallbacks.Add(key);
    }

    static void FinishFiles()
    {
        foreach (ulong number in processing)
        {
            DownloadFileInfo file = files[number];
            file.Update();
            if (file.IsFinish())
                finished.Enqueue(number);
        }
        processing.ExceptWith(finished);
        // A callback may add, remove and retry files, and so change all tables.
        while (finished.TryDequeue(out ulong number))
        {
            if (!files.TryGetValue(number, out var file))
                continue;
            if (file.GetRet() == WebTaskRequestStatus.WT_Complete)
                file.FinishCb();
            else
                file.FailedCb();
        }
    }

    static void RunTickCallbacks()
    {
        if (ticking.Count > 0)
            return;
        ticking.AddRange(TickCallback.Values);
        foreach (Action callback in ticking)
            Listeners.Call(callback);
        ticking.Clear();
        foreach (ulong key in removedCallbacks)
            TickCallback.Remove(key);
        removedCallbacks.Clear();
    }
}
