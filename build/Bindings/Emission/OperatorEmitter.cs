using Bindings.Model;

namespace Bindings.Emission;

/// <summary>
/// Writes the code that selects the method for an operator. The interpreter makes the same call whether an object is the left
/// or the right operand, so the code checks the type of the operand on which each method is called. Static C# operators receive
/// both operands as arguments.
/// </summary>
static class OperatorEmitter
{
    /// <param name="mismatchMessage">
    /// The text of the TypeError if no method matches. If it is null, the interpreter tries the other operand.
    /// </param>
    public static string[] WriteSelection(IEnumerable<ScriptFunction> functions, string? mismatchMessage) =>
        [
            .. WriteAttempts(functions),
            mismatchMessage is null
                ? NotImplemented
                : $"throw PyResults.OperandError({Literals.Quote(mismatchMessage)}, left, right);",
        ];

    const string NotImplemented = "return Builtins.NotImplemented.Own().Pointer;";

    static IEnumerable<string> WriteAttempts(IEnumerable<ScriptFunction> functions)
    {
        yield return "BorrowedRef* a = stackalloc BorrowedRef[] { left, right };";
        yield return "for (int round = 0; round < 2; round++)";
        yield return "{";
        yield return "    bool exact = round == 0;";
        foreach (ScriptFunction function in functions)
            for (int i = 0; i < function.Overloads.Count; i++)
            {
                bool isReflected = SpecialMethods.IsReflected(function.Name);
                (string self, string arguments) =
                    function.IsStatic ? ("0", "a")
                    : isReflected ? ("right.Pointer", "a")
                    : ("left.Pointer", "(a + 1)");
                string typeCondition = function.IsStatic ? "" : $"Class.Accepts({(isReflected ? "right" : "left")}) && ";
                yield return $"    if ({typeCondition}{CallExpressions.GetCondition(function.Overloads[i], arguments)})";
                yield return $"        return {function.Id}_{i}({self}, {arguments}).Pointer;";
            }
        yield return "}";
    }

    /// <summary>Writes the code for comparisons. If a type defines "==" but not "!=", the result of "==" is inverted.</summary>
    public static string[] WriteComparison(List<ScriptFunction> functions)
    {
        var lines = new List<string> { "switch (operation)", "{" };
        foreach (var group in functions.GroupBy(function => function.Name))
        {
            lines.Add($"    case PyComparison.{GetComparisonName(group.Key)}:");
            lines.Add("    {");
            lines.AddRange(WriteSelection(group, group.First().MismatchMessage).Select(line => "        " + line));
            lines.Add("    }");
        }
        ScriptFunction? equality = functions.FirstOrDefault(function => function.Name == "__eq__");
        if (equality is not null && functions.All(function => function.Name != "__ne__"))
        {
            lines.Add("    case PyComparison.NotEqual:");
            lines.Add("        return PyResults.Negate(CPython.PyObject_RichCompare(left, right, PyComparison.Equal));");
        }
        lines.Add("    default:");
        lines.Add("        " + NotImplemented);
        lines.Add("}");
        return [.. lines];
    }

    static string GetComparisonName(string method) =>
        method switch
        {
            "__lt__" => "Less",
            "__le__" => "LessOrEqual",
            "__eq__" => "Equal",
            "__ne__" => "NotEqual",
            "__gt__" => "Greater",
            _ => "GreaterOrEqual",
        };
}
