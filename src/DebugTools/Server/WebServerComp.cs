using System.Net;
using System.Net.Sockets;
using Engine;
using Interpreter.Binding;
using ScriptHost;
using VoskProject;

namespace VoskEngine;

/// <summary>
/// Lets tools query the scripts of the running game over HTTP. The content of a posted form is passed to the function Query of
/// the script "utils.http_extend". The response is the text that this function sets with
/// <see cref="VAzavizManager.SetGMResultStr"/>. The server only runs if the setting "debug.server" contains an address.
/// </summary>
public sealed class WebServerComp : Component
{
    [Stored]
    bool startOnAwake = true;

    [Stored]
    bool processRequestsInMainThread = true;

    [Stored]
    bool logRequests = true;

    WebServer? server;

    /// <summary>Gets the port of the server, or 0 if it is not running.</summary>
    public int port => server?.port ?? 0;

    public override void Start()
    {
        // Updates are only needed while the server is running.
        enabled = false;
        string addressText = Settings.Get("debug.server", "");
        if (!startOnAwake || addressText == "")
            return;
        if (!IPAddress.TryParse(addressText, out IPAddress? address))
        {
            Debug.LogError($"Cannot start the debug server: \"{addressText}\" is not an IP address.");
            return;
        }
        Application.runInBackground |= processRequestsInMainThread;
        server = new(address, OperatingSystem.IsWindows() ? 8081 : 8080, processRequestsInMainThread)
        {
            logRequests = logRequests,
        };
        server.HandleRequest += HandleRequest;
        try
        {
            server.Start();
            enabled = true;
        }
        catch (SocketException exception)
        {
            Debug.LogError($"Cannot start the debug server at {address}: {exception.Message}");
        }
    }

    public override void Update() => server?.ProcessRequests();

    public override void OnApplicationQuit() => server?.Stop();

    public override void OnDestroy() => server?.Stop();

    static void HandleRequest(Request request, Response response)
    {
        if (request.query is not { } query)
        {
            (response.statusCode, response.message) = (500, "formDataError");
            return;
        }
        if (!VAzavizEnv.isInited)
        {
            (response.statusCode, response.message) = (501, "VazavizEngine");
            return;
        }
        try
        {
            MainThread.Check();
            VAzavizManager.Instance.SetGMResultStr("");
            using var script = PyObject.Import("utils.http_extend");
            script.CallMethod("Query", query);
            response.Write(VAzavizManager.Instance.GetGMResultStr());
            (response.statusCode, response.message) = (200, "OK");
        }
        catch (Exception exception)
        {
            (response.statusCode, response.message) = (201, "Exception");
            response.Write(exception.Message);
            if (exception is PyError error)
                error.Show();
            else
                Debug.Log(exception);
        }
    }
}
