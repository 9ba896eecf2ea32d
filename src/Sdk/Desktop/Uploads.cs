/*
 * Sends files and fault reports by HTTP POST to the address in the setting reports.uploadAddress.
 * Upload and UploadLogs collect paths and hand them to Send, which posts each file or, if the
 * address is empty, copies it. SendFault returns at once and does nothing without an address. Both
 * ways share one HttpClient, and the counter faults limits the posts that SendFault has under way.
 */
using System.Globalization;
using System.Text;
using System.Text.Json.Nodes;
using Engine;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Uploads))]

namespace Sdk.Desktop;

/// <summary>Sends files to the address that a setting names. Without one they are copied into a folder beside the reports.</summary>
sealed class Uploads : PlatformService
{
    const int MostFaults = 8;

    /// <summary>
    /// SendFault raises this before it starts a post and lowers it in a finally block, so a failed
    /// post also frees its place. Several threads change it, hence Interlocked.
    /// </summary>
    static int faults;

    /// <summary>
    /// A request that exceeds the timeout ends with an OperationCanceledException, which SendFault
    /// catches for this reason.
    /// </summary>
    static HttpClient Client => field ??= new() { Timeout = TimeSpan.FromMinutes(1) };

    [Answers("requestQMUploadFile")]
    async Task<JsonObject> Upload(JsonObject param)
    {
        JsonObject data = param["data"]!.AsObject();
        string path = DataUtils.GetString(data, "path");
        if (!File.Exists(path))
            throw new Refusal(ErrorCode.UploadFileError, $"There is no file {path}.");
        await Send([path], DataUtils.GetString(data, "type"), DataUtils.GetString(data, "scene"));
        return Ok;
    }

    /// <summary>The logs that were written to within a time.</summary>
    [Answers("reportALogByUsers", Event = "onReportALogByUsersEvent")]
    async Task<JsonObject> UploadLogs(JsonObject param)
    {
        JsonObject data = param["data"]!.AsObject();
        var (start, end) = (Time(DataUtils.GetLong(data, "startTime")), Time(DataUtils.GetLong(data, "endTime")));
        // Selects logs whose span from creation to last write overlaps the requested one. A log
        // created at 9:00 and last written at 11:00 is included for 10:00 to 10:30.
        string[] logs =
        [
            .. new DirectoryInfo(Application.persistentDataPath)
                .EnumerateFiles("*.log")
                .Where(log => log.LastWriteTimeUtc >= start && log.CreationTimeUtc <= end)
                .Select(log => log.FullName),
        ];
        await Send(logs, "log", DataUtils.GetString(data, "scene"));
        return new() { ["isSuccess"] = 1, ["fileCount"] = logs.Length };
    }

    /// <summary>Some count the seconds since 1970, some the milliseconds.</summary>
    static DateTime Time(long given)
    {
        // Smaller values count as seconds: 1,700,000,000 is multiplied by 1000, while
        // 1,700,000,000,000 is taken as milliseconds already. The clamp keeps the result in the
        // range that FromUnixTimeMilliseconds accepts.
        const long LastSecond = 100_000_000_000;
        long most = DateTimeOffset.MaxValue.ToUnixTimeMilliseconds();
        return DateTimeOffset
            .FromUnixTimeMilliseconds(Math.Clamp(given < LastSecond ? given * 1000 : given, 0, most))
            .UtcDateTime;
    }

    /// <summary>Posts a fault to the same address. While the server is slow, others stay in the report alone.</summary>
    public static void SendFault(string json)
    {
        string address = Settings.Get("reports.uploadAddress", "");
        if (address == "" || faults >= MostFaults)
            return;
        Interlocked.Increment(ref faults);
        Task.Run(async () =>
        {
            try
            {
                using var content = new StringContent(json, Encoding.UTF8, "application/json");
                using var answer = await Client.PostAsync(address + "?type=fault", content);
            }
            catch (Exception fault) when (fault is HttpRequestException or OperationCanceledException)
            {
                LogUtils.W($"A fault has not reached the server: {fault.Message}");
            }
            finally
            {
                Interlocked.Decrement(ref faults);
            }
        });
    }

    static Task Send(string[] paths, string type, string scene)
    {
        // Read once, so that all files of a call go to the same place. They are sent one after
        // another, and the first failure skips the rest.
        string address = Settings.Get("reports.uploadAddress", "");
        return Task.Run(async () =>
        {
            foreach (string path in paths)
            {
                if (address == "")
                    Copy(path);
                else
                    await Post(address, path, type, scene);
            }
        });
    }

    static void Copy(string path)
    {
        string folder = Path.Combine(Application.persistentDataPath, "Reports", "Uploads");
        Directory.CreateDirectory(folder);
        // A later file with the same name replaces the earlier copy.
        File.Copy(path, Path.Combine(folder, Path.GetFileName(path)), overwrite: true);
    }

    static async Task Post(string address, string path, string type, string scene)
    {
        // Sharing for reading and writing lets a log be opened while it is still being written.
        await using var file = new FileStream(path, FileMode.Open, FileAccess.Read, FileShare.ReadWrite);
        string query = string.Create(
            CultureInfo.InvariantCulture,
            $"?name={Uri.EscapeDataString(Path.GetFileName(path))}&type={Uri.EscapeDataString(type)}&scene={Uri.EscapeDataString(scene)}"
        );
        using var answer = await Client.PostAsync(address + query, new StreamContent(file));
        if (!answer.IsSuccessStatusCode)
            throw new Refusal(ErrorCode.UploadFileError, $"The server answers {(int)answer.StatusCode}.");
    }
}
