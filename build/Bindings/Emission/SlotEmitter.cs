using Bindings.Model;
using Microsoft.CodeAnalysis;

namespace Bindings.Emission;

/// <summary>Writes the special methods of a type. Each gets the signature with which the interpreter calls it.</summary>
sealed class SlotEmitter(CodeWriter code, BoundType type, string target, FunctionEmitter functions, MemberTable table)
{
    public void Write()
    {
        foreach (var slot in type.Functions.Where(IsSpecial).GroupBy(function => SpecialMethods.Find(function.Name)!.Value))
        {
            foreach (Function function in slot)
                functions.WriteBodies(function);
            Write(slot.Key.Slot, slot.Key.Shape, [.. slot]);
        }
        foreach (var (name, method) in type.RawSlots)
        {
            var types = method.Parameters.Select(parameter => parameter.Type).Append(method.ReturnType);
            string shape = string.Join(", ", types.Select(type => type.ToDisplayString(Conversions.FullName)));
            table.AddSlot(SpecialMethods.Find(name)!.Value.Slot, shape, $"{type.FullName}.{method.Name}");
        }
    }

    public static bool IsSpecial(Function function) => SpecialMethods.Find(function.Name) is not null;

    void Write(int slot, Shape shape, List<Function> all)
    {
        Function first = all[0];
        switch (shape)
        {
            case Shape.Unary:
                // An operator is static and receives its object as an argument.
                Write(slot, "nint", "nint self", "BorrowedRef me = new(self);", Answer(first, "&me", first.IsStatic ? 1 : 0));
                break;
            case Shape.Truth:
                Write(slot, "int", "nint self", $"return {Calls.Call(first.Overloads[0], target, "a")} ? 1 : 0;");
                break;
            case Shape.Number:
                Write(slot, "nint", "nint self", $"return PyAnswers.Number({Calls.Call(first.Overloads[0], target, "a")});");
                break;
            case Shape.Item:
                Write(slot, "nint", "nint self, BorrowedRef key", Answer(first, "&key", 1));
                break;
            case Shape.Contains:
                Write(slot, "int", "nint self, BorrowedRef key", $"return PyAnswers.Truth({Result(first, "&key", 1)});");
                break;
            case Shape.SetItem:
                Write(slot, "int", "nint self, BorrowedRef key, BorrowedRef value", SetItem(all));
                break;
            case Shape.Call:
                WriteUnpacked(slot, first, "nint", "return result.Pointer;");
                break;
            case Shape.Init:
                WriteUnpacked(slot, first, "int", "result.Dispose(); return 0;");
                break;
            case Shape.DescriptorGet:
                Write(
                    slot,
                    "nint",
                    "nint self, BorrowedRef instance, BorrowedRef owner",
                    "BorrowedRef* given = stackalloc BorrowedRef[] { instance.OrNone, owner.OrNone };",
                    Answer(first, "given", 2)
                );
                break;
            case Shape.DescriptorSet:
                Write(
                    slot,
                    "int",
                    "nint self, BorrowedRef instance, BorrowedRef value",
                    "if (value.IsNull) throw PyAnswers.CannotDelete(\"the field\");",
                    "BorrowedRef* given = stackalloc BorrowedRef[] { instance, value };",
                    $"{Result(first, "given", 2)}.Dispose();",
                    "return 0;"
                );
                break;
            case Shape.Binary:
                Write(slot, "nint", "BorrowedRef left, BorrowedRef right", Operators.Choose(all, first.Misfit));
                break;
            case Shape.Compare:
                Write(slot, "nint", "BorrowedRef left, BorrowedRef right, int operation", Operators.Compare(all));
                break;
        }
    }

    /// <summary>Returns the expression that calls a function with the given number of arguments.</summary>
    static string Result(Function function, string arguments, int count) =>
        function.Overloads.Count > 1 || function.Overloads[0].TakesAll
            ? $"{function.Id}_Choose(self, {arguments}, {count}, default)"
            : $"{function.Id}_0(self, {arguments})";

    static string Answer(Function function, string arguments, int count) =>
        $"return {Result(function, arguments, count)}.Pointer;";

    static string[] SetItem(List<Function> all)
    {
        string Step(string name, int count) =>
            all.FirstOrDefault(function => function.Name == name) is { } function
                ? $"{Result(function, "given", count)}.Dispose();"
                : $"throw PyError.TypeError(\"The object has no {name}.\");";
        return
        [
            "BorrowedRef* given = stackalloc BorrowedRef[] { key, value };",
            "if (value.IsNull)",
            "    " + Step("__delitem__", 1),
            "else",
            "    " + Step("__setitem__", 2),
            "return 0;",
        ];
    }

    /// <summary>Writes a function that receives its arguments as a tuple and a dict.</summary>
    void WriteUnpacked(int slot, Function function, string returns, string end)
    {
        code.Line($"static NewRef {function.Id}_Any(nint self, BorrowedRef* a, nint count, BorrowedRef names) =>");
        code.Line($"    {FunctionEmitter.Dispatch(function)};");
        code.MarkEntry();
        code.Open($"static {returns} slot_{slot}(nint self, BorrowedRef tuple, BorrowedRef dict)");
        code.Line("BorrowedRef* a = InPlace.TupleItems(tuple);");
        code.Line("nint count = InPlace.TupleLength(tuple);");
        code.Open("try");
        code.Line(code.ThreadCheck);
        code.Line("NewRef result = dict.IsNull");
        code.Line($"    ? {function.Id}_Any(self, a, count, default)");
        code.Line($"    : PyCall.Unpack(&{function.Id}_Any, self, a, count, dict);");
        code.Line(end);
        code.Close();
        string fail = returns == "int" ? "FailNumber" : "Fail";
        code.Line($"catch (global::System.Exception e) {{ return {function.Id}_Signature.{fail}(e, a, count); }}");
        code.Close();
        Register(slot, returns, "nint self, BorrowedRef tuple, BorrowedRef dict");
    }

    void Write(int slot, string returns, string parameters, params string[] body)
    {
        code.MarkEntry();
        code.Open($"static {returns} slot_{slot}({parameters})");
        code.Open("try");
        code.Line(code.ThreadCheck);
        foreach (string line in body)
            code.Line(line);
        code.Close();
        bool answersObject = returns == "nint" && !body.Last().Contains("PyAnswers.Number");
        code.Line($"catch (global::System.Exception e) {{ return PyError.{(answersObject ? "Fail" : "FailNumber")}(e); }}");
        code.Close();
        Register(slot, returns, parameters);
    }

    void Register(int slot, string returns, string parameters)
    {
        var types = parameters.Split(',').Select(parameter => parameter.Trim().Split(' ')[0]).Append(returns);
        table.AddSlot(slot, string.Join(", ", types), "slot_" + slot);
    }
}
