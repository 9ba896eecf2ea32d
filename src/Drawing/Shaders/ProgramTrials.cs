using System.Text;

namespace Engine.Rendering;

/// <summary>
/// Remembers which stored programs were loaded in the present frame. Drivers crash over some, at once or when they first draw with them;
/// the next start then deletes those, and they are compiled again. Each client has a file of its own, and holds it open.
/// </summary>
static class ProgramTrials
{
    const string Ending = ".trial";

    static readonly Lock gate = new();
    static FileStream? file;

    /// <param name="programs">Where the programs are, by their keys.</param>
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
                // The disk is full. The programs on it are most likely good all the same.
                End();
            }
    }

    public static void EndFrame()
    {
        // What other threads try takes longer than a frame.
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
            // Its client is still running.
        }
    }
}
