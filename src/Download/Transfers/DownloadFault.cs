using System.Net;
using System.Net.Sockets;
using Engine;
using Logging;
using static Kaldor.KaldorDownloadErrorCode;

namespace Kaldor;

/// <summary>How far a fault reaches.</summary>
enum FaultKind
{
    /// <summary>This address does not give this file: asking it again is no use.</summary>
    Refused,

    /// <summary>The server has trouble with this file, which may pass.</summary>
    Trouble,

    /// <summary>What arrived is not the file.</summary>
    WrongContent,

    /// <summary>The line or the server: it may be better in a moment, and until then no other file would arrive either.</summary>
    Line,

    /// <summary>The disk takes nothing more, from whatever address.</summary>
    Disk,
}

/// <summary>
/// The exception that is thrown when a file cannot be downloaded. Its message can contain text from a server, such as a path, so control
/// characters are escaped.
/// </summary>
sealed class DownloadFault(FaultKind kind, int code, string message) : Exception(Printable.Quote(message))
{
    const int NoSpaceLeft = 28;
    const int QuotaExceeded = 122;

    public FaultKind Kind => kind;

    /// <summary>One of <see cref="KaldorDownloadErrorCode"/> or <see cref="KaldorKvexErrorCode"/>.</summary>
    public int Code => code;

    /// <summary>How long the server, which was asked too often, wants to be left alone.</summary>
    public TimeSpan Pause { get; private init; }

    /// <summary>Other files would meet the same fault.</summary>
    public bool IsGeneral =>
        kind == FaultKind.Line || kind == FaultKind.Disk && code is not (kSavePathCreateFailed or kTempToTargetFailed);

    /// <summary>What ended a download, whatever it was.</summary>
    public static DownloadFault Of(Exception e) =>
        e as DownloadFault
        ?? (
            e is IOException or UnauthorizedAccessException
                ? OfDisk(e)
                : new DownloadFault(FaultKind.WrongContent, kUnKnown, e.ToString())
        );

    public static DownloadFault OfStatus(HttpResponseMessage response)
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
        FaultKind kind = (int)status switch
        {
            408 or 429 or 502 or 503 or 504 => FaultKind.Line,
            >= 500 => FaultKind.Trouble,
            _ => FaultKind.Refused,
        };
        return new(kind, code, $"The server answered {(int)status} {status}.")
        {
            Pause =
                status == HttpStatusCode.TooManyRequests && response.Headers.RetryAfter?.Delta is { TotalMinutes: <= 1 } pause
                    ? pause
                    : default,
        };
    }

    /// <summary>What went wrong while a server was asked or an answer was read.</summary>
    public static DownloadFault OfLine(Exception e)
    {
        var socket = (e as SocketException ?? e.InnerException as SocketException)?.SocketErrorCode;
        int code = e switch
        {
            HttpRequestException { HttpRequestError: HttpRequestError.SecureConnectionError } => kHttpsError,
            _ when socket is SocketError.NetworkUnreachable or SocketError.NetworkDown or SocketError.TryAgain =>
                kNetworkNotAvailable,
            HttpRequestException { HttpRequestError: HttpRequestError.NameResolutionError } => kUnknownHost,
            _ when socket is SocketError.TimedOut || e.InnerException is TimeoutException => kConnectTimeOut,
            _ => kUnknownNetworkError,
        };
        return new(FaultKind.Line, code, WebClients.Describe(e));
    }

    /// <summary>What went wrong with a file or a store on this machine.</summary>
    public static DownloadFault OfDisk(Exception e, int otherwise = kUnknownLocalIo)
    {
        int code = e switch
        {
            UnauthorizedAccessException => kNoStoragePermission,
            { HResult: NoSpaceLeft or QuotaExceeded } => kInsufficientSpace,
            _ => otherwise,
        };
        return new(FaultKind.Disk, code, e.Message);
    }
}
