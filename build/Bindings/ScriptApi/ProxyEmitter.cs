using Bindings.Emission;
using Bindings.Model;
using Interpreter.CApi;
using Microsoft.CodeAnalysis;

namespace Bindings.ScriptApi;

/// <summary>
/// Writes the binding of an exported class: a static class with the functions that the interpreter calls, a list of them, and
/// the ProxyClass that describes the type. Derived classes include the list.
/// </summary>
sealed class ProxyEmitter
{
    readonly CodeWriter code = new();
    readonly ExportedClass exported;
    readonly ExportedMembers members;
    readonly MemberTable table = new();

    /// <summary>The expression for the C# object or struct on which a member is called.</summary>
    readonly string self;

    ProxyEmitter(ExportedClass exported, ExportedMembers members)
    {
        (this.exported, this.members) = (exported, members);
        self = $"Proxies.{(exported.Symbol.IsValueType ? "Fields" : "Self")}<{exported.FullName}>(self)";
    }

    public static string Write(ExportedClass exported, Exports exports, List<string> leftOut)
    {
        var emitter = new ProxyEmitter(exported, new(exported, exports, leftOut));
        emitter.Write();
        return emitter.code.ToString();
    }

    void Write()
    {
        // Scripts import types without a namespace from the module ZAZ. Python warns about types without a module name.
        string path = exported.Symbol.ContainingNamespace.IsGlobalNamespace ? "ZAZ." + exported.ScriptName : exported.ScriptName;
        Enclosure.Head(code, "ScriptHost");
        code.Open("namespace ScriptApi");
        code.Open($"public static unsafe class {exported.BindingName}");
        string name = $"typeof({exported.FullName}), {Text.Utf8(path)}";
        if (exported.Symbol.TypeKind == TypeKind.Enum)
            code.Line($"public static readonly ProxyClass Class = ProxyClass.OfEnum({name});");
        else
            WriteClass(name);
        code.Close();
        code.Close();
    }

    void WriteClass(string name)
    {
        string make = members.Constructors.Count == 0 ? "null" : "&Make";
        string doc =
            members.Constructors.Count == 0 ? exported.Symbol.Name : Forms.Lines(members.Constructors, exported.Symbol.Name);
        code.Line($"public static readonly ProxyClass Class = new({name}, {Text.Utf8(doc)},");
        code.Line($"    Members, {make}{(HasConstants ? ", Complete" : "")});");
        foreach (Function function in members.Functions)
            WriteFunction(function);
        foreach (Property property in members.Properties)
            if (property.IsConstant)
                WriteStatic(property);
            else
                WriteProperty(property);
        foreach (IEventSymbol listened in members.Events)
            WriteEvent(listened);
        foreach (Function operation in members.Operators)
            WriteOperator(operation);
        if (members.Constructors.Count > 0)
            WriteConstructor();

        code.Line("public static PyMembers Members(PyMembers members) =>");
        code.Line($"    {members.Base?.BindingName ?? "CommonMembers"}.Members({table.Addition()});");
        if (HasConstants)
            WriteConstants();
    }

    void WriteFunction(Function function)
    {
        var cases = new List<string>();
        foreach (Overload overload in function.Overloads)
        foreach (int count in CallEmitter.Counts(overload))
            cases.Add(CallEmitter.Case(overload, count, self, function.Overloads));
        WriteEntry(function.Id, function.Name, function.IsStatic, cases, Forms.Lines(function.Overloads, function.Name));
    }

    /// <summary>Writes a function of a type. It runs the first case that accepts the arguments.</summary>
    /// <param name="forms">The signatures of the function for the help text and for errors about wrong arguments.</param>
    void WriteEntry(string id, string name, bool isStatic, List<string> cases, string forms)
    {
        bool hasNoArguments = cases.Count == 1 && cases[0].StartsWith(CallEmitter.WithoutArguments);
        code.MarkEntry();
        code.Open($"static nint {id}(nint self, {(hasNoArguments ? "nint _" : "BorrowedRef* a, nint n")})");
        code.Open("try");
        code.Line(code.ThreadCheck);
        if (hasNoArguments)
            code.Line(cases[0].Substring(CallEmitter.WithoutArguments.Length));
        else
        {
            foreach (string one in cases)
                code.Line(one);
            string type = isStatic ? "Class.PyType" : "InPlace.Type(new(self))";
            code.Line($"throw ScriptErrors.BadArguments({type}, {Text.Literal(name)}, a, n);");
        }
        code.Close();
        string call = (isStatic ? "0" : "self") + (hasNoArguments ? "" : ", a, n");
        code.Line($"catch (Exception e) {{ return ScriptErrors.Fail(e, {call}); }}");
        code.Close();
        table.AddExported(name, id, isStatic, plain: hasNoArguments, forms);
    }

    void WriteProperty(Property property)
    {
        string target = $"{self}.{property.Member.Name.Escaped()}";
        WriteGetter(property.Name, property.Conversion.WriteFrom(target));
        if (property.CanWrite)
            WriteSetter(
                property.Name,
                property.Conversion.FitsTo("value"),
                NameOf(property.Type()),
                $"{target} = {property.Conversion.ReadFrom("value")};"
            );
        table.AddProperty(property.Name, property.CanWrite, TypeWords.Of(property.Type()));
    }

    void WriteGetter(string name, string value)
    {
        code.MarkEntry();
        code.Open($"static nint get_{name}(nint self, nint _)");
        code.Line($"try {{ {code.ThreadCheck} return {value}.Pointer; }}");
        code.Line("catch (Exception e) { return ScriptErrors.Fail(e, self); }");
        code.Close();
    }

    void WriteSetter(string name, string? fits, string expected, string assignment)
    {
        code.MarkEntry();
        code.Open($"static int set_{name}(nint self, nint given, nint _)");
        code.Line("BorrowedRef value = new(given);");
        code.Open("try");
        code.Line(code.ThreadCheck);
        code.Line(
            $"if (value.IsNull{(fits is null ? "" : $" || !{fits}")}) throw ScriptErrors.BadValue(self, {Text.Literal(name)}, {Text.Literal(expected)}, value);"
        );
        code.Line(assignment);
        code.Line("return 0;");
        code.Close();
        code.Line("catch (Exception e) { return ScriptErrors.FailToSet(e, self, value); }");
        code.Close();
    }

    /// <summary>
    /// Writes a static property as the functions get_X and set_X, because attributes of a Python type cannot be computed.
    /// Instances can also read the value as an attribute.
    /// </summary>
    void WriteStatic(Property property)
    {
        string name = property.Name;
        string target = $"{exported.FullName}.{property.Member.Name.Escaped()}";
        WriteGetter(name, property.Conversion.WriteFrom(target));
        string? type = TypeWords.Of(property.Type());
        string result = type is null ? "" : " -> " + type;
        table.AddExported($"get_{name}", $"get_{name}", isStatic: true, plain: true, $"get_{name}(){result}");
        if (!exported.Symbol.IsStatic && !IsConstant(property))
            table.AddProperty(name, canWrite: false, type);
        if (!property.CanWrite)
            return;
        string fits = property.Conversion.FitsTo("a[0]") is { } condition ? $" && {condition}" : "";
        string assignment =
            $"if (n == 1{fits}) {{ {target} = {property.Conversion.ReadFrom("a[0]")}; return ToPython.None.Pointer; }}";
        WriteEntry("put_" + name, "set_" + name, isStatic: true, [assignment], $"set_{name}({type ?? "value"})");
    }

    void WriteEvent(IEventSymbol listened)
    {
        string type = listened.Type.WithNullableAnnotation(NullableAnnotation.None).ToDisplayString(Conversions.FullName);
        string name = listened.Name;
        if (listened.IsStatic)
        {
            WriteStaticEvent(listened, type);
            return;
        }
        string declared = NameOf(listened.Type);
        string names = $"{Text.Literal(declared)}, {Text.Literal($"{exported.ScriptName}.{name}")}";
        WriteGetter(name, $"ScriptEvents.Open<{type}>()");
        WriteSetter(
            name,
            null,
            declared,
            $"if (ScriptEvents.Read<{type}>(value, {names}, out var function)) "
                + $"{self}.{name} += function; else {self}.{name} -= function;"
        );
        table.AddProperty(name, canWrite: true, "event for " + Listener(listened));
    }

    /// <summary>
    /// Writes a static event as the functions add_X and remove_X, because attributes of a Python type cannot be computed.
    /// </summary>
    void WriteStaticEvent(IEventSymbol listened, string type)
    {
        foreach (var (verb, token) in new[] { ("add", "+="), ("remove", "-=") })
        {
            string name = $"{verb}_{listened.Name}";
            string subscription =
                $"if (n == 1 && TypeTraits<{type}>.Check(a[0])) {{ {exported.FullName}.{listened.Name} {token} "
                + $"TypeTraits<{type}>.As(a[0]); return ToPython.None.Pointer; }}";
            WriteEntry(name, name, isStatic: true, [subscription], $"{name}({Listener(listened)})");
        }
    }

    static string? Listener(IEventSymbol listened) =>
        TypeWords.Of(listened.Type.WithNullableAnnotation(NullableAnnotation.NotAnnotated));

    void WriteOperator(Function operation)
    {
        int slot = SpecialMethods.Find(operation.Name)!.Value.Slot;
        bool compares = slot == SlotId.RichCompare;
        string[] parameters = slot == SlotId.Negative ? ["BorrowedRef left"] : ["BorrowedRef left", "BorrowedRef right"];
        if (compares)
            parameters = [.. parameters, "int operation"];
        code.MarkEntry();
        code.Open($"static nint operator_{slot}({string.Join(", ", parameters)})");
        code.Open("try");
        code.Line(code.ThreadCheck);
        foreach (Overload overload in operation.Overloads)
            code.Line(CallEmitter.Operation(overload, compares));
        code.Line("return Known.NotImplemented.Own().Pointer;");
        code.Close();
        code.Line("catch (Exception e) { return ScriptErrors.FailToOperate(e); }");
        code.Close();
        var types = parameters.Select(parameter => parameter.Split(' ')[0]).Append("nint");
        table.AddSlot(slot, string.Join(", ", types), $"operator_{slot}");
        // Objects that are compared by value need a hash code of their value.
        if (compares)
            table.AddSlot(SlotId.Hash, "nint, nint", "CommonMembers.HashByValue");
    }

    void WriteConstructor()
    {
        code.MarkEntry();
        code.Open("static int Make(nint self, BorrowedRef tuple, BorrowedRef names)");
        code.Line("BorrowedRef* a = InPlace.TupleItems(tuple);");
        code.Line("nint n = InPlace.TupleLength(tuple);");
        code.Open("try");
        code.Line(code.ThreadCheck);
        code.Line("Class.CheckInstance(self);");
        code.Line("if (!names.IsNull) ScriptErrors.TellOfNames(Class.Name, names);");
        foreach (Overload overload in members.Constructors)
        foreach (int count in CallEmitter.Counts(overload))
            code.Line(CallEmitter.Creation(overload, count, exported.FullName, members.Constructors));
        code.Line("throw ScriptErrors.BadArguments(Class.PyType, a, n);");
        code.Close();
        code.Line("catch (Exception e) { return ScriptErrors.FailToMake(e, a, n); }");
        code.Close();
    }

    static bool IsConstant(Property property) => property.Member is IFieldSymbol { IsConst: true };

    bool HasConstants => members.Properties.Any(IsConstant);

    /// <summary>Writes the code that sets constants as attributes of the type.</summary>
    void WriteConstants()
    {
        code.Open("static void Complete(BorrowedRef type)");
        foreach (Property constant in members.Properties.Where(IsConstant))
        {
            string value = constant.Conversion.WriteFrom($"{exported.FullName}.{constant.Member.Name.Escaped()}");
            code.Line($"PyModule.Set(type, {Text.Literal(constant.Name)}, {value});");
        }
        code.Close();
    }

    /// <summary>Returns the full C# name of a type. Vectors and quaternions get the name of their script module.</summary>
    static string NameOf(ITypeSymbol type) =>
        type.ToDisplayString(Declared)
            .Replace("Engine.Vector3", "vosk_math.Vector3")
            .Replace("Engine.Quaternion", "vosk_math.Quaternion");

    /// <summary>The format of type names, such as "int", "Engine.Camera" or "string[]".</summary>
    static readonly SymbolDisplayFormat Declared = new(
        typeQualificationStyle: SymbolDisplayTypeQualificationStyle.NameAndContainingTypesAndNamespaces,
        genericsOptions: SymbolDisplayGenericsOptions.IncludeTypeParameters,
        miscellaneousOptions: SymbolDisplayMiscellaneousOptions.UseSpecialTypes
    );
}
