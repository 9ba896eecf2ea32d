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
    const int Fault = -1;

    readonly Dictionary<string, RequestHandler> handlers = [];
    readonly HashSet<string> events = [];

    /// <param name="profile">The saved data of the services.</param>
    /// <param name="servers">The zones and servers of the game, which are shared with the game servers.</param>
    public DesktopPlatform(Profile profile, ServerFile servers)
    {
        (Profile, Servers) = (profile, servers);
        PlatformService[] services = Features.All<PlatformService>();
        foreach (PlatformService service in services)
            Add(service);
        foreach (PlatformService service in services)
            Begin(service);
    }

    public Profile Profile { get; }
    public ServerFile Servers { get; }
    public SentCodes Codes { get; } = new();
    public ReportFile Report { get; init; } = ReportFile.Own;

    /// <summary>Gets or sets the link with which the player opened the game, or null.</summary>
    public string? StartLink { get; set; }

    /// <summary>
    /// Returns the client's files in its data directory. The setting "account.servers" can name another server file.
    /// </summary>
    public static (Profile Profile, ServerFile Servers) OwnFiles()
    {
        string data = Application.persistentDataPath;
        string servers = Settings.Get("account.servers", "") is { Length: > 0 } named ? named : "Account/servers.json";
        return (new(Path.Combine(data, "Account")), new(Path.Combine(data, servers)));
    }

    void Add(PlatformService service)
    {
        service.Platform = this;
        Type type = service.GetType();
        events.UnionWith(type.GetCustomAttribute<RaisesAttribute>()?.Events ?? []);
        const BindingFlags Declared =
            BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
        foreach (MethodInfo method in type.GetMethods(Declared))
        {
            if (method.GetCustomAttribute<AnswersAttribute>() is not { } answers)
                continue;
            var handler = new RequestHandler(service, method, answers);
            foreach (string target in answers.Targets)
                handlers.Add(target, handler);
            events.UnionWith(new[] { answers.Event, answers.Then }.OfType<string>());
        }
    }

    /// <summary>Starts a service. An exception is logged, so that the other services remain available.</summary>
    static void Begin(PlatformService service)
    {
        try
        {
            service.Begin();
        }
        catch (Exception fault)
        {
            LogUtils.E(fault.ToString());
        }
    }

    /// <summary>Returns whether the platform side supports a request or event.</summary>
    public bool Knows(string target) => handlers.ContainsKey(target) || events.Contains(target);

    public void Post(string message)
    {
        BridgeMsg request = MsgUtils.ParseMsg(message);
        // Ignore other messages: the bridge manages the event listeners, and the platform side calls no functions of the game.
        if (request.Type != BridgeCore.TYPE_CALL || request.Source != BridgeCore.SOURCE_PALLAD)
            return;
        if (handlers.TryGetValue(request.Target, out RequestHandler? handler))
            handler.Service.Take(handler, request);
        else if (request.CallbackId > 0)
            _ = Deliver(request, Refused(UNBridge.ERROR_CODE_DISASTER_RECOVERY, UNBridge.ERROR_MSG_DISASTER_RECOVERY));
    }

    public string Ask(string message)
    {
        BridgeMsg question = MsgUtils.ParseMsg(message);
        var answer = new JsonObject { ["code"] = BridgeCore.SUCCESS, ["failMsg"] = "" };
        try
        {
            if (!handlers.TryGetValue(question.Target, out RequestHandler? handler))
                throw new Refusal(BridgeCore.ERROR_UNSUPPORT, "Unknown request: " + question.Target);
            // A request that is answered by an event is only started here. Its return value has no meaning.
            if (handler.Event is not null)
                handler.Service.Take(handler, question);
            answer["value"] = handler.Event is null ? handler.Call(question) as JsonNode : 0;
        }
        catch (Exception fault)
        {
            (answer["code"], answer["failMsg"]) = (CodeOf(fault), fault.Message);
        }
        return Json.Write(answer);
    }

    static int CodeOf(Exception fault)
    {
        if (fault is Refusal refusal)
            return refusal.Code;
        LogUtils.E(fault.ToString());
        return Fault;
    }

    /// <summary>Executes a request and sends its answer. The task completes when the answer is queued.</summary>
    internal async Task Answer(RequestHandler handler, BridgeMsg request)
    {
        JsonObject? data;
        try
        {
            object? result = handler.Call(request);
            data = result is Task<JsonObject> work ? await work : result as JsonObject;
        }
        catch (Exception fault)
        {
            data = Explain(fault);
        }
        if (request.CallbackId > 0)
            _ = Deliver(request, data ?? []);
        else if (handler.Event is { } target && data is not null)
            _ = Raise(target, data);
        if (handler.Then is { } end)
            _ = Raise(end, []);
    }

    /// <summary>Returns the answer for a request that failed with an exception.</summary>
    internal static JsonObject Explain(Exception fault) => Refused(CodeOf(fault), fault.Message);

    static JsonObject Refused(int code, string reason) => new() { ["code"] = code, ["message"] = reason };

    /// <summary>Sends an event. The task completes when the game has processed it. Can be called from any thread.</summary>
    public Task Raise(string target, JsonObject data) =>
        Send(
            new()
            {
                ["source"] = BridgeCore.SOURCE_NATIVE,
                ["type"] = BridgeCore.TYPE_EVENT,
                ["target"] = target,
                ["code"] = BridgeCore.SUCCESS,
                ["data"] = Complete(data),
            }
        );

    Task Deliver(BridgeMsg request, JsonObject data) =>
        Send(
            new()
            {
                ["source"] = BridgeCore.SOURCE_PALLAD,
                ["type"] = BridgeCore.TYPE_CALL,
                ["callback_id"] = request.CallbackId,
                ["target"] = request.Target,
                ["code"] = BridgeCore.SUCCESS,
                ["failMsg"] = "",
                ["data"] = Complete(data),
            }
        );

    /// <summary>
    /// Adds the fields that every answer contains. If a service has already sent the same object, a copy is used.
    /// </summary>
    static JsonObject Complete(JsonObject data)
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
        string text = Json.Write(message);
        var sent = new TaskCompletionSource();
        MainThread.Post(() =>
        {
            try
            {
                UNBridge.HandleMsgFromNative(text);
            }
            finally
            {
                sent.SetResult();
            }
        });
        return sent.Task;
    }
}
