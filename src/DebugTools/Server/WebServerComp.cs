using System.Net;
using System.Net.Sockets;
using Engine;
using Interpreter.Binding;
using ScriptHost;
using VoskProject;

namespace VoskEngine;

/// <summary>
/// Lets a tool ask the scripts of the running game over HTTP: what it posts as a form goes to the function Query of the script
/// "utils.http_extend", and comes back as what that leaves with <see cref="VAzavizManager.SetGMResultStr"/>. Nobody can ask as long as the
/// setting "debug.server" names no address.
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

    /// <summary>The port at which it can be asked; 0 while it cannot.</summary>
    public int port => server?.port ?? 0;

    public override void Start()
    {
        // Without requests there is nothing to do in a frame.
        enabled = false;
        string setting = Settings.Get("debug.server", "");
        if (!startOnAwake || setting == "")
            return;
        if (!IPAddress.TryParse(setting, out IPAddress? address))
        {
            Debug.LogError($"The debug server does not start: \"{setting}\" is no address of a network card.");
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
        catch (SocketException fault)
        {
            Debug.LogError($"The debug server does not start at {address}: {fault.Message}");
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
        catch (Exception fault)
        {
            (response.statusCode, response.message) = (201, "Exception");
            response.Write(fault.Message);
            if (fault is PyError error)
                error.Show();
            else
                Debug.Log(fault);
        }
    }
}
