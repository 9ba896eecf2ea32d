using Ambrix.AssetBundles;
using Engine;
using UNBridgeLib;

namespace Sdk.Desktop;

/// <summary>
/// The saved data of the platform side, in a file that all clients of the player share. The player's progress depends on this
/// file. It is therefore replaced atomically, the previous version is kept next to it, and a lock ensures that concurrent changes
/// of several clients are not lost.
/// </summary>
sealed class Profile(string folder)
{
    const int LongestWait = 5000;
    const int Pause = 5;

    /// <summary>The error code for a file that another client has locked.</summary>
    const int LockedByAnother = 11;

    readonly string path = Path.Combine(folder, "profile.json");
    readonly string formerPath = Path.Combine(folder, "profile.former.json");
    readonly Lock changing = new();

    /// <summary>Changes that are not saved yet, in order. They are applied before the data is read or saved.</summary>
    readonly List<Action<ProfileData>> unsaved = [];

    /// <summary>The cached data. Guarded by <see cref="unsaved"/>.</summary>
    Known? known;

    /// <summary>Whether the last attempt to save failed. Only the first failure is logged.</summary>
    bool hasFailed;

    sealed record Known(ProfileData Data, DateTime Written);

    /// <summary>Gets the current data. Callers must not modify it.</summary>
    public ProfileData Data
    {
        get
        {
            lock (unsaved)
            {
                DateTime written = File.GetLastWriteTimeUtc(path);
                if (known is not { } state || state.Written != written)
                {
                    known = state = new(Read(out _), written);
                    unsaved.ForEach(change => change(state.Data));
                }
                return state.Data;
            }
        }
    }

    /// <summary>
    /// Changes the data immediately and saves it in the background. If saving fails, the change applies to this run and is saved
    /// with the next successful write.
    /// </summary>
    /// <param name="change">The change. It may run more than once and must have the same result each time.</param>
    public void Remember(Action<ProfileData> change)
    {
        lock (unsaved)
        {
            unsaved.Add(change);
            known = null;
        }
        Task.Run(Save);
    }

    /// <summary>Saves all pending changes before it returns. Errors are logged.</summary>
    public void Save()
    {
        lock (changing)
        {
            lock (unsaved)
                if (unsaved.Count == 0)
                    return;
            try
            {
                Change(_ => true);
                hasFailed = false;
            }
            catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
            {
                if (!hasFailed)
                    LogUtils.W($"Cannot write {path}: {fault.Message}");
                hasFailed = true;
            }
        }
    }

    /// <summary>
    /// Changes the data and returns when it is saved. If the change throws an exception, the data is not modified.
    /// </summary>
    public T Change<T>(Func<ProfileData, T> change)
    {
        lock (changing)
        {
            PrivateFiles.MakeFolder(folder);
            using FileStream? turn = WaitForTurn();
            ProfileData data = Read(out string? former);
            Action<ProfileData>[] earlier;
            lock (unsaved)
                earlier = [.. unsaved];
            foreach (var remembered in earlier)
                remembered(data);
            T result = change(data);
            string text = JsonUtility.ToJson(data, readable: true);
            if (former is not null && former != text)
                WholeFile.Write(formerPath, former, isPrivate: true);
            if (former != text)
                WholeFile.Write(path, text, isPrivate: true);
            lock (unsaved)
            {
                unsaved.RemoveRange(0, earlier.Length);
                known = unsaved.Count == 0 ? new(data, File.GetLastWriteTimeUtc(path)) : null;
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
    FileStream? WaitForTurn()
    {
        for (int waited = 0; ; waited += Pause)
        {
            try
            {
                return new(Path.Combine(folder, "profile.lock"), FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None);
            }
            catch (IOException fault) when (fault.HResult == LockedByAnother)
            {
                if (waited >= LongestWait)
                    throw;
                Thread.Sleep(Pause);
            }
            catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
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
        if (TryRead(formerPath, out _) is { } former)
        {
            LogUtils.W($"{path} is missing or damaged. The accounts are restored from the previous version.");
            return former;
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
            string read = File.ReadAllText(path);
            ProfileData data = JsonUtility.FromJson<ProfileData>(read);
            text = read;
            return data;
        }
        catch (System.Text.Json.JsonException fault)
        {
            string kept = $"{path}.{DateTime.UtcNow:yyyyMMddHHmmss}";
            File.Copy(path, kept, overwrite: true);
            LogUtils.E($"Cannot read {path}, a copy is kept as {kept}: {fault.Message}");
            return null;
        }
    }
}
