using System.Net;
using System.Net.Sockets;
using Engine;
using Logging;
using static Kaldor.KaldorDownloadErrorCode;

namespace Kaldor;

/// <summary>
/// The type of a download error. It determines whether further attempts are made and whether other files would fail, too.
/// </summary>
enum DownloadErrorKind
{
    /// <summary>The address does not provide this file. Further attempts would fail, too.</summary>
    Unavailable,

    /// <summary>The server has a problem with this file, which may be temporary.</summary>
    ServerError,

    /// <summary>The received data is not the requested file.</summary>
    WrongContent,

    /// <summary>
    /// The connection or the server has a problem, which may be temporary. While the problem lasts, other files would fail,
    /// too.
    /// </summary>
    Connection,

    /// <summary>The file cannot be written to the disk. Another address would not help.</summary>
    Disk,
}

/// <summary>
/// The exception that is thrown when a file cannot be downloaded. Its message can contain text from a server, such as a path,
/// so control characters are escaped.
/// </summary>
sealed class DownloadException(DownloadErrorKind kind, int code, string message) : Exception(Printable.Escape(message))
{
    const int NoSpaceLeft = 28;
    const int QuotaExceeded = 122;

    public DownloadErrorKind Kind => kind;

    /// <summary>Gets the error code from <see cref="KaldorDownloadErrorCode"/> or <see cref="KaldorKvexErrorCode"/>.</summary>
    public int Code => code;

    /// <summary>
    /// Gets the delay that the server requested after too many requests. Zero if there is none or if it exceeds one minute.
    /// </summary>
    public TimeSpan RetryAfter { get; private init; }

    /// <summary>Gets whether other files would fail for the same reason.</summary>
    public bool AffectsOtherFiles =>
        kind == DownloadErrorKind.Connection
        || kind == DownloadErrorKind.Disk && code is not (kSavePathCreateFailed or kTempToTargetFailed);

    /// <summary>Converts any exception that ended a download.</summary>
    public static DownloadException FromException(Exception e) =>
        e as DownloadException
        ?? (
            e is IOException or UnauthorizedAccessException
                ? FromDiskError(e)
                : new DownloadException(DownloadErrorKind.WrongContent, kUnKnown, e.ToString())
        );

    public static DownloadException FromResponse(HttpResponseMessage response)
    {
        HttpStatusCode status = response.StatusCode;
        int code = (int)status switch
        {
            401 => kHttp401,
            403 => kHttp403,
            404 => kHttp404,
            416 => kHttp416,
            500 => kHttp500,
            501 => kHttp501,
            _ => kHttpUnknownError,
        };
        DownloadErrorKind kind = (int)status switch
        {
            408 or 429 or 502 or 503 or 504 => DownloadErrorKind.Connection,
            >= 500 => DownloadErrorKind.ServerError,
            _ => DownloadErrorKind.Unavailable,
        };
        return new(kind, code, $"The server answered {(int)status} {status}.")
        {
            RetryAfter =
                status == HttpStatusCode.TooManyRequests && response.Headers.RetryAfter?.Delta is { TotalMinutes: <= 1 } delay
                    ? delay
                    : default,
        };
    }

    /// <summary>Converts an exception from a request or from reading the response.</summary>
    public static DownloadException FromConnectionError(Exception e)
    {
        var socketError = (e as SocketException ?? e.InnerException as SocketException)?.SocketErrorCode;
        int code = e switch
        {
            HttpRequestException { HttpRequestError: HttpRequestError.SecureConnectionError } => kHttpsError,
            _ when socketError is SocketError.NetworkUnreachable or SocketError.NetworkDown or SocketError.TryAgain =>
                kNetworkNotAvailable,
            HttpRequestException { HttpRequestError: HttpRequestError.NameResolutionError } => kUnknownHost,
            _ when socketError is SocketError.TimedOut || e.InnerException is TimeoutException => kConnectTimeOut,
            _ => kUnknownNetworkError,
        };
        return new(DownloadErrorKind.Connection, code, HttpClientFactory.GetErrorMessage(e));
    }

    /// <summary>Converts an exception from a local file or store.</summary>
    public static DownloadException FromDiskError(Exception e, int defaultCode = kUnknownLocalIo)
    {
        int code = e switch
        {
            UnauthorizedAccessException => kNoStoragePermission,
            { HResult: NoSpaceLeft or QuotaExceeded } => kInsufficientSpace,
            _ => defaultCode,
        };
        return new(DownloadErrorKind.Disk, code, e.Message);
    }
}
