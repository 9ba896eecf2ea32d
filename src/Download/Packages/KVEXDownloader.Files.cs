namespace Kaldor;

// Information about the files of the package. Without a file list, no file is known.
public sealed partial class KVEXDownloader
{
    public int GetResCount() => GetFiles(_ => true).Length;

    public KVEXResInfo[]? GetResInfoList() => GetResInfos(_ => true);

    public KVEXResInfo[]? GetResInfoListByLabel(string label) => GetResInfos(file => file.Labels.Contains(label));

    public KVEXResInfo[]? GetDownloadedResInfoList() => GetResInfos(file => file.IsDownloaded);

    public KVEXResInfo[]? GetNotDownloadedResInfoList() => GetResInfos(file => !file.IsDownloaded);

    /// <summary>Returns a file by its path. The index of an unknown file is -1.</summary>
    public KVEXResInfo GetResInfo(string path) => new(kvexId, FindResource(path)?.Index ?? -1);

    public bool IsResFileDownloaded(string path) => FindResource(path) is { } file && (file.IsDownloaded = package.HasFile(file));

    public bool IsResFileDownloaded(KVEXResInfo resinfo) => IsResFileDownloaded(resinfo.resPath);

    /// <summary>
    /// Reads the complete file and compares its MD5 hash. An incorrect file will be downloaded again. Files that were installed
    /// with the application are not read and count as correct.
    /// </summary>
    public bool IsResFileCorrect(string path) => FindResource(path) is { } file && package.IsCorrect(file);

    public bool IsResFileCorrect(KVEXResInfo resinfo) => IsResFileCorrect(resinfo.resPath);

    public bool IsAllFilesDownloaded() => package.Resources?.All.All(package.HasFile) == true;

    /// <summary>
    /// Deletes a downloaded file. Returns false if the file does not exist or was installed with the application.
    /// </summary>
    public bool DeleteRes(string path) => FindResource(path) is { } file && package.Delete(file);

    public bool DeleteRes(KVEXResInfo resinfo) => DeleteRes(resinfo.resPath);

    public long GetAllResDataTotalBytes() => GetTotalBytes(GetFiles(_ => true));

    public long GetAllResDataDownloadedBytes() => GetReceivedBytes(GetFiles(_ => true));

    public long GetTotalBytesByLabel(string label) => GetTotalBytes(GetFilesByLabel(label));

    public long GetDownloadedBytesByLabel(string label) => GetReceivedBytes(GetFilesByLabel(label));

    public long GetListResDataTotalBytes(string[] paths) => GetTotalBytes(FindResources(paths));

    public long GetListResDataTotalBytes(KVEXResInfo[] resInfos) => GetTotalBytes(FindResources(resInfos));

    public long GetListResDataDownloadedBytes(string[] paths) => GetReceivedBytes(FindResources(paths));

    public long GetListResDataDownloadedBytes(KVEXResInfo[] resInfos) => GetReceivedBytes(FindResources(resInfos));

    static long GetTotalBytes(Resource[] files) => files.Sum(file => file.Size);

    static long GetReceivedBytes(Resource[] files) => files.Sum(file => file.ReceivedBytes);

    Resource? FindResource(string path) => package.Resources?.Find(path);

    Resource[] GetFiles(Func<Resource, bool> condition) => [.. (package.Resources?.All ?? []).Where(condition)];

    Resource[] GetFilesByLabel(string label) => GetFiles(file => file.Labels.Contains(label));

    Resource[] GetFilesInDirectory(string directory)
    {
        string prefix = directory.Replace('\\', '/').Trim('/') + "/";
        return GetFiles(file => prefix == "/" || file.SavePath.StartsWith(prefix, StringComparison.Ordinal));
    }

    KVEXResInfo[]? GetResInfos(Func<Resource, bool> condition) =>
        package.Resources is null ? null : [.. GetFiles(condition).Select(file => new KVEXResInfo(kvexId, file.Index))];
}
