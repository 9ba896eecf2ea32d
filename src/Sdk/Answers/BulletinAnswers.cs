using System.Text.Json.Nodes;

namespace QMSDK;

public sealed class BulletinRet : CallbackResult
{
    public QMBulletin? bulletin;
}

public sealed class QMBulletin
{
    public List<QMBulletinItem>? bulletinItems;
    public int totalPage;
    public int currentPage;
    public int pageSize;
    public JsonNode? filters;
}

public sealed class QMBulletinItem
{
    public string? bID;
    public string? language;
    public int scene;
    public string? title;
    public string? content;
    public string? targetURL;
    public int priority;
    public string? imageURL;
    public string? encoding;
    public string? buttonText;
    public long startTime;
    public long expireTime;
    public int frequency;
    public int times;
    public string? tab;
    public string? imageInfoJson;
    public List<QMImageItem>? imageList;
    public string? tabLabel;
    public bool badgeSwitch;
    public string? extra;
}

public sealed class QMImageItem
{
    public string? imageLink;
    public string? imageJumpLink;
    public string? imageInfoJson;
}
