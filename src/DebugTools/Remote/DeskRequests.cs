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
sealed partial class DeskRequests : IDisposable
{
    const int LongestLogged = 500;
    const int MostFilesWaiting = 16;

    static readonly JsonSerializerOptions plain = new() { Encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping };

    /// <param name="Send">Sends a message over the connection from which the request came.</param>
    readonly record struct Call(string Name, string Id, JsonNode Param, Func<JsonObject, SendChannel, Task> Send);

    readonly Dictionary<string, Func<Call, Task<JsonObject?>>> handlers;
    readonly Channel<Func<Task>> files = Channel.CreateBounded<Func<Task>>(MostFilesWaiting);
    readonly BaseSettings settings;
    readonly IScriptExecutor? executor;
    readonly LiveLog log;

    public DeskRequests(BaseSettings settings, IScriptExecutor? executor, LiveLog log)
    {
        (this.settings, this.executor, this.log) = (settings, executor, log);
        handlers = new()
        {
            ["console"] = RunCommand,
            ["consoleHttp"] = RunCommand,
            ["logFileList"] = At(ListLogs),
            ["logFileData"] = SendLog,
            ["uploadfile"] = At(TakeChunk),
            ["uploadFileHttp"] = At(TakeChunk),
            ["startUploadLog"] = At(StartLiveLog),
            ["stopUploadLog"] = At(StopLiveLog),
            ["fileAction"] = ActOnFile,
            ["fileActionHttp"] = ActOnFile,
            ["directoryAction"] = At(ActOnDirectory),
            ["directoryActionHttp"] = At(ActOnDirectory),
        };
        _ = Task.Run(SendFiles);
    }

    static Func<Call, Task<JsonObject?>> At(Func<Call, JsonObject> handler) =>
        call => Task.FromResult<JsonObject?>(handler(call));

    public static byte[] Write(JsonObject message) => JsonSerializer.SerializeToUtf8Bytes(message, plain);

    public void Dispose()
    {
        files.Writer.TryComplete();
        EndUpload();
    }

    /// <summary>Answers one request. If the request is invalid or fails, the answer contains the error.</summary>
    public async Task Answer(byte[] request, Func<JsonObject, SendChannel, Task> send)
    {
        JsonObject? answer;
        try
        {
            answer = await Handle(request, send).ConfigureAwait(false);
        }
        catch (Exception fault)
        {
            string error = fault.Message;
            Debug.LogWarning(Printable.Quote(error.Length > LongestLogged ? error[..LongestLogged] + "..." : error));
            answer = new() { ["success"] = "False", ["error"] = error };
        }
        if (answer is not null)
            await send(answer, SendChannel.OTHER).ConfigureAwait(false);
    }

    async Task<JsonObject?> Handle(byte[] request, Func<JsonObject, SendChannel, Task> send)
    {
        string text = System.Text.Encoding.UTF8.GetString(request);
        JsonObject? message;
        try
        {
            message = JsonNode.Parse(text) as JsonObject;
        }
        catch (JsonException fault)
        {
            throw new FormatException($"json parse error {fault.Message}, -- {text}");
        }
        foreach (string member in new[] { "params", "requestId", "method" })
            if (message?[member] is null)
                throw new FormatException($"failed to extract {member} from message: {text}");
        string method = Text(message!["method"]);
        if (method.Split('.') is not [var version, var name, var type])
            throw new FormatException("invalid method format: " + method);
        if (!handlers.TryGetValue(name, out var handler))
            throw new FormatException("invalid method " + name);
        if (version != "v1")
            throw new FormatException($"invalid version: {version}, must be \"v1\"");
        if (type != "request")
            throw new FormatException($"invalid methodType: {type}, must be \"request\"");

        var call = new Call(name, Text(message["requestId"]), message["params"]!, send);
        if (await handler(call).ConfigureAwait(false) is not { } result)
            return null;
        Debug.Log("requestId: " + Printable.Quote(call.Id));
        return Reply(call, result);
    }

    static JsonObject Reply(Call call, JsonObject param) =>
        new()
        {
            ["params"] = param,
            ["method"] = $"v1.{call.Name}.response",
            ["requestId"] = call.Id,
        };

    JsonObject StartLiveLog(Call call)
    {
        Debug.Log("HandleStartUploadLogRequest");
        log.Enable();
        return new() { ["success"] = "True" };
    }

    JsonObject StopLiveLog(Call call)
    {
        Debug.Log("HandleStopUploadLogRequest");
        log.Disable();
        return new() { ["success"] = "True" };
    }

    /// <summary>Returns any value as text.</summary>
    static string Text(JsonNode? value) =>
        value is null ? ""
        : value.GetValueKind() == JsonValueKind.String ? value.GetValue<string>()
        : value.ToJsonString(plain);

    static int GetIntFromJsonData(JsonNode? value, int fallback) =>
        value is null ? fallback
        : value is JsonValue number && number.TryGetValue(out long whole) ? checked((int)whole)
        : throw new FormatException($"cannot get integer from {Text(value)}");
}
