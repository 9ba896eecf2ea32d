using System.Reflection;
using System.Text.Json.Nodes;
using Engine;
using UNBridgeLib;

namespace Sdk.Desktop;

/// <summary>
/// The platform side on a desktop. It uses accounts, zones and other data from this computer instead of the publisher's servers.
/// It passes each request to a <see cref="PlatformService"/>, and returns the answer on the main thread in a later frame. Every
/// request is answered, even if its service fails.
/// </summary>
sealed class DesktopPlatform : IPlatformSide
{
    /// <summary>The error code for unexpected exceptions.</summary>
    const int UnexpectedError = -1;

    readonly Dictionary<string, RequestHandler> handlers = [];
    readonly HashSet<string> events = [];

    /// <param name="profile">The saved data of the services.</param>
    /// <param name="servers">The zones and servers of the game, which are shared with the game servers.</param>
    public DesktopPlatform(Profile profile, ServerFile servers)
    {
        (Profile, Servers) = (profile, servers);
        PlatformService[] services = Features.All<PlatformService>();
        foreach (PlatformService service in services)
            AddService(service);
        foreach (PlatformService service in services)
            InitializeService(service);
    }

    public Profile Profile { get; }
    public ServerFile Servers { get; }
    public ConfirmationCodes Codes { get; } = new();
    public ReportFile Report { get; init; } = ReportFile.Current;

    /// <summary>Gets or sets the link with which the player opened the game, or null.</summary>
    public string? StartLink { get; set; }

    /// <summary>
    /// Returns the profile and the server file in the client's data directory. The setting "account.servers" can specify
    /// another path for the server file.
    /// </summary>
    public static (Profile Profile, ServerFile Servers) GetClientFiles()
    {
        string dataDirectory = Application.persistentDataPath;
        string serverPath = Settings.Get("account.servers", "") is { Length: > 0 } setting ? setting : "Account/servers.json";
        return (new(Path.Combine(dataDirectory, "Account")), new(Path.Combine(dataDirectory, serverPath)));
    }

    void AddService(PlatformService service)
    {
        service.Platform = this;
        Type type = service.GetType();
        events.UnionWith(type.GetCustomAttribute<RaisesAttribute>()?.Events ?? []);
        const BindingFlags DeclaredMethods =
            BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
        foreach (MethodInfo method in type.GetMethods(DeclaredMethods))
        {
            if (method.GetCustomAttribute<AnswersAttribute>() is not { } answers)
                continue;
            var handler = new RequestHandler(service, method, answers);
            foreach (string target in answers.Targets)
                handlers.Add(target, handler);
            events.UnionWith(new[] { answers.Event, answers.NextEvent }.OfType<string>());
        }
    }

    /// <summary>Starts a service. An exception is logged, so that the other services remain available.</summary>
    static void InitializeService(PlatformService service)
    {
        try
        {
            service.Initialize();
        }
        catch (Exception exception)
        {
            LogUtils.E(exception.ToString());
        }
    }

    /// <summary>Returns whether the platform side supports a request or event.</summary>
    public bool Supports(string target) => handlers.ContainsKey(target) || events.Contains(target);

    public void Post(string message)
    {
        BridgeMsg request = MsgUtils.ParseMsg(message);
        // Ignore other messages: the bridge manages the event listeners, and the platform side calls no functions of the game.
        if (request.Type != BridgeCore.TYPE_CALL || request.Source != BridgeCore.SOURCE_PALLAD)
            return;
        if (handlers.TryGetValue(request.Target, out RequestHandler? handler))
            handler.Service.HandleRequest(handler, request);
        else if (request.CallbackId > 0)
            _ = SendAnswer(
                request,
                CreateErrorAnswer(UNBridge.ERROR_CODE_DISASTER_RECOVERY, UNBridge.ERROR_MSG_DISASTER_RECOVERY)
            );
    }

    public string Query(string message)
    {
        BridgeMsg request = MsgUtils.ParseMsg(message);
        var answer = new JsonObject { ["code"] = BridgeCore.SUCCESS, ["failMsg"] = "" };
        try
        {
            if (!handlers.TryGetValue(request.Target, out RequestHandler? handler))
                throw new RequestException(BridgeCore.ERROR_UNSUPPORT, "Unknown request: " + request.Target);
            // A request that is answered by an event is only started here. Its return value has no meaning.
            if (handler.Event is not null)
                handler.Service.HandleRequest(handler, request);
            answer["value"] = handler.Event is null ? handler.Invoke(request) as JsonNode : 0;
        }
        catch (Exception exception)
        {
            (answer["code"], answer["failMsg"]) = (GetErrorCode(exception), exception.Message);
        }
        return Json.Serialize(answer);
    }

    static int GetErrorCode(Exception exception)
    {
        if (exception is RequestException requestException)
            return requestException.Code;
        LogUtils.E(exception.ToString());
        return UnexpectedError;
    }

    /// <summary>Executes a request and sends its answer. The task completes when the answer is queued.</summary>
    internal async Task Execute(RequestHandler handler, BridgeMsg request)
    {
        JsonObject? data;
        try
        {
            object? result = handler.Invoke(request);
            data = result is Task<JsonObject> task ? await task : result as JsonObject;
        }
        catch (Exception exception)
        {
            data = CreateErrorAnswer(exception);
        }
        if (request.CallbackId > 0)
            _ = SendAnswer(request, data ?? []);
        else if (handler.Event is { } target && data is not null)
            _ = Raise(target, data);
        if (handler.NextEvent is { } nextEvent)
            _ = Raise(nextEvent, []);
    }

    /// <summary>Returns the answer for a request that failed with an exception.</summary>
    internal static JsonObject CreateErrorAnswer(Exception exception) =>
        CreateErrorAnswer(GetErrorCode(exception), exception.Message);

    static JsonObject CreateErrorAnswer(int code, string reason) => new() { ["code"] = code, ["message"] = reason };

    /// <summary>Sends an event. The task completes when the game has processed it. Can be called from any thread.</summary>
    public Task Raise(string target, JsonObject data) =>
        Send(
            new()
            {
                ["source"] = BridgeCore.SOURCE_NATIVE,
                ["type"] = BridgeCore.TYPE_EVENT,
                ["target"] = target,
                ["code"] = BridgeCore.SUCCESS,
                ["data"] = AddDefaultFields(data),
            }
        );

    Task SendAnswer(BridgeMsg request, JsonObject data) =>
        Send(
            new()
            {
                ["source"] = BridgeCore.SOURCE_PALLAD,
                ["type"] = BridgeCore.TYPE_CALL,
                ["callback_id"] = request.CallbackId,
                ["target"] = request.Target,
                ["code"] = BridgeCore.SUCCESS,
                ["failMsg"] = "",
                ["data"] = AddDefaultFields(data),
            }
        );

    /// <summary>
    /// Adds the fields that every answer contains. If a service has already sent the same object, a copy is used.
    /// </summary>
    static JsonObject AddDefaultFields(JsonObject data)
    {
        if (data.Parent is not null)
            data = data.DeepClone().AsObject();
        data.TryAdd("code", 0);
        data.TryAdd("message", "");
        data.TryAdd("extraErrorCode", 0);
        data.TryAdd("extraErrorMessage", "");
        data.TryAdd("additionalInfo", "");
        return data;
    }

    static Task Send(JsonObject message)
    {
        string text = Json.Serialize(message);
        var completion = new TaskCompletionSource();
        MainThread.Post(() =>
        {
            try
            {
                UNBridge.HandleMsgFromNative(text);
            }
            finally
            {
                completion.SetResult();
            }
        });
        return completion.Task;
    }
}
