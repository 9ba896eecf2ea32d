using System.Diagnostics.CodeAnalysis;
using System.Globalization;
using System.Text;
using System.Text.Json.Nodes;
using Engine;
using Microsoft.Win32.SafeHandles;
using UNBridgeLib;

namespace Sdk.Desktop;

/// <summary>
/// What the game reports of itself: a line of JSON for each thing that has happened. What happens again is counted in the line that it has
/// already, so that a fault in every frame costs next to nothing. A full file becomes the former one, and that one goes.
/// </summary>
/// <param name="longest">In bytes.</param>
sealed class ReportFile(string folder, int longest = 1 << 20)
{
    const int LongestText = 1 << 14;
    const int MostClients = 9;

    readonly Lock writing = new();

    /// <summary>Where the lines of this run begin, with their counts.</summary>
    readonly Dictionary<string, (long Place, int Count)> lines = [];
    SafeFileHandle? file;
    FileStream? own;
    string path = "";
    long end;
    bool isBroken;

    /// <summary>That of the client itself.</summary>
    public static ReportFile Own { get; } = new(Path.Combine(Application.persistentDataPath, "Reports"));

    /// <summary>Any thread may add something. It is in the file when the call returns.</summary>
    /// <param name="count">How often it has happened since it was last reported.</param>
    /// <returns>Whether it has not been reported before.</returns>
    public bool Add(string kind, JsonObject what, int count = 1)
    {
        string text = Json.Write(what);
        if (text.Length > LongestText)
            text = Json.Write(new JsonObject { ["beginning"] = text[..LongestText] });
        string key = $"\"kind\":\"{kind}\",\"what\":{text}}}\n";
        lock (writing)
        {
            // A full disk may have room again. Where not even a file could be made, none will be.
            if (isBroken && own is null)
                return false;
            try
            {
                bool isNew = Write(key, count);
                isBroken = false;
                return isNew;
            }
            catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
            {
                if (!isBroken)
                    Debug.LogWarning($"Nothing can be reported: {fault.Message}");
                isBroken = true;
                return false;
            }
        }
    }

    bool Write(string key, int count)
    {
        if (file is null)
            Open();
        // Half a line may have been written.
        if (isBroken)
            RandomAccess.SetLength(file, end);
        string now = DateTime.UtcNow.ToString("yyyy-MM-ddTHH:mm:ss.fffZ", CultureInfo.InvariantCulture);
        if (lines.TryGetValue(key, out var line))
        {
            line.Count += count;
            lines[key] = line;
            RandomAccess.Write(file, Encoding.ASCII.GetBytes(Beginning(line.Count, now)), line.Place);
            return false;
        }
        byte[] bytes = Encoding.UTF8.GetBytes($"{Beginning(count, now)}\"first\":\"{now}\",{key}");
        if (end > 0 && end + bytes.Length > longest)
            BeginAnew();
        RandomAccess.Write(file, bytes, end);
        lines[key] = (end, count);
        end += bytes.Length;
        return true;
    }

    /// <summary>The part of a line that changes. It always has the same length.</summary>
    static string Beginning(int count, string last) =>
        string.Create(CultureInfo.InvariantCulture, $"{{\"count\":{count, 10},\"last\":\"{last}\",");

    [MemberNotNull(nameof(file))]
    void Open()
    {
        own ??= TakeName();
        file = File.OpenHandle(path, FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.ReadWrite);
        end = RandomAccess.GetLength(file);
        // The client may have been killed in the midst of a line.
        byte[] last = new byte[1];
        if (end > 0 && RandomAccess.Read(file, last, end - 1) == 1 && last[0] != '\n')
            RandomAccess.Write(file, "\n"u8, end++);
    }

    /// <summary>Every client that runs at the same time has a report to itself. The open file says that the name is taken.</summary>
    FileStream TakeName()
    {
        Directory.CreateDirectory(folder);
        for (int client = 1; ; client++)
        {
            path = Path.Combine(folder, client == 1 ? "report.jsonl" : $"report-{client}.jsonl");
            try
            {
                return new(
                    path + ".lock",
                    FileMode.OpenOrCreate,
                    FileAccess.ReadWrite,
                    FileShare.None,
                    0,
                    FileOptions.DeleteOnClose
                );
            }
            catch (IOException) when (client < MostClients) { }
        }
    }

    [MemberNotNull(nameof(file))]
    void BeginAnew()
    {
        file?.Dispose();
        file = null;
        File.Move(path, Path.ChangeExtension(path, ".former.jsonl"), overwrite: true);
        lines.Clear();
        Open();
    }
}
