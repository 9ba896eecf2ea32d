using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>Fetches bytes, a text or a picture into memory.</summary>
[ScriptApi]
public sealed class WebGetRequest(string url) : WebRequestBase(url)
{
    Sprite? picture;
    WebRequest? pictured;

    /// <param name="timeout">Seconds for the whole request.</param>
    public void SendRequest(int timeout)
    {
        if (HotFix.Replaces(779, this, timeout))
            return;
        Send(timeout);
    }

    /// <summary>The same for a picture.</summary>
    public void SendTextureRequest(int timeout)
    {
        if (HotFix.Replaces(780, this, timeout))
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

    /// <summary>The whole picture, with its lower left corner as the pivot; null until it is there, and when it is none.</summary>
    public Sprite? GetTexure()
    {
        if (HotFix.Replaces(783, out Sprite? result, this))
            return result;
        if (!IsDone())
            return null;
        if (picture.Exists() && pictured == Request)
            return picture;
        pictured = Request;
        var texture = new Texture2D(1, 1);
        return picture = texture.LoadImage(Request!.data)
            ? new(texture, new(0, 0, texture.width, texture.height), pivot: default)
            : null;
    }
}
