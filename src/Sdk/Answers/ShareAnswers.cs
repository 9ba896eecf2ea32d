namespace QMSDK;

public sealed class QMShareResult : CallbackResult
{
    /// <summary>The channel that was used, for example "SYSTEM" or "LINE".</summary>
    public string? channel;
}

public enum QMShareContentType
{
    QMShareContentTypeText = 0,
    QMShareContentTypeImage = 1,
    QMShareContentTypeWebPage = 3,
    QMShareContentTypeVideo = 4,
    QMShareContentTypeImageAndText = 5,
    QMShareContentTypeSuperGroup = 6,
}

/// <summary>The targets for shared content. The values are part of the protocol.</summary>
public enum QMUGShareSource
{
    QMUGShareSourceNone,
    QMUGShareSourceQQZone,
    QMUGShareSourceQQFriend,
    QMUGShareSourceWeChatFriend,
    QMUGShareSourceWeChatTimeLine,
    QMUGShareSourceWeibo,
    QMUGShareSourceLupek,
    QMUGShareSourceFacebook,
    QMUGShareSourceMessenger,
    QMUGShareSourceInstagram,
    QMUGShareSourceWhatsApp,
    QMUGShareSourceLine,
    QMUGShareSourceKakao,
    QMUGShareSourceZentrik,
    QMUGShareSourceTwitter,
    QMUGShareSourceSystem,
    QMUGShareSourceLupekIM,
    QMUGShareSourceVK,
    QMUGShareSourceImageShare,
    QMUGShareSourceWeiboSuperGroup,
}
