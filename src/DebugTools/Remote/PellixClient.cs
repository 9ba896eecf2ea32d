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
/// Keeps the connection to the debug desk and answers its requests. This happens in the background; only commands run on the main
/// thread, one per frame.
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

    /// <summary>
    /// Gets the name with which the debug desk distinguishes clients on the same computer. It is given on the command line.
    /// </summary>
    static string? ClientRole =>
        Environment.GetCommandLineArgs().SkipWhile(arg => arg != "-pellixClientRole").ElementAtOrDefault(1);

    /// <summary>Gets or sets the interval at which the client checks the connection.</summary>
    internal static TimeSpan Pause { get; set; } = TimeSpan.FromSeconds(5);

    /// <summary>Waits for the background tasks, which may end shortly after the client.</summary>
    internal async Task WorkOff()
    {
        await keeping.ConfigureAwait(false);
        await connection.ConfigureAwait(false);
    }

    /// <summary>Connects for the first time. The connection is restored automatically until the client ends.</summary>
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

    /// <summary>
    /// Returns whether an address is safe. Over an unencrypted connection, others could read the messages, or impersonate the
    /// debug desk and run commands here.
    /// </summary>
    static bool IsSafe(string address)
    {
        if (
            Uri.TryCreate(address, UriKind.Absolute, out Uri? uri)
            && (uri.Scheme == "wss" || uri is { Scheme: "ws", IsLoopback: true })
        )
            return true;
        Debug.LogError(
            $"Cannot connect to the debug desk {address}: the address must start with \"wss:\", or with \"ws:\" on this computer."
        );
        return false;
    }

    async Task KeepConnected()
    {
        int attempts = 0;
        while (!ending.IsCancellationRequested)
        {
            // Wait for a connection that is closing. Its end would otherwise be mistaken for the end of the next one.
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
        // Inform the player about the access.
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
        // The innermost exception contains the reason, for example a certificate that is not trusted.
        string reason = fault.GetBaseException() is var cause && cause != fault ? " " + cause.Message : "";
        Debug.LogError($"Pellix Exception({stage}) {Printable.Quote(fault.Message + reason)}\n{fault.StackTrace}");
    }

    /// <summary>Sends an answer. Answers that belong to a file are queued behind it.</summary>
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
