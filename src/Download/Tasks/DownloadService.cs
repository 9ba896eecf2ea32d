namespace Kaldor;

/// <summary>The service for single files.</summary>
public static class Download
{
    public static DownloadService Service { get; } = new();
}

/// <summary>Makes the tasks that download files by their addresses.</summary>
public sealed class DownloadService
{
    internal DownloadService() { }

    public DownloadTask CreateTask(DownloadTaskConfig config)
    {
        _ = DownloadLoom.Instance;
        return new(config);
    }

    public DownloadMultiTask CreateMultiTask(DownloadMultiTaskConfig config)
    {
        _ = DownloadLoom.Instance;
        return new(config);
    }
}
