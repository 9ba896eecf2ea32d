using Bindings.Model;

namespace Bindings.Emission;

/// <summary>Writes the getter and the setter of a property.</summary>
sealed class PropertyEmitter(CodeWriter code, string target)
{
    public void Write(Property property)
    {
        string member = $"{target}.{property.Member.Name}";
        code.MarkEntry();
        code.Open($"static nint get_{property.Name}(nint self, nint _)");
        code.Line($"try {{ {code.ThreadCheck} return {property.Conversion.WriteFrom(member)}.Pointer; }}");
        code.Line("catch (global::System.Exception e) { return PyError.Fail(e); }");
        code.Close();
        if (!property.CanWrite)
            return;
        string name = Text.Literal(property.Name);
        code.MarkEntry();
        code.Open($"static int set_{property.Name}(nint self, nint given, nint _)");
        code.Open("try");
        code.Line(code.ThreadCheck);
        code.Line("BorrowedRef value = new(given);");
        code.Line("if (value.IsNull)");
        code.Line($"    throw PyAnswers.CannotDelete({name});");
        string read = property.Conversion.ReadFrom("value");
        if (property.KeepsHandle)
            code.Line($"PyObject old = {member};");
        code.Line($"{member} = {read};");
        if (property.KeepsHandle)
            code.Line("old?.Dispose();");
        code.Line("return 0;");
        code.Close();
        code.Line(
            $"catch (global::System.Exception e) {{ return PyAnswers.FailToSet(e, {name}, new(given), {Text.Literal(property.Misfit)}); }}"
        );
        code.Close();
    }
}
