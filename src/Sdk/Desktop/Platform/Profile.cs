using Ambrix.AssetBundles;
using Engine;
using UNBridgeLib;

namespace Sdk.Desktop;

/// <summary>
/// What the platform side remembers between runs, in a file that all clients of the player share. Whoever loses it loses his game: it is
/// written so that a whole one is there at any moment, the former one is kept beside it, and no change is lost when two clients make
/// one at the same time.
/// </summary>
sealed class Profile(string folder)
{
    const int LongestWait = 5000;
    const int Pause = 5;

    /// <summary>The error of a file that another client has locked.</summary>
    const int LockedByAnother = 11;

    readonly string path = Path.Combine(folder, "profile.json");
    readonly string formerPath = Path.Combine(folder, "profile.former.json");
    readonly Lock changing = new();

    /// <summary>Changes that are not in the file yet, in their order. Who reads or stores has them made first.</summary>
    readonly List<Action<ProfileData>> unsaved = [];

    /// <summary>Guarded by <see cref="unsaved"/>.</summary>
    Known? known;

    /// <summary>The log has it that nothing can be stored.</summary>
    bool hasFailed;

    sealed record Known(ProfileData Data, DateTime Written);

    /// <summary>The latest state, to be looked at only.</summary>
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
    /// Changes the state at once, and stores it beside the game. Where that fails it holds for this run, or until there is room again.
    /// </summary>
    /// <param name="change">May run more than once, and has to come to the same each time.</param>
    public void Remember(Action<ProfileData> change)
    {
        lock (unsaved)
        {
            unsaved.Add(change);
            known = null;
        }
        Task.Run(Save);
    }

    /// <summary>Returns when all is stored that was to be remembered up to now.</summary>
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
                    LogUtils.W($"{path} cannot be written: {fault.Message}");
                hasFailed = true;
            }
        }
    }

    /// <summary>Changes the state and returns when it is safely stored. A fault in the change leaves everything as it was.</summary>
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

    /// <summary>The same away from the main thread: storing takes milliseconds.</summary>
    public Task<T> ChangeAsync<T>(Func<ProfileData, T> change) => Task.Run(() => Change(change));

    /// <summary>
    /// The open file keeps other clients out. The system closes it when the client is killed. Null where there can be none, as on a disk
    /// that is not to be written to: then the change can be made all the same, and perhaps not stored.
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

    /// <param name="text">The content of the file; null when there is none that can be read.</param>
    ProfileData Read(out string? text)
    {
        if (TryRead(path, out text) is { } data)
            return data;
        if (TryRead(formerPath, out _) is { } former)
        {
            LogUtils.W($"{path} is lost; the accounts are as they were before the last change.");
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
            LogUtils.E($"{path} cannot be read, and is kept as {kept}: {fault.Message}");
            return null;
        }
    }
}
