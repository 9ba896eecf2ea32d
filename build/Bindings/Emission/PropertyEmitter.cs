using Bindings.Model;

namespace Bindings.Emission;

/// <summary>Writes the getter and the setter of a property.</summary>
sealed class PropertyEmitter(CodeWriter code, string target)
{
    public void Write(ScriptProperty property)
    {
        string member = $"{target}.{property.Member.Name}";
        code.WriteEntryPointAttribute();
        code.Open($"static nint get_{property.Name}(nint self, nint _)");
        code.Line($"try {{ {code.ThreadCheck} return {property.Conversion.GetWriteExpression(member)}.Pointer; }}");
        code.Line("catch (global::System.Exception e) { return PyError.Fail(e); }");
        code.Close();
        if (!property.CanWrite)
            return;
        string name = Literals.Quote(property.Name);
        code.WriteEntryPointAttribute();
        code.Open($"static int set_{property.Name}(nint self, nint given, nint _)");
        code.Open("try");
        code.Line(code.ThreadCheck);
        code.Line("BorrowedRef value = new(given);");
        code.Line("if (value.IsNull)");
        code.Line($"    throw PyResults.CannotDelete({name});");
        string value = property.Conversion.GetReadExpression("value");
        if (property.StoresHandle)
            code.Line($"PyObject old = {member};");
        code.Line($"{member} = {value};");
        if (property.StoresHandle)
            code.Line("old?.Dispose();");
        code.Line("return 0;");
        code.Close();
        code.Line(
            $"catch (global::System.Exception e) {{ return PyResults.FailSetter(e, {name}, new(given), {Literals.Quote(property.MismatchMessage)}); }}"
        );
        code.Close();
    }
}
