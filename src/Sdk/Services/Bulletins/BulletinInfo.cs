using Engine;
using QMSDK;
using UNBridgeLib;

namespace QSDK;

/// <summary>
/// Selects the bulletins to fetch. Fields that are null do not restrict the selection. On a desktop, only the scene and the
/// language are used.
/// </summary>
[ScriptApi]
public sealed class BulletinConfig(int scene)
{
    /// <summary>
    /// The language of the bulletins. Null selects the language that was set with <see cref="AppService.SetLanguage"/>.
    /// </summary>
    public string? Language;
    public string? Region;

    /// <summary>The number of the place in the game where the bulletins are shown.</summary>
    public int Scene = scene;
    public string? ServerId;
    public string? OpenId;
    public string? ZoneId;
    public string? RoleId;

    /// <summary>Additional information as JSON text, or null.</summary>
    public string? ExtraInfo;
}

/// <summary>A page of bulletins.</summary>
[ScriptApi]
public sealed class BulletinInfo
{
    public List<BulletinItem> BulletinItems = [];
    public int TotalPage;
    public int CurrentPage;
    public int PageSize;

    /// <summary>The filters as JSON text, or null.</summary>
    public string? Filters;

    internal static BulletinInfo? From(QMBulletin? bulletin) =>
        bulletin?.bulletinItems is not { } items
            ? null
            : new()
            {
                BulletinItems = [.. items.Where(item => item is not null).Select(BulletinItem.From)],
                TotalPage = bulletin.totalPage,
                CurrentPage = bulletin.currentPage,
                PageSize = bulletin.pageSize,
                Filters = bulletin.filters is { } filters ? Json.Serialize(filters) : null,
            };
}

[ScriptApi]
public sealed class BulletinItem
{
    public string? BID;
    public string? Language;
    public int Scene;
    public string? Title;
    public string? Content;

    /// <summary>The address of a web page with more information.</summary>
    public string? TargetURL;
    public int Priority;
    public string? ImageURL;
    public string? Encoding;
    public string? ButtonText;

    /// <summary>
    /// The start as a Unix time in seconds or milliseconds, as in the source of the bulletin. The same applies to
    /// <see cref="ExpireTime"/>, where 0 means that the bulletin does not expire.
    /// </summary>
    public long StartTime;
    public long ExpireTime;

    /// <summary>The number of times that the bulletin should be shown.</summary>
    public int Times;
    public string? Tab;
    public string? ImageInfoJson;
    public List<ImageItem> ImageList = [];
    public string? TabLabel;
    public bool BadgeSwitch;
    public string? Extra;

    internal static BulletinItem From(QMBulletinItem item) =>
        new()
        {
            BID = item.bID,
            Language = item.language,
            Scene = item.scene,
            Title = item.title,
            Content = item.content,
            TargetURL = item.targetURL,
            Priority = item.priority,
            ImageURL = item.imageURL,
            Encoding = item.encoding,
            ButtonText = item.buttonText,
            StartTime = item.startTime,
            ExpireTime = item.expireTime,
            Times = item.times,
            Tab = item.tab,
            ImageInfoJson = item.imageInfoJson,
            ImageList = [.. (item.imageList ?? []).Where(image => image is not null).Select(ImageItem.From)],
            TabLabel = item.tabLabel,
            BadgeSwitch = item.badgeSwitch,
            Extra = item.extra,
        };
}

[ScriptApi]
public sealed class ImageItem
{
    public string? imageLink;
    public string? imageJumpLink;
    public string? imageInfoJson;

    internal static ImageItem From(QMImageItem image) =>
        new()
        {
            imageLink = image.imageLink,
            imageJumpLink = image.imageJumpLink,
            imageInfoJson = image.imageInfoJson,
        };
}
