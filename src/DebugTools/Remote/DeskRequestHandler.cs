using System.Text.Encodings.Web;
using System.Text.Json;
using System.Text.Json.Nodes;
using System.Threading.Channels;
using Engine;
using Logging;

namespace Pellix;

/// <summary>
/// Answers the requests of the debug desk, one after the other. A request has the form {"method": "v1.NAME.request", "requestId":
/// ..., "params": {...}}. Requested files are sent one after the other, in parallel to the other answers.
/// </summary>
sealed partial class DeskRequestHandler : IDisposable
{
    const int MaxLoggedLength = 500;
    const int MaxPendingFiles = 16;

    static readonly JsonSerializerOptions jsonOptions = new() { Encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping };

    /// <param name="Send">Sends a message over the connection from which the request came.</param>
    readonly record struct Call(string Name, string Id, JsonNode Parameters, Func<JsonObject, SendChannel, Task> Send);

    readonly Dictionary<string, Func<Call, Task<JsonObject?>>> handlers;
    readonly Channel<Func<Task>> pendingFiles = Channel.CreateBounded<Func<Task>>(MaxPendingFiles);
    readonly BaseSettings settings;
    readonly IScriptExecutor? scriptExecutor;
    readonly LiveLog liveLog;

    public DeskRequestHandler(BaseSettings settings, IScriptExecutor? scriptExecutor, LiveLog liveLog)
    {
        (this.settings, this.scriptExecutor, this.liveLog) = (settings, scriptExecutor, liveLog);
        handlers = new()
        {
            ["console"] = RunCommand,
            ["consoleHttp"] = RunCommand,
            ["logFileList"] = ToAsync(ListLogs),
            ["logFileData"] = SendLog,
            ["uploadfile"] = ToAsync(ReceiveChunk),
            ["uploadFileHttp"] = ToAsync(ReceiveChunk),
            ["startUploadLog"] = ToAsync(StartLiveLog),
            ["stopUploadLog"] = ToAsync(StopLiveLog),
            ["fileAction"] = HandleFileAction,
            ["fileActionHttp"] = HandleFileAction,
            ["directoryAction"] = ToAsync(HandleDirectoryAction),
            ["directoryActionHttp"] = ToAsync(HandleDirectoryAction),
        };
        _ = Task.Run(SendPendingFiles);
    }

    static Func<Call, Task<JsonObject?>> ToAsync(Func<Call, JsonObject> handler) =>
        call => Task.FromResult<JsonObject?>(handler(call));

    public static byte[] Serialize(JsonObject message) => JsonSerializer.SerializeToUtf8Bytes(message, jsonOptions);

    public void Dispose()
    {
        pendingFiles.Writer.TryComplete();
        CancelUpload();
    }

    /// <summary>Answers one request. If the request is invalid or fails, the answer contains the error.</summary>
    public async Task HandleRequest(byte[] request, Func<JsonObject, SendChannel, Task> send)
    {
        JsonObject? response;
        try
        {
            response = await GetResponse(request, send).ConfigureAwait(false);
        }
        catch (Exception exception)
        {
            string error = exception.Message;
            Debug.LogWarning(Printable.Escape(error.Length > MaxLoggedLength ? error[..MaxLoggedLength] + "..." : error));
            response = new() { ["success"] = "False", ["error"] = error };
        }
        if (response is not null)
            await send(response, SendChannel.OTHER).ConfigureAwait(false);
    }

    async Task<JsonObject?> GetResponse(byte[] request, Func<JsonObject, SendChannel, Task> send)
    {
        string text = System.Text.Encoding.UTF8.GetString(request);
        JsonObject? message;
        try
        {
            message = JsonNode.Parse(text) as JsonObject;
        }
        catch (JsonException exception)
        {
            throw new FormatException($"json parse error {exception.Message}, -- {text}");
        }
        foreach (string member in new[] { "params", "requestId", "method" })
            if (message?[member] is null)
                throw new FormatException($"failed to extract {member} from message: {text}");
        string method = ToText(message!["method"]);
        if (method.Split('.') is not [var version, var name, var type])
            throw new FormatException("invalid method format: " + method);
        if (!handlers.TryGetValue(name, out var handler))
            throw new FormatException("invalid method " + name);
        if (version != "v1")
            throw new FormatException($"invalid version: {version}, must be \"v1\"");
        if (type != "request")
            throw new FormatException($"invalid methodType: {type}, must be \"request\"");

        var call = new Call(name, ToText(message["requestId"]), message["params"]!, send);
        if (await handler(call).ConfigureAwait(false) is not { } result)
            return null;
        Debug.Log("requestId: " + Printable.Escape(call.Id));
        return CreateResponse(call, result);
    }

    static JsonObject CreateResponse(Call call, JsonObject parameters) =>
        new()
        {
            ["params"] = parameters,
            ["method"] = $"v1.{call.Name}.response",
            ["requestId"] = call.Id,
        };

    JsonObject StartLiveLog(Call call)
    {
        Debug.Log("HandleStartUploadLogRequest");
        liveLog.Enable();
        return new() { ["success"] = "True" };
    }

    JsonObject StopLiveLog(Call call)
    {
        Debug.Log("HandleStopUploadLogRequest");
        liveLog.Disable();
        return new() { ["success"] = "True" };
    }

    /// <summary>Returns a JSON value as text: strings without quotes, and null as an empty string.</summary>
    static string ToText(JsonNode? value) =>
        value is null ? ""
        : value.GetValueKind() == JsonValueKind.String ? value.GetValue<string>()
        : value.ToJsonString(jsonOptions);

    static int GetIntFromJsonData(JsonNode? value, int fallback) =>
        value is null ? fallback
        : value is JsonValue number && number.TryGetValue(out long integer) ? checked((int)integer)
        : throw new FormatException($"cannot get integer from {ToText(value)}");
}
