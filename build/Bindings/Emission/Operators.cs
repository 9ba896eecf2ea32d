using Bindings.Model;

namespace Bindings.Emission;

/// <summary>
/// Writes the code that selects the method for an operator. The interpreter makes the same call for both orders of the
/// operands, so each instance method is tried with its object on the correct side. Static C# operators define both operands.
/// </summary>
static class Operators
{
    /// <param name="misfit">
    /// The text of the TypeError if no method matches. If it is null, the interpreter tries the other operand.
    /// </param>
    public static string[] Choose(IEnumerable<Function> functions, string? misfit) =>
        [.. Tries(functions), misfit is null ? NotImplemented : $"throw PyAnswers.Misfit({Text.Literal(misfit)}, left, right);"];

    const string NotImplemented = "return Known.NotImplemented.Own().Pointer;";

    static IEnumerable<string> Tries(IEnumerable<Function> functions)
    {
        yield return "BorrowedRef* a = stackalloc BorrowedRef[] { left, right };";
        yield return "for (int round = 0; round < 2; round++)";
        yield return "{";
        yield return "    bool exact = round == 0;";
        foreach (Function function in functions)
            for (int i = 0; i < function.Overloads.Count; i++)
            {
                bool reflected = SpecialMethods.IsReflected(function.Name);
                (string self, string arguments) =
                    function.IsStatic ? ("0", "a")
                    : reflected ? ("right.Pointer", "a")
                    : ("left.Pointer", "(a + 1)");
                string own = function.IsStatic ? "" : $"Class.Accepts({(reflected ? "right" : "left")}) && ";
                yield return $"    if ({own}{Calls.Fits(function.Overloads[i], arguments)})";
                yield return $"        return {function.Id}_{i}({self}, {arguments}).Pointer;";
            }
        yield return "}";
    }

    /// <summary>Writes the code for comparisons. If a type defines "==" but not "!=", the result of "==" is inverted.</summary>
    public static string[] Compare(List<Function> functions)
    {
        var lines = new List<string> { "switch (operation)", "{" };
        foreach (var group in functions.GroupBy(function => function.Name))
        {
            lines.Add($"    case PyComparison.{Operation(group.Key)}:");
            lines.Add("    {");
            lines.AddRange(Choose(group, group.First().Misfit).Select(line => "        " + line));
            lines.Add("    }");
        }
        Function? equal = functions.FirstOrDefault(function => function.Name == "__eq__");
        if (equal is not null && functions.All(function => function.Name != "__ne__"))
        {
            lines.Add("    case PyComparison.NotEqual:");
            lines.Add("        return PyAnswers.Opposite(CPython.PyObject_RichCompare(left, right, PyComparison.Equal));");
        }
        lines.Add("    default:");
        lines.Add("        " + NotImplemented);
        lines.Add("}");
        return [.. lines];
    }

    static string Operation(string method) =>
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
