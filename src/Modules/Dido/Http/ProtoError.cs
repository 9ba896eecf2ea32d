/*
 * Defines the numbers by which scripts tell parser, server and client errors apart. Members
 * without an explicit value are numbered by position, so one inserted in the middle would shift
 * all that follow it.
 */
using Interpreter.Binding;

namespace Modules.Dido.Http;

/// <summary>The errors of the HTTP parser. Scripts compare the numbers, so these must not change.</summary>
[PyType("dido.http.ProtoError")]
public enum ProtoError
{
    /// <summary>
    /// Must stay zero: a new parser's error has this default value, and parsing runs only while it
    /// is set.
    /// </summary>
    OK,
    Internal,
    Strict,
    LfExpected,
    UnexpectedContentLength,
    ClosedConnection,
    InvalidMethod,
    InvalidUrl,
    InvalidConstant,
    InvalidVersion,
    InvalidHeaderToken,
    InvalidContentLength,
    InvalidChunkSize,
    InvalidStatus,
    InvalidEofState,
    InvalidTransferEncoding,
    CbMessageBegin,
    CbHeadersComplete,
    CbMessageComplete,
    CbChunkHeader,
    CbChunkComplete,
    Paused,
    PausedUpgrade,
    PausedH2Upgrade,
    User,
}

[PyType("dido.http.ServerError")]
public enum ServerError
{
    OK,
    SessionClosed,
    ResponseInvalid,
}

[PyType("dido.http.ClientError")]
public enum ClientError
{
    OK,
    Timeout = 1000,
}
