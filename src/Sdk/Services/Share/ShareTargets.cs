namespace QSDK;

public static class PanelShare
{
    public sealed class Text(string title) : TextShare(ShareSource.Panel, title);

    public sealed class Link : LinkShare
    {
        public Link(string title, string description, string webPageUrl, string imageUrl)
            : base(ShareSource.Panel, title, webPageUrl) => (Description, ImageUrl) = (description, imageUrl);
    }

    public sealed class Image : ImageShare
    {
        public Image(string title, string imagePathOrUrl, string imageCode)
            : base(ShareSource.Panel, imagePathOrUrl, imageCode) => Title = title;
    }

    public sealed class Video : VideoShare
    {
        public Video(string videoPathOrUrl, string lupekHashtag, string lupekExtraJson)
            : base(ShareSource.Panel, videoPathOrUrl) => (LupekHashtag, LupekExtraJson) = (lupekHashtag, lupekExtraJson);
    }
}

public static class SystemShare
{
    public sealed class Text(string title) : TextShare(ShareSource.System, title);

    public sealed class Link : LinkShare
    {
        public Link(string title, string description, string webPageUrl, string imagePath, string imageUrl)
            : base(ShareSource.System, title, webPageUrl) =>
            (Description, ImagePath, ImageUrl) = (description, imagePath, imageUrl);
    }

    public sealed class Image(string imagePathOrUrl, string imageCode)
        : ImageShare(ShareSource.System, imagePathOrUrl, imageCode);

    public sealed class Video : VideoShare
    {
        public Video(string videoPath, string videoUrl, string lupekHashtag, string lupekExtraJson)
            : base(ShareSource.System, videoPath) =>
            (VideoPath, VideoUrl, LupekHashtag, LupekExtraJson) = (videoPath, videoUrl, lupekHashtag, lupekExtraJson);
    }
}

public static class SaveImageShare
{
    public sealed class Image(string imagePathOrUrl, string imageCode)
        : ImageShare(ShareSource.SaveImage, imagePathOrUrl, imageCode);
}

public static class FacebookShare
{
    public sealed class Link(string title, string webPageUrl) : LinkShare(ShareSource.Facebook, title, webPageUrl);

    public sealed class Image(string imagePathOrUrl, string imageCode)
        : ImageShare(ShareSource.Facebook, imagePathOrUrl, imageCode);

    public sealed class Video(string videoPathOrUrl) : VideoShare(ShareSource.Facebook, videoPathOrUrl);
}

public static class MessengerShare
{
    public sealed class Link : LinkShare
    {
        public Link(string title, string description, string webPageUrl, string imageUrl)
            : base(ShareSource.Messenger, title, webPageUrl) => (Description, ImageUrl) = (description, imageUrl);
    }

    public sealed class Image(string imagePathOrUrl, string imageCode)
        : ImageShare(ShareSource.Messenger, imagePathOrUrl, imageCode);

    public sealed class Video(string videoPathOrUrl) : VideoShare(ShareSource.Messenger, videoPathOrUrl);
}

public static class InstagramShare
{
    public sealed class Text(string title) : TextShare(ShareSource.Instagram, title);

    public sealed class Link(string title, string webPageUrl) : LinkShare(ShareSource.Instagram, title, webPageUrl);

    public sealed class Image(string imagePathOrUrl, string imageCode)
        : ImageShare(ShareSource.Instagram, imagePathOrUrl, imageCode);

    public sealed class Video(string videoPathOrUrl) : VideoShare(ShareSource.Instagram, videoPathOrUrl);
}

public static class WhatsAppShare
{
    public sealed class Text(string title) : TextShare(ShareSource.WhatsApp, title);

    public sealed class Link(string title, string webPageUrl) : LinkShare(ShareSource.WhatsApp, title, webPageUrl);

    public sealed class Image(string imagePathOrUrl, string imageCode)
        : ImageShare(ShareSource.WhatsApp, imagePathOrUrl, imageCode);

    public sealed class Video(string videoPathOrUrl) : VideoShare(ShareSource.WhatsApp, videoPathOrUrl);
}

public static class LineShare
{
    public sealed class Text(string title) : TextShare(ShareSource.Line, title);

    public sealed class Link(string title, string webPageUrl) : LinkShare(ShareSource.Line, title, webPageUrl);

    public sealed class Image(string imagePathOrUrl, string imageCode) : ImageShare(ShareSource.Line, imagePathOrUrl, imageCode);

    public sealed class Video(string videoPathOrUrl) : VideoShare(ShareSource.Line, videoPathOrUrl);
}

public static class KakaoShare
{
    public sealed class Text(string title) : TextShare(ShareSource.Kakao, title);

    public sealed class Link(string title, string webPageUrl) : LinkShare(ShareSource.Kakao, title, webPageUrl);

    public sealed class Image : ImageShare
    {
        public Image(string title, string imagePathOrUrl, string imageCode)
            : base(ShareSource.Kakao, imagePathOrUrl, imageCode) => Title = title;
    }

    public sealed class Video(string videoPathOrUrl) : VideoShare(ShareSource.Kakao, videoPathOrUrl);
}

public static class ZentrikShare
{
    public sealed class Video : VideoShare
    {
        public Video(string videoPathOrUrl, string lupekHashtag, string lupekExtraJson)
            : base(ShareSource.Zentrik, videoPathOrUrl) => (LupekHashtag, LupekExtraJson) = (lupekHashtag, lupekExtraJson);
    }
}

public static class TwitterShare
{
    public sealed class Text(string title) : TextShare(ShareSource.Twitter, title);

    public sealed class Link(string title, string webPageUrl) : LinkShare(ShareSource.Twitter, title, webPageUrl);

    public sealed class Image(string imagePathOrUrl, string imageCode)
        : ImageShare(ShareSource.Twitter, imagePathOrUrl, imageCode);

    public sealed class Video(string videoPathOrUrl) : VideoShare(ShareSource.Twitter, videoPathOrUrl);
}

public static class VKShare
{
    public sealed class Text(string title) : TextShare(ShareSource.VK, title);

    public sealed class Link(string title, string webPageUrl) : LinkShare(ShareSource.VK, title, webPageUrl);

    public sealed class Image : ImageShare
    {
        public Image(string title, string imagePathOrUrl, string imageCode)
            : base(ShareSource.VK, imagePathOrUrl, imageCode) => Title = title;
    }

    public sealed class Video(string videoPathOrUrl) : VideoShare(ShareSource.VK, videoPathOrUrl);
}
