namespace Logging;

/// <summary>
/// Writes a file up to a maximum size and then starts a new one: "a.txt" is renamed to "a.1.txt", "a.1.txt" to "a.2.txt" and so
/// on. At most <c>maxFiles</c> renamed files are kept.
/// </summary>
public sealed class RotatingFileSink : FileSink
{
    const int MaxFileCount = 200_000;

    readonly string path;
    readonly long maxSize;
    readonly int maxFiles;
    long size;

    public RotatingFileSink(string path, long maxSize, int maxFiles, bool rotateOnOpen = false)
    {
        ArgumentOutOfRangeException.ThrowIfNegativeOrZero(maxSize);
        ArgumentOutOfRangeException.ThrowIfNegative(maxFiles);
        ArgumentOutOfRangeException.ThrowIfGreaterThan(maxFiles, MaxFileCount);
        this.path = path;
        this.maxSize = maxSize;
        this.maxFiles = maxFiles;
        Open(path, truncate: false);
        size = new FileInfo(path).Length;
        if (rotateOnOpen && size > 0)
            Rotate();
    }

    protected override void BeforeLine(DateTime utc, int lineSize)
    {
        if (size > 0 && size + lineSize > maxSize)
            Rotate();
        size += lineSize;
    }

    void Rotate()
    {
        Close();
        try
        {
            for (int i = maxFiles; i > 0; i--)
            {
                string source = i == 1 ? path : LogFile.WithSuffix(path, $".{i - 1}");
                if (File.Exists(source))
                    File.Move(source, LogFile.WithSuffix(path, $".{i}"), overwrite: true);
            }
        }
        finally
        {
            Open(path, truncate: true);
            size = 0;
        }
    }
}
