using QMSDK;

namespace QSDK;

/// <summary>
/// Receives the result and the target that was used. After an error, the target is always <see cref="ShareSource.Panel"/>.
/// </summary>
public delegate void ShareDelegate(Result result, ShareSource source);

public interface IShareService : IService
{
    void Share(ShareData shareData, ShareDelegate? shareCallback);
}

public static class Share
{
    public static IShareService? Service => ServiceProvider.Instance.GetService(ServiceType.Share, "") as IShareService;
}

/// <summary>
/// Shares texts, links, images and videos with other applications. On a desktop, the game can only copy the content to the
/// clipboard and save images.
/// </summary>
public sealed class ShareService : IShareService
{
    static readonly Dictionary<ShareType, QMShareContentType> shareTypeDictionary = new()
    {
        [ShareType.Text] = QMShareContentType.QMShareContentTypeText,
        [ShareType.Link] = QMShareContentType.QMShareContentTypeWebPage,
        [ShareType.Image] = QMShareContentType.QMShareContentTypeImage,
        [ShareType.Video] = QMShareContentType.QMShareContentTypeVideo,
        [ShareType.ImageAndText] = QMShareContentType.QMShareContentTypeImageAndText,
        [ShareType.SuperGroup] = QMShareContentType.QMShareContentTypeSuperGroup,
    };

    /// <summary>The sharing targets, with their names in the answers.</summary>
    static readonly Dictionary<ShareSource, (QMUGShareSource Source, string Channel)> sources = new()
    {
        [ShareSource.Panel] = (QMUGShareSource.QMUGShareSourceNone, ""),
        [ShareSource.Facebook] = (QMUGShareSource.QMUGShareSourceFacebook, "FACEBOOK"),
        [ShareSource.Messenger] = (QMUGShareSource.QMUGShareSourceMessenger, "MESSENGER"),
        [ShareSource.Instagram] = (QMUGShareSource.QMUGShareSourceInstagram, "INSTAGRAM"),
        [ShareSource.WhatsApp] = (QMUGShareSource.QMUGShareSourceWhatsApp, "WHATSAPP"),
        [ShareSource.Line] = (QMUGShareSource.QMUGShareSourceLine, "LINE"),
        [ShareSource.Kakao] = (QMUGShareSource.QMUGShareSourceKakao, "KAKAO"),
        [ShareSource.Zentrik] = (QMUGShareSource.QMUGShareSourceZentrik, "ZENTRIK"),
        [ShareSource.Twitter] = (QMUGShareSource.QMUGShareSourceTwitter, "TWITTER"),
        [ShareSource.VK] = (QMUGShareSource.QMUGShareSourceVK, "VK"),
        [ShareSource.SaveImage] = (QMUGShareSource.QMUGShareSourceImageShare, "IMAGE_SHARE"),
        [ShareSource.System] = (QMUGShareSource.QMUGShareSourceSystem, "SYSTEM"),
    };

    readonly ShareSDK sdk = QMShareMgr.instance.sSDK;

    /// <summary>
    /// Shares content. If the target is not available on this device, the callback receives an error. Throws a
    /// <see cref="KeyNotFoundException"/> for <see cref="ShareSource.WeiboSg"/>, which this service does not support.
    /// </summary>
    public void Share(ShareData shareData, ShareDelegate? shareCallback)
    {
        sdk.SdkSetNeedUsePanel(shareData.ShareSource == ShareSource.Panel);
        GLog.LogInfo($"Share {shareData.ShareType} to {shareData.ShareSource}");
        sdk.SdkShareContent(
            shareData.Title,
            shareData.Description,
            shareData.ImagePath,
            string.IsNullOrEmpty(shareData.ImageUrl) ? shareData.ImagePath : shareData.ImageUrl,
            shareData.ImageUrl,
            shareData.WebPageUrl,
            shareData.VideoUrl,
            shareData.VideoPath,
            shareTypeDictionary[shareData.ShareType],
            sources[shareData.ShareSource].Source,
            answer => DeliverResult(answer, shareCallback),
            null,
            shareData.LupekHashtag,
            shareData.LupekExtraJson,
            shareData.WeiboSgName,
            shareData.WeiboSecName,
            shareData.WeiboExtParam,
            shareData.ImageCode
        );
    }

    static void DeliverResult(QMShareResult answer, ShareDelegate? shareCallback)
    {
        if (shareCallback is null)
        {
            GLog.LogWarning("ShareCallback is null");
            return;
        }
        Result result = new(
            answer.code,
            answer.extraErrorCode,
            0,
            answer.message,
            answer.extraErrorMessage,
            answer.additionalInfo
        );
        // The panel has an empty name, so it is the result for answers without a channel.
        ShareSource source = sources.FirstOrDefault(entry => entry.Value.Channel == (answer.channel ?? "")).Key;
        GLog.LogInfo($"Perform ShareCallback, channel:{source}, Result===={result}");
        InnerTools.SafeInvoke(() => shareCallback(result, source));
    }
}
