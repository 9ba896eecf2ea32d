using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>Downloads data, a text or an image into memory.</summary>
[ScriptApi]
public sealed class WebGetRequest(string url) : WebRequestBase(url)
{
    Sprite? sprite;
    WebRequest? spriteRequest;

    /// <param name="timeout">The maximum duration of the request in seconds.</param>
    public void SendRequest(int timeout)
    {
        if (HotFix.Replaces(779, this, timeout))
            return;
        Send(timeout);
    }

    /// <summary>Sends the request for an image. The timeout is in seconds.</summary>
    public void SendTextureRequest(int timeout)
    {
        if (HotFix.Replaces(780, this, timeout))
            return;
        Send(timeout);
    }

    /// <summary>Returns the body of the response, or null if the request is not done.</summary>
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

    /// <summary>
    /// Returns the image as a sprite with its pivot at the lower left corner. Returns null if the request is not done, or if the
    /// response is not an image.
    /// </summary>
    public Sprite? GetTexure()
    {
        if (HotFix.Replaces(783, out Sprite? result, this))
            return result;
        if (!IsDone())
            return null;
        if (sprite.Exists() && spriteRequest == Request)
            return sprite;
        spriteRequest = Request;
        var texture = new Texture2D(1, 1);
        return sprite = texture.LoadImage(Request!.data)
            ? new(texture, new(0, 0, texture.width, texture.height), pivot: default)
            : null;
    }
}
