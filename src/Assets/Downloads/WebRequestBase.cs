using System.Collections;
using Engine;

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

    protected WebRequest? Request { get; private set; }

    object? IEnumerator.Current => null;

    public bool IsDone() => Request?.isDone == true;

    public bool HasError() => Request?.result is WebRequestResult.NetworkError or WebRequestResult.HttpError;

    public string GetError() => Request?.error ?? "";

    public void ReportError() => Debug.LogError($"URL : {URL} Error : {GetError()}");

    public void Dispose()
    {
        Request?.Dispose();
        Request = null;
    }

    bool IEnumerator.MoveNext() => !IsDone();

    void IEnumerator.Reset() { }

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
        completed?.Invoke(this);
        completed = null;
    }
}
