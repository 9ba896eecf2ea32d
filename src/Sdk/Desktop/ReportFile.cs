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
/// that an error in every frame costs little time and space. A full file is renamed, and replaces the previous full file.
/// </summary>
/// <param name="maxSize">The maximum size of the file in bytes.</param>
sealed class ReportFile(string directory, int maxSize = 1 << 20)
{
    const int MaxTextLength = 1 << 14;
    const int MaxClients = 9;

    readonly Lock writeLock = new();

    /// <summary>The offset and the count of each line that this run has written.</summary>
    readonly Dictionary<string, (long Offset, int Count)> lines = [];
    SafeFileHandle? file;
    FileStream? lockFile;
    string path = "";
    long endOffset;
    bool hasFailed;

    /// <summary>Gets the report file of this client.</summary>
    public static ReportFile Current { get; } = new(Path.Combine(Application.persistentDataPath, "Reports"));

    /// <summary>Adds a report. Can be called from any thread. The report is in the file when the method returns.</summary>
    /// <param name="count">The number of occurrences since the last report.</param>
    /// <returns>Whether a new line was written. False for a repeated report, and if the file cannot be written.</returns>
    public bool Add(string kind, JsonObject data, int count = 1)
    {
        string text = Json.Serialize(data);
        if (text.Length > MaxTextLength)
            text = Json.Serialize(new JsonObject { ["beginning"] = text[..MaxTextLength] });
        string key = $"\"kind\":\"{kind}\",\"what\":{text}}}\n";
        lock (writeLock)
        {
            // Try again after a write error, because a full disk may have free space again. If no file could be created, do not
            // try again.
            if (hasFailed && lockFile is null)
                return false;
            try
            {
                bool isNew = Write(key, count);
                hasFailed = false;
                return isNew;
            }
            catch (Exception exception) when (exception is IOException or UnauthorizedAccessException)
            {
                if (!hasFailed)
                    Debug.LogWarning($"Cannot write the report file: {exception.Message}");
                hasFailed = true;
                return false;
            }
        }
    }

    bool Write(string key, int count)
    {
        if (file is null)
            Open();
        // The last write may have been incomplete.
        if (hasFailed)
            RandomAccess.SetLength(file, endOffset);
        string now = DateTime.UtcNow.ToString("yyyy-MM-ddTHH:mm:ss.fffZ", CultureInfo.InvariantCulture);
        if (lines.TryGetValue(key, out var line))
        {
            line.Count += count;
            lines[key] = line;
            RandomAccess.Write(file, Encoding.ASCII.GetBytes(FormatLineStart(line.Count, now)), line.Offset);
            return false;
        }
        byte[] bytes = Encoding.UTF8.GetBytes($"{FormatLineStart(count, now)}\"first\":\"{now}\",{key}");
        if (endOffset > 0 && endOffset + bytes.Length > maxSize)
            StartNewFile();
        RandomAccess.Write(file, bytes, endOffset);
        lines[key] = (endOffset, count);
        endOffset += bytes.Length;
        return true;
    }

    /// <summary>Returns the variable start of a line. Its length is constant, so that it can be overwritten.</summary>
    static string FormatLineStart(int count, string last) =>
        string.Create(CultureInfo.InvariantCulture, $"{{\"count\":{count, 10},\"last\":\"{last}\",");

    [MemberNotNull(nameof(file))]
    void Open()
    {
        lockFile ??= ReserveName();
        file = File.OpenHandle(path, FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.ReadWrite);
        endOffset = RandomAccess.GetLength(file);
        // The client may have been killed while it wrote a line.
        byte[] last = new byte[1];
        if (endOffset > 0 && RandomAccess.Read(file, last, endOffset - 1) == 1 && last[0] != '\n')
            RandomAccess.Write(file, "\n"u8, endOffset++);
    }

    /// <summary>
    /// Reserves a file name, because each running client writes a separate report. The open lock file marks the name as used.
    /// </summary>
    FileStream ReserveName()
    {
        Directory.CreateDirectory(directory);
        for (int client = 1; ; client++)
        {
            path = Path.Combine(directory, client == 1 ? "report.jsonl" : $"report-{client}.jsonl");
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
            catch (IOException) when (client < MaxClients) { }
        }
    }

    [MemberNotNull(nameof(file))]
    void StartNewFile()
    {
        file?.Dispose();
        file = null;
        File.Move(path, Path.ChangeExtension(path, ".former.jsonl"), overwrite: true);
        lines.Clear();
        Open();
    }
}
