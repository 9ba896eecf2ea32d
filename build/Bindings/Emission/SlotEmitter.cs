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
            foreach (ScriptFunction function in slot)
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

    public static bool IsSpecial(ScriptFunction function) => SpecialMethods.Find(function.Name) is not null;

    void Write(int slot, SlotSignature shape, List<ScriptFunction> overloads)
    {
        ScriptFunction first = overloads[0];
        switch (shape)
        {
            case SlotSignature.Unary:
                // An operator is static and receives its object as an argument.
                Write(
                    slot,
                    "nint",
                    "nint self",
                    "BorrowedRef me = new(self);",
                    ReturnResult(first, "&me", first.IsStatic ? 1 : 0)
                );
                break;
            case SlotSignature.Truth:
                Write(slot, "int", "nint self", $"return {CallExpressions.Call(first.Overloads[0], target, "a")} ? 1 : 0;");
                break;
            case SlotSignature.Integer:
                Write(
                    slot,
                    "nint",
                    "nint self",
                    $"return PyResults.AvoidErrorCode({CallExpressions.Call(first.Overloads[0], target, "a")});"
                );
                break;
            case SlotSignature.Item:
                Write(slot, "nint", "nint self, BorrowedRef key", ReturnResult(first, "&key", 1));
                break;
            case SlotSignature.Contains:
                Write(slot, "int", "nint self, BorrowedRef key", $"return PyResults.ToTruthValue({GetCall(first, "&key", 1)});");
                break;
            case SlotSignature.SetItem:
                Write(slot, "int", "nint self, BorrowedRef key, BorrowedRef value", SetItem(overloads));
                break;
            case SlotSignature.Call:
                WriteUnpacked(slot, first, "nint", "return result.Pointer;");
                break;
            case SlotSignature.Init:
                WriteUnpacked(slot, first, "int", "result.Dispose(); return 0;");
                break;
            case SlotSignature.DescriptorGet:
                Write(
                    slot,
                    "nint",
                    "nint self, BorrowedRef instance, BorrowedRef owner",
                    "BorrowedRef* given = stackalloc BorrowedRef[] { instance.OrNone, owner.OrNone };",
                    ReturnResult(first, "given", 2)
                );
                break;
            case SlotSignature.DescriptorSet:
                Write(
                    slot,
                    "int",
                    "nint self, BorrowedRef instance, BorrowedRef value",
                    "if (value.IsNull) throw PyResults.CannotDelete(\"the field\");",
                    "BorrowedRef* given = stackalloc BorrowedRef[] { instance, value };",
                    $"{GetCall(first, "given", 2)}.Dispose();",
                    "return 0;"
                );
                break;
            case SlotSignature.Binary:
                Write(
                    slot,
                    "nint",
                    "BorrowedRef left, BorrowedRef right",
                    OperatorEmitter.WriteSelection(overloads, first.MismatchMessage)
                );
                break;
            case SlotSignature.Compare:
                Write(
                    slot,
                    "nint",
                    "BorrowedRef left, BorrowedRef right, int operation",
                    OperatorEmitter.WriteComparison(overloads)
                );
                break;
        }
    }

    /// <summary>Returns the expression that calls a function with the given number of arguments.</summary>
    static string GetCall(ScriptFunction function, string arguments, int count) =>
        function.Overloads.Count > 1 || function.Overloads[0].TakesRawArguments
            ? $"{function.Id}_Choose(self, {arguments}, {count}, default)"
            : $"{function.Id}_0(self, {arguments})";

    static string ReturnResult(ScriptFunction function, string arguments, int count) =>
        $"return {GetCall(function, arguments, count)}.Pointer;";

    static string[] SetItem(List<ScriptFunction> overloads)
    {
        string CallOrThrow(string name, int count) =>
            overloads.FirstOrDefault(function => function.Name == name) is { } function
                ? $"{GetCall(function, "given", count)}.Dispose();"
                : $"throw PyError.TypeError(\"The object has no {name}.\");";
        return
        [
            "BorrowedRef* given = stackalloc BorrowedRef[] { key, value };",
            "if (value.IsNull)",
            "    " + CallOrThrow("__delitem__", 1),
            "else",
            "    " + CallOrThrow("__setitem__", 2),
            "return 0;",
        ];
    }

    /// <summary>Writes a function that receives its arguments as a tuple and a dict.</summary>
    void WriteUnpacked(int slot, ScriptFunction function, string returnType, string lastStatement)
    {
        code.Line($"static NewRef {function.Id}_Any(nint self, BorrowedRef* a, nint count, BorrowedRef names) =>");
        code.Line($"    {FunctionEmitter.GetCall(function)};");
        code.WriteEntryPointAttribute();
        code.Open($"static {returnType} slot_{slot}(nint self, BorrowedRef tuple, BorrowedRef dict)");
        code.Line("BorrowedRef* a = ObjectMemory.TupleItems(tuple);");
        code.Line("nint count = ObjectMemory.TupleLength(tuple);");
        code.Open("try");
        code.Line(code.ThreadCheck);
        code.Line("NewRef result = dict.IsNull");
        code.Line($"    ? {function.Id}_Any(self, a, count, default)");
        code.Line($"    : PyCall.CallWithDict(&{function.Id}_Any, self, a, count, dict);");
        code.Line(lastStatement);
        code.Close();
        string failMethod = returnType == "int" ? "FailNumber" : "Fail";
        code.Line($"catch (global::System.Exception e) {{ return {function.Id}_Signature.{failMethod}(e, a, count); }}");
        code.Close();
        Register(slot, returnType, "nint self, BorrowedRef tuple, BorrowedRef dict");
    }

    void Write(int slot, string returnType, string parameters, params string[] body)
    {
        code.WriteEntryPointAttribute();
        code.Open($"static {returnType} slot_{slot}({parameters})");
        code.Open("try");
        code.Line(code.ThreadCheck);
        foreach (string line in body)
            code.Line(line);
        code.Close();
        bool returnsObject = returnType == "nint" && !body.Last().Contains("PyResults.AvoidErrorCode");
        code.Line($"catch (global::System.Exception e) {{ return PyError.{(returnsObject ? "Fail" : "FailNumber")}(e); }}");
        code.Close();
        Register(slot, returnType, parameters);
    }

    void Register(int slot, string returnType, string parameters)
    {
        var types = parameters.Split(',').Select(parameter => parameter.Trim().Split(' ')[0]).Append(returnType);
        table.AddSlot(slot, string.Join(", ", types), "slot_" + slot);
    }
}
