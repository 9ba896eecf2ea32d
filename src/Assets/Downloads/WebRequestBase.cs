using System.Collections;
using Engine;
using Engine.Events;
using Logging;

namespace Ambrix.AssetBundles;

/// <summary>
/// One request of a script, which can wait for it as for a routine. Until the request is sent and done it has neither data
/// nor an error.
/// </summary>
[ScriptApi]
public abstract class WebRequestBase(string url) : IEnumerator
{
    Action<WebRequestBase>? completed;

    public string URL { get; } = url;

    /// <summary>Runs on the main thread when the request is done, at once for who comes later.</summary>
    public event Action<WebRequestBase> Completed
    {
        add
        {
            if (IsDone())
                value(this);
            else
                completed += value;
        }
        remove => completed -= value;
    }

    public object? Current => null;

    protected WebRequest? Request { get; private set; }

    public bool IsDone() => Request?.isDone == true;

    public bool HasError() => Request?.result is WebRequestResult.NetworkError or WebRequestResult.HttpError;

    public string GetError() => Request?.error ?? "";

    public void ReportError() => Debug.LogError($"URL : {Printable.Quote(URL)} Error : {Printable.Quote(GetError())}");

    public void Dispose()
    {
        Request?.Dispose();
        Request = null;
    }

    /// <summary>True until the request is done, also before it is sent.</summary>
    public bool MoveNext() => !IsDone();

    public void Reset() { }

    /// <summary>Sends the request, unless there is one.</summary>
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
        // One of them may send the next request and listen to that.
        var listeners = completed;
        completed = null;
        Listeners.Call(listeners, this);
    }
}
