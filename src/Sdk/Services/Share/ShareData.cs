using System.Text.RegularExpressions;

namespace QSDK;

public enum ShareType
{
    Text = 1,
    Link,
    Image,
    Video,
    ImageAndText,
    SuperGroup,
}

public enum ShareSource
{
    /// <summary>The player selects the target in a panel.</summary>
    Panel = 0,
    Facebook = 8,
    Messenger,
    Instagram,
    WhatsApp,
    Line,
    Kakao,
    Zentrik,
    Twitter,
    VK,
    SaveImage,
    System,
    WeiboSg,
}

/// <summary>
/// The content to share and its target. The classes in <see cref="PanelShare"/> and in the similar classes for other targets
/// define which content each target accepts.
/// </summary>
public abstract partial class ShareData(ShareType shareType, ShareSource shareSource)
{
    public string? Title;
    public string? Description;
    public string? WebPageUrl;
    public string? ImagePath;
    public string? ImageUrl;
    public string? ImageCode;
    public string? VideoPath;
    public string? VideoUrl;
    public string? LupekHashtag;
    public string? LupekExtraJson;
    public string? WeiboSgName;
    public string? WeiboSecName;
    public string? WeiboExtParam;

    public ShareType ShareType { get; set; } = shareType;
    public ShareSource ShareSource { get; set; } = shareSource;

    protected static bool IsUrl(string? text) => text is not null && UrlPattern.IsMatch(text);

    [GeneratedRegex("https*://")]
    private static partial Regex UrlPattern { get; }
}

public abstract class TextShare : ShareData
{
    protected TextShare(ShareSource source, string title)
        : base(ShareType.Text, source) => Title = title;
}

public abstract class LinkShare : ShareData
{
    protected LinkShare(ShareSource source, string title, string webPageUrl)
        : base(ShareType.Link, source) => (Title, WebPageUrl) = (title, webPageUrl);
}

public abstract class ImageShare : ShareData
{
    protected ImageShare(ShareSource source, string pathOrUrl, string imageCode)
        : base(ShareType.Image, source)
    {
        ImageCode = imageCode;
        if (IsUrl(pathOrUrl))
            ImageUrl = pathOrUrl;
        else
            ImagePath = pathOrUrl;
    }
}

public abstract class VideoShare : ShareData
{
    protected VideoShare(ShareSource source, string pathOrUrl)
        : base(ShareType.Video, source)
    {
        if (IsUrl(pathOrUrl))
            VideoUrl = pathOrUrl;
        else
            VideoPath = pathOrUrl;
    }
}
