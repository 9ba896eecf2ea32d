namespace Kaldor;

/// <summary>Provides access to the service for single files.</summary>
public static class Download
{
    public static DownloadService Service { get; } = new();
}

/// <summary>Creates tasks that download files from web addresses.</summary>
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
