using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>Fetches bytes or a text into memory.</summary>
[ScriptApi]
public sealed class WebGetRequest(string url) : WebRequestBase(url)
{
    /// <param name="timeout">Seconds for the whole request.</param>
    public void SendRequest(int timeout)
    {
        if (HotFix.Replaces(779, this, timeout))
            return;
        Send(timeout);
    }

    /// <summary>The answer's body; null before the request is done.</summary>
    public byte[]? GetData()
    {
        if (HotFix.Replaces(781, out byte[]? result, this))
            return result;
        return IsDone() ? Request!.data : null;
    }

    public string? GetText()
    {
        if (HotFix.Replaces(782, out string? result, this))
            return result;
        return IsDone() ? Request!.text : null;
    }
}
