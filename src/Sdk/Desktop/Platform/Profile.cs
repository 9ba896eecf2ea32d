using Ambrix.AssetBundles;
using Engine;
using UNBridgeLib;

namespace Sdk.Desktop;

/// <summary>
/// The saved data of the platform side, in a file that all clients of the player share. The player's progress depends on this
/// file. It is therefore replaced atomically, the previous version is kept next to it, and a lock ensures that concurrent changes
/// of several clients are not lost.
/// </summary>
sealed class Profile(string directory)
{
    const int MaxLockWait = 5000;
    const int LockRetryInterval = 5;

    /// <summary>The error code for a file that another client has locked.</summary>
    const int FileLockedError = 11;

    readonly string path = Path.Combine(directory, "profile.json");
    readonly string backupPath = Path.Combine(directory, "profile.former.json");
    readonly Lock changeLock = new();

    /// <summary>Changes that are not saved yet, in order. They are applied before the data is read or saved.</summary>
    readonly List<Action<ProfileData>> pendingChanges = [];

    /// <summary>The cached data. Guarded by <see cref="pendingChanges"/>.</summary>
    CachedProfile? cache;

    /// <summary>Whether the last attempt to save failed. Only the first failure is logged.</summary>
    bool hasFailed;

    sealed record CachedProfile(ProfileData Data, DateTime WriteTime);

    /// <summary>Gets the current data. Callers must not modify it.</summary>
    public ProfileData Data
    {
        get
        {
            lock (pendingChanges)
            {
                DateTime writeTime = File.GetLastWriteTimeUtc(path);
                if (cache is not { } cached || cached.WriteTime != writeTime)
                {
                    cache = cached = new(Read(out _), writeTime);
                    pendingChanges.ForEach(change => change(cached.Data));
                }
                return cached.Data;
            }
        }
    }

    /// <summary>
    /// Changes the data immediately and saves it in the background. If saving fails, the change applies to this run and is saved
    /// with the next successful write.
    /// </summary>
    /// <param name="change">The change. It may run more than once and must have the same result each time.</param>
    public void QueueChange(Action<ProfileData> change)
    {
        lock (pendingChanges)
        {
            pendingChanges.Add(change);
            cache = null;
        }
        Task.Run(Save);
    }

    /// <summary>Saves all pending changes before it returns. Errors are logged.</summary>
    public void Save()
    {
        lock (changeLock)
        {
            lock (pendingChanges)
                if (pendingChanges.Count == 0)
                    return;
            try
            {
                Change(_ => true);
                hasFailed = false;
            }
            catch (Exception exception) when (exception is IOException or UnauthorizedAccessException)
            {
                if (!hasFailed)
                    LogUtils.W($"Cannot write {path}: {exception.Message}");
                hasFailed = true;
            }
        }
    }

    /// <summary>
    /// Changes the data and returns when it is saved. If the change throws an exception, the data is not modified.
    /// </summary>
    public T Change<T>(Func<ProfileData, T> change)
    {
        lock (changeLock)
        {
            PrivateFiles.CreateDirectory(directory);
            using FileStream? lockFile = LockProfile();
            ProfileData data = Read(out string? previousText);
            Action<ProfileData>[] earlierChanges;
            lock (pendingChanges)
                earlierChanges = [.. pendingChanges];
            foreach (var earlierChange in earlierChanges)
                earlierChange(data);
            T result = change(data);
            string text = JsonUtility.ToJson(data, indented: true);
            if (previousText is not null && previousText != text)
                AtomicFile.Write(backupPath, previousText, isPrivate: true);
            if (previousText != text)
                AtomicFile.Write(path, text, isPrivate: true);
            lock (pendingChanges)
            {
                pendingChanges.RemoveRange(0, earlierChanges.Length);
                cache = pendingChanges.Count == 0 ? new(data, File.GetLastWriteTimeUtc(path)) : null;
            }
            return result;
        }
    }

    /// <summary>Changes the data on a pool thread, because saving takes milliseconds.</summary>
    public Task<T> ChangeAsync<T>(Func<ProfileData, T> change) => Task.Run(() => Change(change));

    /// <summary>
    /// Locks the profile against other clients by opening a file. The system closes the file if the client is killed. Returns
    /// null if the lock file cannot be created, for example on a read-only disk. The data can still be changed then, but perhaps
    /// not saved.
    /// </summary>
    FileStream? LockProfile()
    {
        for (int waitTime = 0; ; waitTime += LockRetryInterval)
        {
            try
            {
                return new(Path.Combine(directory, "profile.lock"), FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None);
            }
            catch (IOException exception) when (exception.HResult == FileLockedError)
            {
                if (waitTime >= MaxLockWait)
                    throw;
                Thread.Sleep(LockRetryInterval);
            }
            catch (Exception exception) when (exception is IOException or UnauthorizedAccessException)
            {
                return null;
            }
        }
    }

    /// <param name="text">The content of the file, or null if it does not exist or cannot be read.</param>
    ProfileData Read(out string? text)
    {
        if (TryRead(path, out text) is { } data)
            return data;
        if (TryRead(backupPath, out _) is { } backup)
        {
            LogUtils.W($"{path} is missing or damaged. The accounts are restored from the previous version.");
            return backup;
        }
        return new();
    }

    static ProfileData? TryRead(string path, out string? text)
    {
        text = null;
        if (!File.Exists(path))
            return null;
        try
        {
            string content = File.ReadAllText(path);
            ProfileData data = JsonUtility.FromJson<ProfileData>(content);
            text = content;
            return data;
        }
        catch (System.Text.Json.JsonException exception)
        {
            string copyPath = $"{path}.{DateTime.UtcNow:yyyyMMddHHmmss}";
            File.Copy(path, copyPath, overwrite: true);
            LogUtils.E($"Cannot read {path}, a copy is kept as {copyPath}: {exception.Message}");
            return null;
        }
    }
}
