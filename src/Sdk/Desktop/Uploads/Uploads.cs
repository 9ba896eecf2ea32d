using System.Text;
using System.Text.Json.Nodes;
using Ambrix.AssetBundles;
using Engine;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Uploads))]

namespace Sdk.Desktop;

/// <summary>
/// Sends files to the address in the setting "reports.uploadAddress". Without this setting, files are copied to directories next
/// to the reports.
/// </summary>
sealed class Uploads : PlatformService
{
    const int MostFaults = 8;

    static int faults;

    /// <summary>Gets the HTTP client. It ignores redirects, so that files are only sent to the address in the settings.</summary>
    static HttpClient Client => field ??= WebClients.Create(new() { AllowAutoRedirect = false });

    /// <summary>Gets or sets the timeout for each chunk of a file and for the response.</summary>
    internal static TimeSpan Patience { get; set; } = TimeSpan.FromMinutes(1);

    static string Address => Settings.Get("reports.uploadAddress", "");
    static string Folder => Path.Combine(Application.persistentDataPath, "Reports", "Uploads");

    [Answers("requestQMUploadFile")]
    async Task<JsonObject> Upload(JsonObject param)
    {
        JsonObject data = param["data"]!.AsObject();
        string path = DataUtils.GetString(data, "path");
        if (!File.Exists(path))
            throw new Refusal(ErrorCode.UploadFileError, $"The file {path} does not exist.");
        string extra = data["params"] is JsonObject { Count: > 0 } texts ? Json.Write(texts) : "";
        await SendOrKeep(path, DataUtils.GetString(data, "type"), DataUtils.GetString(data, "scene"), extra);
        return Ok;
    }

    static Task SendOrKeep(string path, string type, string scene, string extra = "") =>
        Address == ""
            ? Task.Run(() => LatestFiles.Keep(path, type, scene, extra))
            : Send(path, Path.GetFileName(path), type, scene, extra);

    /// <summary>Uploads the logs that were written to in a period of time.</summary>
    [Answers("reportALogByUsers", Event = "onReportALogByUsersEvent")]
    async Task<JsonObject> UploadLogs(JsonObject param)
    {
        JsonObject data = param["data"]!.AsObject();
        var (start, end) = (
            DataUtils.Time(DataUtils.GetLong(data, "startTime")),
            DataUtils.Time(DataUtils.GetLong(data, "endTime"))
        );
        string[] logs =
        [
            .. new DirectoryInfo(Application.persistentDataPath)
                .EnumerateFiles("*.log")
                .Where(log => log.LastWriteTimeUtc >= start)
                // A log with a creation time in the future was created while the clock was wrong.
                .Where(log => log.CreationTimeUtc <= end || log.CreationTimeUtc > DateTime.UtcNow)
                .Select(log => log.FullName),
        ];
        foreach (string log in logs)
            await SendOrKeep(log, "log", DataUtils.GetString(data, "scene"));
        return new() { ["isSuccess"] = 1, ["fileCount"] = logs.Length };
    }

    /// <summary>
    /// Sends an error to the upload address in the background. If too many errors are being sent already, the error is only in
    /// the report.
    /// </summary>
    public static void SendFault(string json)
    {
        string address = Address;
        if (address == "" || faults >= MostFaults)
            return;
        Interlocked.Increment(ref faults);
        Task.Run(async () =>
        {
            try
            {
                using var content = new StringContent(json, Encoding.UTF8, "application/json");
                using var end = new CancellationTokenSource(Patience);
                await Post(With(address, ("type", "fault")), content, end.Token);
            }
            catch (Refusal refusal)
            {
                LogUtils.W($"Cannot send an error report: {refusal.Message}");
            }
            finally
            {
                Interlocked.Decrement(ref faults);
            }
        });
    }

    /// <param name="name">The name of the file at the upload address.</param>
    /// <param name="extra">Additional information as JSON text, or an empty string.</param>
    /// <param name="progress">
    /// Called on any thread with the fraction of the file that has been sent. 1 means that the upload is complete.
    /// </param>
    internal static Task Send(
        string path,
        string name,
        string type,
        string scene,
        string extra = "",
        Action<double>? progress = null
    )
    {
        string address = Address;
        return Task.Run(async () =>
        {
            if (address == "")
                Copy(path, name);
            else
                await Post(With(address, ("name", name), ("type", type), ("scene", scene), ("params", extra)), path, progress);
            progress?.Invoke(1);
        });
    }

    /// <summary>
    /// Returns the address of an uploaded file, or null if the file does not exist. Files on an upload server are not checked.
    /// </summary>
    internal static string? Find(string name)
    {
        if (name == "" || name != Path.GetFileName(name))
            return null;
        if (Address is not "" and var address)
        {
            int end = address.IndexOf('?') is >= 0 and var query ? query : address.Length;
            return $"{address[..end].TrimEnd('/')}/{Uri.EscapeDataString(name)}{address[end..]}";
        }
        string path = Path.Combine(Folder, name);
        return File.Exists(path) ? new Uri(path).AbsoluteUri : null;
    }

    static void Copy(string path, string name)
    {
        Directory.CreateDirectory(Folder);
        WholeFile.Copy(path, Path.Combine(Folder, name));
    }

    /// <summary>
    /// Adds parameters to an address. The address in the settings may already contain a query, for example with a key.
    /// </summary>
    internal static string With(string address, params (string Key, string Value)[] parts) =>
        address
        + (address.Contains('?') ? '&' : '?')
        + string.Join('&', parts.Select(part => $"{part.Key}={Uri.EscapeDataString(part.Value)}"));

    static async Task Post(string address, string path, Action<double>? progress)
    {
        using var end = new CancellationTokenSource(Patience);
        await using var file = new FileStream(path, FileMode.Open, FileAccess.Read, FileShare.ReadWrite);
        var content = new FileContent(
            file,
            part =>
            {
                end.CancelAfter(Patience);
                progress?.Invoke(part);
            }
        );
        await Post(address, content, end.Token);
    }

    /// <summary>Sends a POST request. The body of the response is not read, because it may be endless.</summary>
    static async Task Post(string address, HttpContent content, CancellationToken end)
    {
        if (!Uri.TryCreate(address, UriKind.Absolute, out Uri? uri) || uri.Scheme != "http" && uri.Scheme != "https")
            throw new Refusal(ErrorCode.UploadFileError, $"The upload address in the settings is not a web address: {address}");
        try
        {
            using var request = new HttpRequestMessage(HttpMethod.Post, uri) { Content = content };
            using HttpResponseMessage answer = await Client.SendAsync(request, HttpCompletionOption.ResponseHeadersRead, end);
            if (!answer.IsSuccessStatusCode)
                throw new Refusal(ErrorCode.UploadFileError, $"The server responded with status {(int)answer.StatusCode}.");
        }
        catch (Exception fault) when (fault is HttpRequestException or OperationCanceledException)
        {
            throw new Refusal(ErrorCode.UploadFileError, $"The server cannot be reached: {WebClients.Describe(fault)}");
        }
    }
}
