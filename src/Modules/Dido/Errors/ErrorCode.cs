using Interpreter.Binding;

namespace Modules.Dido;

/// <summary>
/// The result of an operation. The value 0 means success. Functions with an error-code argument store their result in the object
/// that the script has passed.
/// </summary>
[PyType("dido.ErrorCode")]
public readonly partial struct ErrorCode
{
    readonly int value;
    readonly ErrorCategory category;

    [Py]
    public ErrorCode() { }

    [Py]
    public ErrorCode(int value, ErrorCategory category) => (this.value, this.category) = (value, category);

    /// <summary>The result of a pending operation when the local side closes the socket.</summary>
    public static readonly ErrorCode Aborted = new(SystemErrors.OperationCanceled, ErrorCategory.System);
    public static readonly ErrorCode BadDescriptor = new(SystemErrors.BadDescriptor, ErrorCategory.System);
    public static readonly ErrorCode InvalidArgument = new(SystemErrors.InvalidArgument, ErrorCategory.System);
    public static readonly ErrorCode AlreadyOpen = new(NetworkErrors.AlreadyOpen, ErrorCategory.Misc);
    public static readonly ErrorCode EndOfFile = new(NetworkErrors.EndOfFile, ErrorCategory.Misc);

    public static readonly ErrorCode StreamTruncated = new(NetworkErrors.StreamTruncated, ErrorCategory.SslStream);

    public bool Failed => value != 0;

    [Py(Doc = "Returns the error number, or 0 for a success.")]
    public int Value() => value;

    [Py(Doc = "Returns the category, which determines the meaning of the number.")]
    public ErrorCategory Category() => category;

    [Py(Doc = "Returns a description of the error.")]
    public string Message() => category.Message(value);

    [Py("__bool__")]
    bool ToBool() => Failed;

    [Py("__str__")]
    public override string ToString() => $"{category.Name()}:{value}:{(Failed ? Message() : "ok")}";

    [Py("__repr__")]
    string ToRepr() => ToString();

    [Py("__hash__")]
    public override int GetHashCode() => value;

    [Py("__eq__")]
    public bool Is(ErrorCode other) => value == other.value && category.Equals(other.category);
}
