namespace Interpreter.Runtime;

/// <summary>The types of Python values that the script host distinguishes.</summary>
public enum PyObjectType
{
    /// <summary>Any other type, or a null reference.</summary>
    Other = 0,
    NONE = 1,
    BOOL = 2,
    LONG = 3,
    FLOAT = 4,
    STRING = 5,
    BYTES = 6,
    TUPLE = 7,
    LIST = 8,
    DICT = 9,
}
