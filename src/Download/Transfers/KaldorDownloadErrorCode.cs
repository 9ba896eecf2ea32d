/*
 * Groups failures by the leading digits of a negative number: -501 for local files, -502 for
 * address and content checks, -503 for the connection and -504 for HTTP answers.
 */
namespace Kaldor;

/// <summary>The error codes of downloads. Scripts and reports depend on the numbers.</summary>
public static class KaldorDownloadErrorCode
{
    public const int kNoError = 0;
    public const int kPause = 1;
    public const int kInterrupt = 2;

    public const int kNoStoragePermission = -501000;
    public const int kInsufficientSpace = -501001;
    /// <summary>
    /// DownloadFault.IsGeneral exempts this code and kTempToTargetFailed, so such a disk fault does
    /// not count against other files.
    /// </summary>
    public const int kSavePathCreateFailed = -501100;
    public const int kTempFileNotExist = -501101;
    public const int kTempToTargetFailed = -501102;
    public const int kUnknownLocalIo = -501999;

    public const int kUrlInvalid = -502000;
    public const int kMd5Invalid = -502100;
    public const int kUnknownCheck = -502999;

    public const int kNetworkNotAvailable = -503000;
    public const int kOnlyWifi = -503001;
    public const int kHttpsError = -503100;
    public const int kConnectTimeOut = -503200;
    public const int kReadTimeOut = -503201;
    /// <summary>
    /// A failed lookup whose socket error is TryAgain gets kNetworkNotAvailable instead, because
    /// DownloadFault.OfLine tests that first.
    /// </summary>
    public const int kUnknownHost = -503210;
    public const int kUnknownNetworkError = -503999;

    /// <summary>The server returned the complete file instead of the requested range.</summary>
    public const int kHttp200 = -504200;
    public const int kHttp401 = -504401;
    public const int kHttp403 = -504403;
    public const int kHttp404 = -504404;
    public const int kHttp416 = -504416;
    public const int kHttp500 = -504500;
    public const int kHttp501 = -504501;
    /// <summary>
    /// Catches statuses without a code of their own: 404 gives -504000 - 404 = -504404, but 503
    /// ends up here.
    /// </summary>
    public const int kHttpUnknownError = -504999;

    public const int kUnKnown = -509999;
}
