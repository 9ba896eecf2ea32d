using Engine;

namespace QSDK;

/// <summary>
/// A web page to show, with its position and size on the screen. The flags are 0 or 1. A desktop uses only the URL, because the
/// page is opened in the player's browser.
/// </summary>
[ScriptApi]
public sealed class WebviewParameter(string? title, string? url)
{
    public string? Title = title;
    public string? URL = url;
    public string? Source = "";
    public WebOrientation Orientation = WebOrientation.Autorotate;
    public int CustomsizeScreen;
    public int Width = -1;
    public int Height = -1;
    public int LocationX;
    public int LocationY;
    public int HorizontalScrollbarHidden;
    public int VerticalScrollbarHidden;
}

public enum WebOrientation
{
    Autorotate,
    Landscape,
    Portrait,
}
