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
    const int MaxAttempts = 50;

    readonly CancellationTokenSource cancellation = new();
    readonly ScreenOverlayText accessNotice = new(new(10f, 4f), new(420f, 26f));
    LiveLog liveLog = null!;
    DeskRequestHandler? requestHandler;
    BaseSettings settings = null!;
    Uri? deskAddress;
    Task keepConnectedTask = Task.CompletedTask;
    Task connectionTask = Task.CompletedTask;
    volatile bool isPaused;
    volatile WebSocketProxy? webSocketProxy;

    /// <summary>
    /// Gets the name with which the debug desk distinguishes clients on the same computer. It is given on the command line.
    /// </summary>
    static string? ClientRole =>
        Environment.GetCommandLineArgs().SkipWhile(arg => arg != "-pellixClientRole").ElementAtOrDefault(1);

    /// <summary>Gets or sets the interval at which the client checks the connection.</summary>
    internal static TimeSpan CheckInterval { get; set; } = TimeSpan.FromSeconds(5);

    /// <summary>Waits until the background tasks have ended, which can be shortly after the component was destroyed.</summary>
    internal async Task WaitForTasks()
    {
        await keepConnectedTask.ConfigureAwait(false);
        await connectionTask.ConfigureAwait(false);
    }

    /// <summary>
    /// Connects to the debug desk, and restores the connection when it is lost. Stops after too many failed attempts in a row.
    /// </summary>
    public void InitConnection(BaseSettings settings, IScriptExecutor? scriptExecutor)
    {
        if (deskAddress is not null || !IsSafe(settings.ServiceUri))
            return;
        this.settings = settings;
        liveLog = new();
        requestHandler = new(settings, scriptExecutor, liveLog);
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
        string queryString = string.Join('&', query.Select(pair => $"{pair.Key}={Uri.EscapeDataString(pair.Value)}"));
        deskAddress = new(
            $"{settings.ServiceUri.TrimEnd('/')}/{settings.ProjectKey}/{DeviceInfo.deviceUniqueIdentifier}?{queryString}"
        );
        keepConnectedTask = Task.Run(KeepConnected);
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
        while (!cancellation.IsCancellationRequested)
        {
            // Wait for a connection that is closing. Its end would otherwise be mistaken for the end of the next one.
            if (!connectionTask.IsCompleted)
                attempts = 0;
            else if (isPaused) { }
            else if (attempts == MaxAttempts)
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
            await Task.Delay(CheckInterval, cancellation.Token).ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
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
                    ? requestHandler!.HandleRequest(data, (message, channel) => Send(proxy, message, channel))
                    : Task.CompletedTask,
            OnSendTick = () => liveLog.Consume(logLines => proxy.SendDataImmediately(logLines, WebSocketMessageType.Text)),
        };
        webSocketProxy = proxy;
        connectionTask = proxy.Connect(deskAddress!);
    }

    void OnConnected()
    {
        Debug.Log($"Pellix successfully connected to {settings.ServiceUri}");
        // Inform the player about the access.
        string permission = settings.AllowsCommands ? "may run commands here" : "may read and write files here";
        MainThread.Post(() => accessNotice.Show($"{new Uri(settings.ServiceUri).Host} {permission}."));
    }

    void OnDisconnected(WebSocketCloseStatus status)
    {
        string message = $"Pellix disconnected with code {(int)status}";
        if (status == WebSocketCloseStatus.NormalClosure)
            Debug.Log(message);
        else
            Debug.LogWarning(message);
        liveLog.Disable();
        MainThread.Post(accessNotice.Hide);
    }

    static void OnException(string stage, Exception exception)
    {
        // The innermost exception contains the reason, for example a certificate that is not trusted.
        string reason = exception.GetBaseException() is var innermost && innermost != exception ? " " + innermost.Message : "";
        Debug.LogError($"Pellix Exception({stage}) {Printable.Escape(exception.Message + reason)}\n{exception.StackTrace}");
    }

    /// <summary>
    /// Sends an answer. On the file channel, waits while too many chunks are queued. On the other channels, logs a warning if
    /// the answer cannot be queued.
    /// </summary>
    static async Task Send(WebSocketProxy proxy, JsonObject message, SendChannel channel)
    {
        if (channel == SendChannel.FILE)
            await proxy
                .SendWithBackpressure(DeskRequestHandler.Serialize(message), WebSocketMessageType.Text, channel)
                .ConfigureAwait(false);
        else if (
            !proxy.Connected || !proxy.SendMessage(DeskRequestHandler.Serialize(message), WebSocketMessageType.Text, channel)
        )
            Debug.LogWarning("ws not connected, failed to send message");
    }

    public override void OnApplicationPause(bool paused)
    {
        if (deskAddress is null)
            return;
        isPaused = paused;
        if (paused && webSocketProxy is { Connected: true } proxy)
            _ = proxy.Disconnect(WebSocketCloseStatus.NormalClosure, "");
        else if (!paused && keepConnectedTask.IsCompleted)
            keepConnectedTask = Task.Run(KeepConnected);
    }

    public override void OnDestroy()
    {
        cancellation.Cancel();
        if (webSocketProxy is { Connected: true } proxy)
            Task.Run(() => proxy.Disconnect(WebSocketCloseStatus.NormalClosure, "")).Wait(TimeSpan.FromSeconds(1));
        requestHandler?.Dispose();
    }

    static string FormatDeviceIPs()
    {
        var addresses = NetworkInterface
            .GetAllNetworkInterfaces()
            .SelectMany(adapter => adapter.GetIPProperties().UnicastAddresses)
            .Where(address => address.Address.AddressFamily == AddressFamily.InterNetwork && $"{address.Address}" != "127.0.0.1");
        return string.Concat(addresses.Select((address, i) => $"{i} = [ Type = \"Ipv4\", Address = {address.Address}]\n\t"));
    }
}
