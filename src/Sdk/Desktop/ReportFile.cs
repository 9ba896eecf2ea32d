using System.Diagnostics.CodeAnalysis;
using System.Globalization;
using System.Text;
using System.Text.Json.Nodes;
using Engine;
using Microsoft.Win32.SafeHandles;
using UNBridgeLib;

namespace Sdk.Desktop;

/// <summary>
/// Writes the reports of the game as JSON lines. If a report is repeated, only the count in its existing line is increased, so
/// that an error in every frame costs little time and space. A full file is renamed and replaces the previous one.
/// </summary>
/// <param name="longest">The maximum size of the file in bytes.</param>
sealed class ReportFile(string folder, int longest = 1 << 20)
{
    const int LongestText = 1 << 14;
    const int MostClients = 9;

    readonly Lock writing = new();

    /// <summary>The offset and the count of each line that this run has written.</summary>
    readonly Dictionary<string, (long Place, int Count)> lines = [];
    SafeFileHandle? file;
    FileStream? own;
    string path = "";
    long end;
    bool isBroken;

    /// <summary>Gets the report file of this client.</summary>
    public static ReportFile Own { get; } = new(Path.Combine(Application.persistentDataPath, "Reports"));

    /// <summary>Adds a report. Can be called from any thread. The report is in the file when the method returns.</summary>
    /// <param name="count">The number of occurrences since the last report.</param>
    /// <returns>Whether the report is new in this file.</returns>
    public bool Add(string kind, JsonObject what, int count = 1)
    {
        string text = Json.Write(what);
        if (text.Length > LongestText)
            text = Json.Write(new JsonObject { ["beginning"] = text[..LongestText] });
        string key = $"\"kind\":\"{kind}\",\"what\":{text}}}\n";
        lock (writing)
        {
            // Try again after a write error, because a full disk may have free space again. If no file could be created, do not
            // try again.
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
                    Debug.LogWarning($"Cannot write the report file: {fault.Message}");
                isBroken = true;
                return false;
            }
        }
    }

    bool Write(string key, int count)
    {
        if (file is null)
            Open();
        // The last write may have been incomplete.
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

    /// <summary>Returns the variable start of a line. Its length is constant, so that it can be overwritten.</summary>
    static string Beginning(int count, string last) =>
        string.Create(CultureInfo.InvariantCulture, $"{{\"count\":{count, 10},\"last\":\"{last}\",");

    [MemberNotNull(nameof(file))]
    void Open()
    {
        own ??= TakeName();
        file = File.OpenHandle(path, FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.ReadWrite);
        end = RandomAccess.GetLength(file);
        // The client may have been killed while it wrote a line.
        byte[] last = new byte[1];
        if (end > 0 && RandomAccess.Read(file, last, end - 1) == 1 && last[0] != '\n')
            RandomAccess.Write(file, "\n"u8, end++);
    }

    /// <summary>
    /// Reserves a file name, because each running client writes a separate report. The open lock file marks the name as used.
    /// </summary>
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
