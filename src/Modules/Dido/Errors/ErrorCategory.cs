using Interpreter.Binding;
using Modules.Dido.Http;

namespace Modules.Dido;

/// <summary>The source of an error number. It determines the meaning of the number.</summary>
[PyType("dido.ErrorCategory")]
public readonly partial struct ErrorCategory : IEquatable<ErrorCategory>
{
    /// <summary>
    /// The errors of the operating system, with Linux's numbers on every system. Success has this category, too, except for
    /// HTTP errors with the value OK.
    /// </summary>
    public static readonly ErrorCategory System = default;
    public static readonly ErrorCategory NetDb = new(1);
    public static readonly ErrorCategory AddrInfo = new(2);
    public static readonly ErrorCategory Misc = new(3);
    public static readonly ErrorCategory Ssl = new(4);
    public static readonly ErrorCategory SslStream = new(5);
    public static readonly ErrorCategory HttpParser = new(6);
    public static readonly ErrorCategory Http = new(7);

    static readonly (string Name, Func<int, string> Message)[] categories =
    [
        ("system", SystemErrors.GetMessage),
        ("asio.netdb", NetworkErrors.GetNetDbMessage),
        ("asio.addrinfo", NetworkErrors.GetAddrInfoMessage),
        ("asio.misc", NetworkErrors.GetMiscMessage),
        ("asio.ssl", NetworkErrors.GetSslMessage),
        ("asio.ssl.stream", NetworkErrors.GetSslStreamMessage),
        ("HttpError", HttpErrors.GetParserMessage),
        ("HttpError", HttpErrors.GetMessage),
    ];

    readonly int index;

    ErrorCategory(int index) => this.index = index;

    [Py(Doc = "Returns the name of the category.")]
    public string Name() => categories[index].Name;

    public string Message(int value) => categories[index].Message(value);

    [Py("__eq__")]
    public bool Equals(ErrorCategory other) => index == other.index;

    public override bool Equals(object? other) => other is ErrorCategory category && Equals(category);

    [Py("__hash__")]
    public override int GetHashCode() => index;
}
