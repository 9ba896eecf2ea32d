using Bindings.Model;
using Microsoft.CodeAnalysis;

namespace Bindings.Emission;

/// <summary>
/// Writes the C# functions for a script function. For <c>Open</c> with one overload:
/// <code>
/// // The entry point for the interpreter, which catches exceptions.
/// static nint call_Open(nint self, BorrowedRef* a, nint count, BorrowedRef names)
/// // Converts the arguments, calls Open and converts the result.
/// static NewRef call_Open_0(nint self, BorrowedRef* a)
/// // Handles keywords, default values and wrong arguments.
/// static PySignature call_Open_Signature
/// </code>
/// </summary>
/// <param name="target">The expression for the C# object that belongs to "self".</param>
/// <param name="create">The statement that attaches a new C# object, {0}, to "self" at the end of a constructor.</param>
/// <param name="callName">The name that errors show for the constructor and for calls of an instance.</param>
/// <param name="mismatchMessage">The error text for wrong arguments. It applies to functions that declare no text
/// themselves.</param>
sealed class FunctionEmitter(CodeWriter code, string target, string create, string callName, string? mismatchMessage)
{
    /// <summary>Writes all C# functions. The entry point is named after the ID of the function.</summary>
    public void Write(ScriptFunction function)
    {
        WriteBodies(function);
        code.WriteEntryPointAttribute();
        if (HasNoParameters(function))
        {
            code.Open($"static nint {function.Id}(nint self, nint _)");
            code.Open("try");
            code.Line(code.ThreadCheck);
            code.Line($"return {function.Id}_0(self, null).Pointer;");
            code.Close();
            code.Line("catch (global::System.Exception e) { return PyError.Fail(e); }");
            code.Close();
            return;
        }
        code.Open($"static nint {function.Id}(nint self, BorrowedRef* a, nint count, BorrowedRef names)");
        code.Open("try");
        code.Line(code.ThreadCheck);
        code.Line($"return {GetCall(function)}.Pointer;");
        code.Close();
        code.Line($"catch (global::System.Exception e) {{ return {function.Id}_Signature.Fail(e, a, count); }}");
        code.Close();
    }

    /// <summary>Determines whether the function has no parameters, so that the interpreter itself rejects arguments.</summary>
    public static bool HasNoParameters(ScriptFunction function) =>
        function.Overloads.Count == 1 && function.Overloads[0].Parameters.Count == 0;

    /// <summary>
    /// Returns the expression that calls the function. The generated code must declare self, a, count and names.
    /// </summary>
    public static string GetCall(ScriptFunction function)
    {
        if (function.Overloads.Count > 1 || function.Overloads[0].TakesRawArguments)
            return $"{function.Id}_Choose(self, a, count, names)";
        int count = function.Overloads[0].Parameters.Count;
        return $"(count == {count} && names.IsNull ? {function.Id}_0(self, a) : "
            + $"{function.Id}_Signature.Call(&{function.Id}_0, self, a, count, names))";
    }

    /// <summary>Writes all C# functions except the entry point.</summary>
    public void WriteBodies(ScriptFunction function)
    {
        if (function.Overloads[0].TakesRawArguments)
        {
            WriteUnconverted(function);
            return;
        }
        for (int i = 0; i < function.Overloads.Count; i++)
            WriteBody(function.Overloads[i], $"{function.Id}_{i}");
        if (function.Overloads.Count > 1)
            WriteOverloadSelection(function);
        else
            WriteSignature($"{function.Id}_Signature", function, function.Overloads[0]);
    }

    void WriteBody(Overload overload, string name)
    {
        string call = CallExpressions.Call(overload, target, "a");
        if (overload.Method.MethodKind == MethodKind.Constructor)
            call = string.Format(create, call);
        if (overload.Result is { } result)
            code.Line($"static NewRef {name}(nint self, BorrowedRef* a) => {result.GetWriteExpression(call)};");
        else
            code.Line($"static NewRef {name}(nint self, BorrowedRef* a) {{ {call}; return ToPython.None; }}");
    }

    void WriteUnconverted(ScriptFunction function)
    {
        Overload overload = function.Overloads[0];
        string call = CallExpressions.Call(overload, target, "a");
        code.Open($"static NewRef {function.Id}_Choose(nint self, BorrowedRef* a, nint count, BorrowedRef names)");
        code.Line("if (!names.IsNull)");
        code.Line("    throw new PyArgumentException(\"takes no keyword arguments\");");
        code.Line("var all = new PyArguments(a, count);");
        code.Line(
            overload.Result is { } result ? $"return {result.GetWriteExpression(call)};" : $"{call}; return ToPython.None;"
        );
        code.Close();
        code.Line(
            $"static PySignature {function.Id}_Signature => field ??= new({Literals.Quote(GetDisplayName(function))}, \"\");"
        );
    }

    string GetDisplayName(ScriptFunction function) => function.Name is "__init__" or "__call__" ? callName : function.Name;

    /// <summary>
    /// Writes the code that selects an overload. Overloads are tried in order, first for an exact match, then for a match with
    /// conversions.
    /// </summary>
    void WriteOverloadSelection(ScriptFunction function)
    {
        code.Line("[SkipLocalsInit]");
        code.Open($"static NewRef {function.Id}_Choose(nint self, BorrowedRef* a, nint count, BorrowedRef names)");
        code.Line("BorrowedRef* p = stackalloc BorrowedRef[16];");
        code.Open("for (int round = 0; round < 2; round++)");
        code.Line("bool exact = round == 0;");
        for (int i = 0; i < function.Overloads.Count; i++)
        {
            string condition = CallExpressions.GetCondition(function.Overloads[i], "p");
            code.Line($"if ({function.Id}_Signature{i}.TryBind(a, count, names, p) && {condition})");
            code.Line($"    return {function.Id}_{i}(self, p);");
        }
        code.Close();
        code.Line(
            $"throw PySignature.NoMatchingOverload({Literals.Quote(SignatureText.GetParameterLists(function))}, a, count, names);"
        );
        code.Close();
        for (int i = 0; i < function.Overloads.Count; i++)
            WriteSignature($"{function.Id}_Signature{i}", function, function.Overloads[i]);
        code.Line($"static PySignature {function.Id}_Signature => {function.Id}_Signature0;");
    }

    void WriteSignature(string name, ScriptFunction function, Overload overload)
    {
        string? text = function.MismatchMessage ?? mismatchMessage?.Replace("{method}", function.Name);
        string positional = function.IsPositionalOnly ? "true" : "false";
        code.Line(
            $"static PySignature {name} => field ??= new({Literals.Quote(GetDisplayName(function))}, "
                + $"{Literals.Quote(CallExpressions.GetParameterNames(overload))}, {positional}, {Literals.Quote(text)}, "
                + $"{Literals.Quote(function.WrongObjectMessage)});"
        );
    }

    /// <summary>Returns the expression for the interpreter's definition of the function, which PyHybridMethod requires.</summary>
    public static string GetDefinition(ScriptFunction function) =>
        $"PyMembers.Define({Literals.QuoteUtf8(function.Name)}, &{function.Id}, {Literals.QuoteUtf8(SignatureText.GetDocumentation(function))})";
}
