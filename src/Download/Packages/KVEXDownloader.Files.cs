namespace Kaldor;

// Information about the files of the package. Without a file list, no file is known.
public sealed partial class KVEXDownloader
{
    public int GetResCount() => Files(_ => true).Length;

    public KVEXResInfo[]? GetResInfoList() => Infos(_ => true);

    public KVEXResInfo[]? GetResInfoListByLabel(string label) => Infos(file => file.Labels.Contains(label));

    public KVEXResInfo[]? GetDownloadedResInfoList() => Infos(file => file.IsHere);

    public KVEXResInfo[]? GetNotDownloadedResInfoList() => Infos(file => !file.IsHere);

    /// <summary>Returns a file by its path. The index of an unknown file is -1.</summary>
    public KVEXResInfo GetResInfo(string path) => new(kvexId, Find(path)?.Index ?? -1);

    public bool IsResFileDownloaded(string path) => Find(path) is { } file && (file.IsHere = package.Holds(file));

    public bool IsResFileDownloaded(KVEXResInfo resinfo) => IsResFileDownloaded(resinfo.resPath);

    /// <summary>Reads the complete file and compares its MD5 hash. An incorrect file will be downloaded again.</summary>
    public bool IsResFileCorrect(string path) => Find(path) is { } file && package.IsCorrect(file);

    public bool IsResFileCorrect(KVEXResInfo resinfo) => IsResFileCorrect(resinfo.resPath);

    public bool IsAllFilesDownloaded() => package.Resources?.All.All(package.Holds) == true;

    /// <summary>Deletes a downloaded file. Returns false if it does not exist.</summary>
    public bool DeleteRes(string path) => Find(path) is { } file && package.Delete(file);

    public bool DeleteRes(KVEXResInfo resinfo) => DeleteRes(resinfo.resPath);

    public long GetAllResDataTotalBytes() => Total(Files(_ => true));

    public long GetAllResDataDownloadedBytes() => Received(Files(_ => true));

    public long GetTotalBytesByLabel(string label) => Total(FilesWith(label));

    public long GetDownloadedBytesByLabel(string label) => Received(FilesWith(label));

    public long GetListResDataTotalBytes(string[] paths) => Total(Named(paths));

    public long GetListResDataTotalBytes(KVEXResInfo[] resInfos) => Total(Named(resInfos));

    public long GetListResDataDownloadedBytes(string[] paths) => Received(Named(paths));

    public long GetListResDataDownloadedBytes(KVEXResInfo[] resInfos) => Received(Named(resInfos));

    static long Total(Resource[] files) => files.Sum(file => file.Size);

    static long Received(Resource[] files) => files.Sum(file => file.ReceivedBytes);

    Resource? Find(string path) => package.Resources?.At(path);

    Resource[] Files(Func<Resource, bool> condition) => [.. (package.Resources?.All ?? []).Where(condition)];

    Resource[] FilesWith(string label) => Files(file => file.Labels.Contains(label));

    Resource[] FilesIn(string directory)
    {
        string start = directory.Replace('\\', '/').Trim('/') + "/";
        return Files(file => start == "/" || file.SavePath.StartsWith(start, StringComparison.Ordinal));
    }

    KVEXResInfo[]? Infos(Func<Resource, bool> condition) =>
        package.Resources is null ? null : [.. Files(condition).Select(file => new KVEXResInfo(kvexId, file.Index))];
}
