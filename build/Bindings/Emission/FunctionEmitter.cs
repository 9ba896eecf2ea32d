using Bindings.Model;
using Microsoft.CodeAnalysis;

namespace Bindings.Emission;

/// <summary>
/// Writes the functions behind one script function. For <c>Open</c> with one overload:
/// <code>
/// static nint call_Open(nint self, BorrowedRef* a, nint count, BorrowedRef names)   what the interpreter calls: a thin try
/// static NewRef call_Open_0(nint self, BorrowedRef* a)                              converts, calls, converts back
/// static PySignature call_Open_Signature                                            for keywords, defaults and mistakes
/// </code>
/// </summary>
/// <param name="target">The expression for the C# object behind "self".</param>
/// <param name="create">The statement that gives "self" its C# object, {0}, at the end of a constructor.</param>
/// <param name="title">What error texts call the constructor, and an object that is called itself.</param>
/// <param name="misfit">The error text for wrong arguments of functions that have none of their own.</param>
sealed class FunctionEmitter(CodeWriter code, string target, string create, string title, string? misfit)
{
    /// <summary>Writes the functions; the entry has the function's id as its name.</summary>
    public void Write(Function function)
    {
        WriteBodies(function);
        code.MarkEntry();
        if (HasNoArguments(function))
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
        code.Line($"return {Dispatch(function)}.Pointer;");
        code.Close();
        code.Line($"catch (global::System.Exception e) {{ return {function.Id}_Signature.Fail(e, a, count); }}");
        code.Close();
    }

    /// <summary>Whether the function takes nothing at all, so that the interpreter checks it.</summary>
    public static bool HasNoArguments(Function function) =>
        function.Overloads.Count == 1 && function.Overloads[0].Parameters.Count == 0;

    /// <summary>The expression that calls the function with self, a, count and names in scope.</summary>
    public static string Dispatch(Function function)
    {
        if (function.Overloads.Count > 1 || function.Overloads[0].TakesAll)
            return $"{function.Id}_Choose(self, a, count, names)";
        int count = function.Overloads[0].Parameters.Count;
        return $"(count == {count} && names.IsNull ? {function.Id}_0(self, a) : "
            + $"{function.Id}_Signature.Call(&{function.Id}_0, self, a, count, names))";
    }

    /// <summary>Writes everything but the entry.</summary>
    public void WriteBodies(Function function)
    {
        if (function.Overloads[0].TakesAll)
        {
            WriteTakingAll(function);
            return;
        }
        for (int i = 0; i < function.Overloads.Count; i++)
            WriteBody(function.Overloads[i], $"{function.Id}_{i}");
        if (function.Overloads.Count > 1)
            WriteChoice(function);
        else
            WriteSignature($"{function.Id}_Signature", function, function.Overloads[0]);
    }

    void WriteBody(Overload overload, string name)
    {
        string call = Calls.Call(overload, target, "a");
        if (overload.Method.MethodKind == MethodKind.Constructor)
            call = string.Format(create, call);
        if (overload.Result is { } result)
            code.Line($"static NewRef {name}(nint self, BorrowedRef* a) => {result.WriteFrom(call)};");
        else
            code.Line($"static NewRef {name}(nint self, BorrowedRef* a) {{ {call}; return ToPython.None; }}");
    }

    void WriteTakingAll(Function function)
    {
        Overload overload = function.Overloads[0];
        string call = Calls.Call(overload, target, "a");
        code.Open($"static NewRef {function.Id}_Choose(nint self, BorrowedRef* a, nint count, BorrowedRef names)");
        code.Line("if (!names.IsNull)");
        code.Line("    throw new PyMismatch(\"takes no keyword arguments\");");
        code.Line("var all = new PyArguments(a, count);");
        code.Line(overload.Result is { } result ? $"return {result.WriteFrom(call)};" : $"{call}; return ToPython.None;");
        code.Close();
        code.Line($"static PySignature {function.Id}_Signature => field ??= new({Text.Literal(Title(function))}, \"\");");
    }

    string Title(Function function) => function.Name is "__init__" or "__call__" ? title : function.Name;

    /// <summary>Overloads are tried in their order, first for an exact fit, then for one that converts.</summary>
    void WriteChoice(Function function)
    {
        code.Line("[SkipLocalsInit]");
        code.Open($"static NewRef {function.Id}_Choose(nint self, BorrowedRef* a, nint count, BorrowedRef names)");
        code.Line("BorrowedRef* p = stackalloc BorrowedRef[16];");
        code.Open("for (int round = 0; round < 2; round++)");
        code.Line("bool exact = round == 0;");
        for (int i = 0; i < function.Overloads.Count; i++)
        {
            string fits = Calls.Fits(function.Overloads[i], "p");
            code.Line($"if ({function.Id}_Signature{i}.TryPlace(a, count, names, p) && {fits})");
            code.Line($"    return {function.Id}_{i}(self, p);");
        }
        code.Close();
        code.Line($"throw PySignature.NoneFits({Text.Literal(Forms.Of(function))}, a, count, names);");
        code.Close();
        for (int i = 0; i < function.Overloads.Count; i++)
            WriteSignature($"{function.Id}_Signature{i}", function, function.Overloads[i]);
        code.Line($"static PySignature {function.Id}_Signature => {function.Id}_Signature0;");
    }

    void WriteSignature(string name, Function function, Overload overload)
    {
        string? text = function.Misfit ?? misfit?.Replace("{method}", function.Name);
        string positional = function.Positional ? "true" : "false";
        code.Line(
            $"static PySignature {name} => field ??= new({Text.Literal(Title(function))}, "
                + $"{Text.Literal(Calls.Signature(overload))}, {positional}, {Text.Literal(text)}, "
                + $"{Text.Literal(function.WrongObject)});"
        );
    }

    /// <summary>The expression for the interpreter's own record of the function, which PyTwinMethod takes.</summary>
    public static string Definition(Function function) =>
        $"PyMembers.Define({Text.Utf8(function.Name)}, &{function.Id}, {Text.Utf8(Forms.Doc(function))})";
}
