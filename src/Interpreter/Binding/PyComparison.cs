namespace Interpreter.Binding;

/// <summary>The numbers by which the interpreter names comparisons.</summary>
public static class PyComparison
{
    public const int Less = 0,
        LessOrEqual = 1,
        Equal = 2,
        NotEqual = 3,
        Greater = 4,
        GreaterOrEqual = 5;
}
