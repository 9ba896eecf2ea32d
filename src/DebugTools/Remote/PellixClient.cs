using System.Net.NetworkInformation;
using System.Net.Sockets;
using System.Net.WebSockets;
using System.Text.Json.Nodes;
using Engine;
using Engine.UI;
using Logging;
using VoskEngine;

namespace Pellix;

/// <summary>
/// Keeps the connection to the desk and answers what it asks. All of that goes on in the background; only commands run on the main thread,
/// one in a frame.
/// </summary>
public sealed class PellixClient : Component
{
    const string Version = "3.0.0";
    const int MostAttempts = 50;

    readonly CancellationTokenSource ending = new();
    readonly ScreenText note = new(new(10f, 4f), new(420f, 26f));
    LiveLog log = null!;
    DeskRequests? requests;
    BaseSettings settings = null!;
    Uri? m_Uri;
    Task keeping = Task.CompletedTask;
    Task connection = Task.CompletedTask;
    volatile bool isPaused;
    volatile WebSocketProxy? m_WebSocketProxy;

    /// <summary>By this the desk tells clients on the same machine apart. It stands on the command line.</summary>
    static string? ClientRole =>
        Environment.GetCommandLineArgs().SkipWhile(arg => arg != "-pellixClientRole").ElementAtOrDefault(1);

    /// <summary>How long the client waits before it looks whether the connection is still there.</summary>
    internal static TimeSpan Pause { get; set; } = TimeSpan.FromSeconds(5);

    /// <summary>What goes on in the background, which may outlast the client for a moment.</summary>
    internal async Task WorkOff()
    {
        await keeping.ConfigureAwait(false);
        await connection.ConfigureAwait(false);
    }

    /// <summary>Connects for the first time. The connection is looked after until the client ends.</summary>
    public void InitConnection(BaseSettings settings, IScriptExecutor? scriptExecutor)
    {
        if (m_Uri is not null || !IsSafe(settings.ServiceUri))
            return;
        this.settings = settings;
        log = new();
        requests = new(settings, scriptExecutor, log);
        var query = new Dictionary<string, string>
        {
            ["sdkVersion"] = Version,
            ["deviceModel"] = DeviceInfo.deviceModel,
            ["deviceName"] = DeviceInfo.deviceName,
            ["deviceOS"] = DeviceInfo.operatingSystem,
            ["ipList"] = FormatDeviceIPs(),
        };
        if (ClientRole is { Length: > 0 } role)
            query["clientRole"] = role;
        string text = string.Join('&', query.Select(pair => $"{pair.Key}={Uri.EscapeDataString(pair.Value)}"));
        m_Uri = new($"{settings.ServiceUri.TrimEnd('/')}/{settings.ProjectKey}/{DeviceInfo.deviceUniqueIdentifier}?{text}");
        keeping = Task.Run(KeepConnected);
    }

    /// <summary>Who listens on the way could otherwise read along, and who answers in the desk's place run commands here.</summary>
    static bool IsSafe(string address)
    {
        if (
            Uri.TryCreate(address, UriKind.Absolute, out Uri? uri)
            && (uri.Scheme == "wss" || uri is { Scheme: "ws", IsLoopback: true })
        )
            return true;
        Debug.LogError(
            $"There is no remote debugging with {address}: it takes a \"wss:\" address, or a \"ws:\" one of this machine."
        );
        return false;
    }

    async Task KeepConnected()
    {
        int attempts = 0;
        while (!ending.IsCancellationRequested)
        {
            // Also while one is closing: its end would otherwise be taken for that of the next.
            if (!connection.IsCompleted)
                attempts = 0;
            else if (isPaused) { }
            else if (attempts == MostAttempts)
            {
                Debug.LogWarning($"Failed to connect to pellix server after {attempts} attempts...");
                return;
            }
            else
            {
                if (attempts++ > 0)
                    Debug.Log("Pellix client has lost connection, try reconnect...");
                StartWebSocketProxy();
            }
            await Task.Delay(Pause, ending.Token).ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
        }
    }

    void StartWebSocketProxy()
    {
        WebSocketProxy proxy = null!;
        proxy = new()
        {
            OnConnected = OnConnected,
            OnDisconnected = OnDisconnected,
            OnException = OnException,
            OnMessage = (type, data) =>
                type == WebSocketMessageType.Text
                    ? requests!.Answer(data, (message, channel) => Send(proxy, message, channel))
                    : Task.CompletedTask,
            OnSendTick = () => log.Consume(lines => proxy.SendDataImmediately(lines, WebSocketMessageType.Text)),
        };
        m_WebSocketProxy = proxy;
        connection = proxy.Connect(m_Uri!);
    }

    void OnConnected()
    {
        Debug.Log($"Pellix successfully connected to {settings.ServiceUri}");
        // Whoever sits before the screen shall know.
        string allowed = settings.AllowsCommands ? "may run commands here" : "may read and write files here";
        MainThread.Post(() => note.Show($"{new Uri(settings.ServiceUri).Host} {allowed}."));
    }

    void OnDisconnected(WebSocketCloseStatus status)
    {
        string line = $"Pellix disconnected with code {(int)status}";
        if (status == WebSocketCloseStatus.NormalClosure)
            Debug.Log(line);
        else
            Debug.LogWarning(line);
        log.Disable();
        MainThread.Post(note.Hide);
    }

    static void OnException(string stage, Exception fault)
    {
        // The reason, such as a certificate that nobody vouches for, is in the innermost one.
        string reason = fault.GetBaseException() is var cause && cause != fault ? " " + cause.Message : "";
        Debug.LogError($"Pellix Exception({stage}) {Printable.Quote(fault.Message + reason)}\n{fault.StackTrace}");
    }

    /// <summary>Sends an answer. One that belongs to a file waits for its turn behind that.</summary>
    static async Task Send(WebSocketProxy proxy, JsonObject message, SendChannel channel)
    {
        if (channel == SendChannel.FILE)
            await proxy.SendInTurn(DeskRequests.Write(message), WebSocketMessageType.Text, channel).ConfigureAwait(false);
        else if (!proxy.Connected || !proxy.SendMessage(DeskRequests.Write(message), WebSocketMessageType.Text, channel))
            Debug.LogWarning("ws not connected, failed to send message");
    }

    public override void OnApplicationPause(bool paused)
    {
        if (m_Uri is null)
            return;
        isPaused = paused;
        if (paused && m_WebSocketProxy is { Connected: true } proxy)
            _ = proxy.Disconnect(WebSocketCloseStatus.NormalClosure, "");
        else if (!paused && keeping.IsCompleted)
            keeping = Task.Run(KeepConnected);
    }

    public override void OnDestroy()
    {
        ending.Cancel();
        if (m_WebSocketProxy is { Connected: true } proxy)
            Task.Run(() => proxy.Disconnect(WebSocketCloseStatus.NormalClosure, "")).Wait(TimeSpan.FromSeconds(1));
        requests?.Dispose();
    }

    static string FormatDeviceIPs()
    {
        var addresses = NetworkInterface
            .GetAllNetworkInterfaces()
            .SelectMany(card => card.GetIPProperties().UnicastAddresses)
            .Where(place => place.Address.AddressFamily == AddressFamily.InterNetwork && $"{place.Address}" != "127.0.0.1");
        return string.Concat(addresses.Select((place, i) => $"{i} = [ Type = \"Ipv4\", Address = {place.Address}]\n\t"));
    }
}
