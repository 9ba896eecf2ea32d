namespace Interpreter.Binding;

/// <summary>The operator codes of rich comparisons in the C API.</summary>
public static class PyComparison
{
    public const int Less = 0,
        LessOrEqual = 1,
        Equal = 2,
        NotEqual = 3,
        Greater = 4,
        GreaterOrEqual = 5;
}
