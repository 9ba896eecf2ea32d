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
    const int MaxPendingErrors = 8;

    static int pendingErrors;

    /// <summary>Gets the HTTP client. It ignores redirects, so that files are only sent to the address in the settings.</summary>
    static HttpClient Client => field ??= HttpClientFactory.Create(new() { AllowAutoRedirect = false });

    /// <summary>Gets or sets the timeout for each chunk of a file and for the response.</summary>
    internal static TimeSpan Timeout { get; set; } = TimeSpan.FromMinutes(1);

    static string Address => Settings.Get("reports.uploadAddress", "");
    static string UploadDirectory => Path.Combine(Application.persistentDataPath, "Reports", "Uploads");

    [Answers("requestQMUploadFile")]
    async Task<JsonObject> Upload(JsonObject param)
    {
        JsonObject data = param["data"]!.AsObject();
        string path = DataUtils.GetString(data, "path");
        if (!File.Exists(path))
            throw new RequestException(ErrorCode.UploadFileError, $"The file {path} does not exist.");
        string extra = data["params"] is JsonObject { Count: > 0 } extraParams ? Json.Serialize(extraParams) : "";
        await SendOrCopy(path, DataUtils.GetString(data, "type"), DataUtils.GetString(data, "scene"), extra);
        return Ok;
    }

    static Task SendOrCopy(string path, string type, string scene, string extra = "") =>
        Address == ""
            ? Task.Run(() => LatestFiles.AddCopy(path, type, scene, extra))
            : Send(path, Path.GetFileName(path), type, scene, extra);

    /// <summary>Uploads the log files that were in use during a period of time.</summary>
    [Answers("reportALogByUsers", Event = "onReportALogByUsersEvent")]
    async Task<JsonObject> UploadLogs(JsonObject param)
    {
        JsonObject data = param["data"]!.AsObject();
        var (startTime, endTime) = (
            DataUtils.ToDateTime(DataUtils.GetLong(data, "startTime")),
            DataUtils.ToDateTime(DataUtils.GetLong(data, "endTime"))
        );
        string[] logs =
        [
            .. new DirectoryInfo(Application.persistentDataPath)
                .EnumerateFiles("*.log")
                .Where(log => log.LastWriteTimeUtc >= startTime)
                // A log with a creation time in the future was created while the clock was wrong.
                .Where(log => log.CreationTimeUtc <= endTime || log.CreationTimeUtc > DateTime.UtcNow)
                .Select(log => log.FullName),
        ];
        foreach (string log in logs)
            await SendOrCopy(log, "log", DataUtils.GetString(data, "scene"));
        return new() { ["isSuccess"] = 1, ["fileCount"] = logs.Length };
    }

    /// <summary>
    /// Sends an error to the upload address in the background. If too many errors are being sent already, the error is only in
    /// the report.
    /// </summary>
    public static void SendError(string json)
    {
        string address = Address;
        if (address == "" || pendingErrors >= MaxPendingErrors)
            return;
        Interlocked.Increment(ref pendingErrors);
        Task.Run(async () =>
        {
            try
            {
                using var content = new StringContent(json, Encoding.UTF8, "application/json");
                using var cancellation = new CancellationTokenSource(Timeout);
                await Post(AddParameters(address, ("type", "fault")), content, cancellation.Token);
            }
            catch (RequestException exception)
            {
                LogUtils.W($"Cannot send an error report: {exception.Message}");
            }
            finally
            {
                Interlocked.Decrement(ref pendingErrors);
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
                CopyFile(path, name);
            else
                await Post(
                    AddParameters(address, ("name", name), ("type", type), ("scene", scene), ("params", extra)),
                    path,
                    progress
                );
            progress?.Invoke(1);
        });
    }

    /// <summary>
    /// Returns the address of an uploaded file, or null if the file does not exist. Files on an upload server are not checked.
    /// </summary>
    internal static string? FindAddress(string name)
    {
        if (name == "" || name != Path.GetFileName(name))
            return null;
        if (Address is not "" and var address)
        {
            int pathEnd = address.IndexOf('?') is >= 0 and var queryStart ? queryStart : address.Length;
            return $"{address[..pathEnd].TrimEnd('/')}/{Uri.EscapeDataString(name)}{address[pathEnd..]}";
        }
        string path = Path.Combine(UploadDirectory, name);
        return File.Exists(path) ? new Uri(path).AbsoluteUri : null;
    }

    static void CopyFile(string path, string name)
    {
        Directory.CreateDirectory(UploadDirectory);
        AtomicFile.Copy(path, Path.Combine(UploadDirectory, name));
    }

    /// <summary>
    /// Adds parameters to an address. The address in the settings may already contain a query, for example with a key.
    /// </summary>
    internal static string AddParameters(string address, params (string Key, string Value)[] parameters) =>
        address
        + (address.Contains('?') ? '&' : '?')
        + string.Join('&', parameters.Select(parameter => $"{parameter.Key}={Uri.EscapeDataString(parameter.Value)}"));

    static async Task Post(string address, string path, Action<double>? progress)
    {
        using var cancellation = new CancellationTokenSource(Timeout);
        await using var file = new FileStream(path, FileMode.Open, FileAccess.Read, FileShare.ReadWrite);
        var content = new FileContent(
            file,
            fraction =>
            {
                cancellation.CancelAfter(Timeout);
                progress?.Invoke(fraction);
            }
        );
        await Post(address, content, cancellation.Token);
    }

    /// <summary>Sends a POST request. The body of the response is not read, because it may be endless.</summary>
    static async Task Post(string address, HttpContent content, CancellationToken cancellationToken)
    {
        if (!Uri.TryCreate(address, UriKind.Absolute, out Uri? uri) || uri.Scheme != "http" && uri.Scheme != "https")
            throw new RequestException(
                ErrorCode.UploadFileError,
                $"The upload address in the settings is not a web address: {address}"
            );
        try
        {
            using var request = new HttpRequestMessage(HttpMethod.Post, uri) { Content = content };
            using HttpResponseMessage response = await Client.SendAsync(
                request,
                HttpCompletionOption.ResponseHeadersRead,
                cancellationToken
            );
            if (!response.IsSuccessStatusCode)
                throw new RequestException(
                    ErrorCode.UploadFileError,
                    $"The server responded with status {(int)response.StatusCode}."
                );
        }
        catch (Exception exception) when (exception is HttpRequestException or OperationCanceledException)
        {
            throw new RequestException(
                ErrorCode.UploadFileError,
                $"The server cannot be reached: {HttpClientFactory.GetErrorMessage(exception)}"
            );
        }
    }
}
