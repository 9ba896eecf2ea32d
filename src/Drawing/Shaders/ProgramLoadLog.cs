using System.Text;

namespace Engine.Rendering;

/// <summary>
/// Records which cached programs were loaded in the current frame, because a driver may crash when it loads or uses a damaged
/// one. After a crash, the next start deletes these programs, so that they are compiled again. Each client process has its own
/// file and keeps it open.
/// </summary>
static class ProgramLoadLog
{
    const string Extension = ".trial";

    static readonly Lock gate = new();
    static FileStream? file;

    /// <param name="programDirectory">The directory that contains the cached programs.</param>
    public static void Start(string directory, string programDirectory)
    {
        foreach (string logPath in Directory.GetFiles(directory, "*" + Extension))
            DeletePrograms(logPath, programDirectory);
        file = new(
            Path.Combine(directory, Guid.NewGuid() + Extension),
            FileMode.CreateNew,
            FileAccess.Write,
            FileShare.None,
            bufferSize: 0
        );
    }

    public static void RecordLoad(string key)
    {
        lock (gate)
            try
            {
                file?.Write(Encoding.ASCII.GetBytes(key + "\n"));
            }
            catch (IOException)
            {
                // The disk is full. The cached programs are probably valid nevertheless.
                Stop();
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

    public static void Stop()
    {
        lock (gate)
        {
            file?.Dispose();
            file = null;
        }
    }

    static void DeletePrograms(string logPath, string programDirectory)
    {
        try
        {
            using var log = new FileStream(logPath, FileMode.Open, FileAccess.Read, FileShare.None);
            using var keys = new StreamReader(log);
            while (keys.ReadLine() is { } key)
                File.Delete(Path.Combine(programDirectory, Path.GetFileName(key)));
            File.Delete(logPath);
        }
        catch (IOException)
        {
            // The client process that owns the file is still running.
        }
    }
}
