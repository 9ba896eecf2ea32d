using System.Net.Sockets;

namespace Modules.Dido;

/// <summary>The error numbers of the operating system as scripts see them: Linux's numbers on every system.</summary>
static class SystemErrors
{
    public const int NoSuchFile = 2;
    public const int BadDescriptor = 9;
    public const int AccessDenied = 13;
    public const int InvalidArgument = 22;
    public const int OperationCanceled = 125;

    static readonly Dictionary<SocketError, int> numbers = new()
    {
        [SocketError.Interrupted] = 4,
        [SocketError.WouldBlock] = 11,
        [SocketError.AccessDenied] = AccessDenied,
        [SocketError.Fault] = 14,
        [SocketError.InvalidArgument] = InvalidArgument,
        [SocketError.TooManyOpenSockets] = 24,
        [SocketError.Shutdown] = 32,
        [SocketError.NotSocket] = 88,
        [SocketError.DestinationAddressRequired] = 89,
        [SocketError.MessageSize] = 90,
        [SocketError.ProtocolType] = 91,
        [SocketError.ProtocolOption] = 92,
        [SocketError.ProtocolNotSupported] = 93,
        [SocketError.SocketNotSupported] = 94,
        [SocketError.OperationNotSupported] = 95,
        [SocketError.ProtocolFamilyNotSupported] = 96,
        [SocketError.AddressFamilyNotSupported] = 97,
        [SocketError.AddressAlreadyInUse] = 98,
        [SocketError.AddressNotAvailable] = 99,
        [SocketError.NetworkDown] = 100,
        [SocketError.NetworkUnreachable] = 101,
        [SocketError.NetworkReset] = 102,
        [SocketError.ConnectionAborted] = 103,
        [SocketError.ConnectionReset] = 104,
        [SocketError.NoBufferSpaceAvailable] = 105,
        [SocketError.IsConnected] = 106,
        [SocketError.NotConnected] = 107,
        [SocketError.TimedOut] = 110,
        [SocketError.ConnectionRefused] = 111,
        [SocketError.HostDown] = 112,
        [SocketError.HostUnreachable] = 113,
        [SocketError.AlreadyInProgress] = 114,
        [SocketError.InProgress] = 115,
        [SocketError.OperationAborted] = OperationCanceled,
    };

    static readonly Dictionary<int, string> messages = new()
    {
        [0] = "Success",
        [1] = "Operation not permitted",
        [NoSuchFile] = "No such file or directory",
        [4] = "Interrupted system call",
        [5] = "Input/output error",
        [BadDescriptor] = "Bad file descriptor",
        [11] = "Resource temporarily unavailable",
        [AccessDenied] = "Permission denied",
        [14] = "Bad address",
        [InvalidArgument] = "Invalid argument",
        [24] = "Too many open files",
        [32] = "Broken pipe",
        [88] = "Socket operation on non-socket",
        [89] = "Destination address required",
        [90] = "Message too long",
        [91] = "Protocol wrong type for socket",
        [92] = "Protocol not available",
        [93] = "Protocol not supported",
        [94] = "Socket type not supported",
        [95] = "Operation not supported",
        [96] = "Protocol family not supported",
        [97] = "Address family not supported by protocol",
        [98] = "Address already in use",
        [99] = "Cannot assign requested address",
        [100] = "Network is down",
        [101] = "Network is unreachable",
        [102] = "Network dropped connection on reset",
        [103] = "Software caused connection abort",
        [104] = "Connection reset by peer",
        [105] = "No buffer space available",
        [106] = "Transport endpoint is already connected",
        [107] = "Transport endpoint is not connected",
        [110] = "Connection timed out",
        [111] = "Connection refused",
        [112] = "Host is down",
        [113] = "No route to host",
        [114] = "Operation already in progress",
        [115] = "Operation now in progress",
        [OperationCanceled] = "Operation canceled",
    };

    public static string GetMessage(int value) => messages.GetValueOrDefault(value) ?? $"Unknown error {value}";

    /// <summary>Returns the error code for a socket error. Errors of name resolution have separate categories.</summary>
    public static ErrorCode ToErrorCode(SocketError error) =>
        error switch
        {
            SocketError.Success => default,
            SocketError.HostNotFound => new(NetworkErrors.HostNotFound, ErrorCategory.NetDb),
            SocketError.TryAgain => new(NetworkErrors.TryAgain, ErrorCategory.NetDb),
            SocketError.NoRecovery => new(NetworkErrors.NoRecovery, ErrorCategory.NetDb),
            SocketError.NoData => new(NetworkErrors.NoData, ErrorCategory.NetDb),
            _ => new(numbers.GetValueOrDefault(error, 5), ErrorCategory.System),
        };
}
