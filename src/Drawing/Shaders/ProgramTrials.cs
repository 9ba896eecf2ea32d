using System.Text;

namespace Engine.Rendering;

/// <summary>
/// Records which cached programs were loaded in the current frame, because a driver may crash when it loads or uses a damaged
/// one. After a crash, the next start deletes these programs, so that they are compiled again. Each client process has its own
/// file and keeps it open.
/// </summary>
static class ProgramTrials
{
    const string Ending = ".trial";

    static readonly Lock gate = new();
    static FileStream? file;

    /// <param name="programs">The directory that contains the cached programs.</param>
    public static void Begin(string folder, string programs)
    {
        foreach (string left in Directory.GetFiles(folder, "*" + Ending))
            DeleteTried(left, programs);
        file = new(
            Path.Combine(folder, Guid.NewGuid() + Ending),
            FileMode.CreateNew,
            FileAccess.Write,
            FileShare.None,
            bufferSize: 0
        );
    }

    public static void Note(string key)
    {
        lock (gate)
            try
            {
                file?.Write(Encoding.ASCII.GetBytes(key + "\n"));
            }
            catch (IOException)
            {
                // The disk is full. The cached programs are probably valid nevertheless.
                End();
            }
    }

    public static void EndFrame()
    {
        // Programs that other threads load may not have been used within this frame.
        if (CompilerThreads.IsBusy)
            return;
        lock (gate)
            if (file is { Position: > 0 })
                file.SetLength(0);
    }

    public static void End()
    {
        lock (gate)
        {
            file?.Dispose();
            file = null;
        }
    }

    static void DeleteTried(string left, string programs)
    {
        try
        {
            using var theirs = new FileStream(left, FileMode.Open, FileAccess.Read, FileShare.None);
            using var keys = new StreamReader(theirs);
            while (keys.ReadLine() is { } key)
                File.Delete(Path.Combine(programs, Path.GetFileName(key)));
            File.Delete(left);
        }
        catch (IOException)
        {
            // The client process that owns the file is still running.
        }
    }
}
