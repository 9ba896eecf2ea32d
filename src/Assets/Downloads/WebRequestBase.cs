using System.Collections;
using Engine;
using Engine.Events;
using Logging;

namespace Ambrix.AssetBundles;

/// <summary>
/// The base class for web requests of scripts. A routine can wait for a request by yielding it. Until the request is done, it has
/// neither data nor an error.
/// </summary>
[ScriptApi]
public abstract class WebRequestBase(string url) : IEnumerator
{
    Action<WebRequestBase>? completionListeners;

    public string URL { get; } = url;

    /// <summary>
    /// Raised on the main thread when the request is done. Listeners that are added later are called immediately.
    /// </summary>
    public event Action<WebRequestBase> Completed
    {
        add
        {
            if (IsDone())
                value(this);
            else
                completionListeners += value;
        }
        remove => completionListeners -= value;
    }

    public object? Current => null;

    protected WebRequest? Request { get; private set; }

    public bool IsDone() => Request?.isDone == true;

    public bool HasError() => Request?.result is WebRequestResult.NetworkError or WebRequestResult.HttpError;

    public string GetError() => Request?.error ?? "";

    public void ReportError() => Debug.LogError($"URL : {Printable.Escape(URL)} Error : {Printable.Escape(GetError())}");

    public void Dispose()
    {
        Request?.Dispose();
        Request = null;
    }

    /// <summary>Returns true until the request is done, even if it was not sent yet.</summary>
    public bool MoveNext() => !IsDone();

    public void Reset() { }

    /// <summary>Sends the request if it was not sent yet.</summary>
    protected void Send(int timeout)
    {
        if (Request is not null)
            return;
        Request = new(URL) { timeout = timeout };
        Request.Completed += Complete;
        Request.Send();
    }

    void Complete(WebRequest request)
    {
        if (request != Request)
            return;
        // A listener may send the next request and add itself for that one.
        var listeners = completionListeners;
        completionListeners = null;
        Listeners.Call(listeners, this);
    }
}
