using Bindings.Emission;
using Bindings.Model;
using Microsoft.CodeAnalysis;

namespace Bindings.ScriptApi;

/// <summary>
/// Writes the binding of one exported class: a static class with the functions that the interpreter calls, their list, and the
/// ProxyClass that describes the type. Derived classes take the list over.
/// </summary>
sealed class ProxyEmitter
{
    const string Entry = "[UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]";

    readonly CodeWriter code = new();
    readonly ExportedClass exported;
    readonly ExportedMembers members;
    readonly List<string> slots = [];

    /// <summary>The names and functions of the member table.</summary>
    readonly List<string> names = [];
    readonly List<string> functions = [];

    /// <summary>The expression for the C# object or struct that a member is called on.</summary>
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
        Enclosure.Head(
            code,
            "ScriptHost",
            "unsafe Method = delegate* unmanaged[Cdecl]<nint, Interpreter.CApi.BorrowedRef*, nint, nint>",
            "unsafe Getter = delegate* unmanaged[Cdecl]<nint, nint, nint>",
            "unsafe Setter = delegate* unmanaged[Cdecl]<nint, nint, nint, int>"
        );
        code.Open("namespace ScriptApi");
        code.Open($"public static unsafe class {exported.BindingName}");
        string name = $"typeof({exported.FullName}), {Text.Utf8(exported.ScriptName)}";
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
        code.Line($"public static readonly ProxyClass Class = new({name}, Members, {make}{(HasConstants ? ", Complete" : "")});");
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

        code.Open("public static void Members(PyMembers members)");
        if (names.Count > 0)
        {
            code.Line($"nint* functions = stackalloc nint[] {{ {string.Join(", ", functions)} }};");
            code.Line($"MemberTable.Add(members, {Text.Utf8(string.Concat(names))}, functions);");
        }
        foreach (string slot in slots)
            code.Line(slot);
        code.Line($"{members.Base?.BindingName ?? "CommonMembers"}.Members(members);");
        code.Close();
        if (HasConstants)
            WriteConstants();
    }

    void WriteFunction(Function function)
    {
        var cases = new List<string>();
        foreach (Overload overload in function.Overloads)
            for (
                int count = overload.Parameters.Count(parameter => parameter.Default is null);
                count <= overload.Parameters.Count;
                count++
            )
                cases.Add(CallEmitter.Case(overload, count, self));
        string name = exported.Symbol.Name;
        string misfit = function.IsStatic
            ? $"ScriptErrors.BadArguments({Text.Literal($"{name}.{function.Name}")})"
            : $"ScriptErrors.BadArguments(self, {Text.Literal(function.Name)})";
        WriteEntry(function.Id, function.Name, function.IsStatic, cases, misfit);
    }

    /// <summary>A function of a type, with the first case that takes the arguments.</summary>
    void WriteEntry(string id, string name, bool isStatic, List<string> cases, string misfit)
    {
        bool hasNoArguments = cases.Count == 1 && cases[0].StartsWith(CallEmitter.WithoutArguments);
        code.Line(Entry);
        code.Open($"static nint {id}(nint self, {(hasNoArguments ? "nint _" : "BorrowedRef* a, nint n")})");
        code.Open("try");
        code.Line(code.ThreadCheck);
        if (hasNoArguments)
            code.Line(cases[0].Substring(CallEmitter.WithoutArguments.Length));
        else
        {
            foreach (string one in cases)
                code.Line(one);
            code.Line($"throw {misfit};");
        }
        code.Close();
        code.Line($"catch (Exception e) {{ return ScriptErrors.Fail(e{(isStatic ? "" : ", self")}); }}");
        code.Close();
        Enter(
            (hasNoArguments, isStatic) switch
            {
                (false, false) => 'm',
                (true, false) => 'n',
                (false, true) => 's',
                _ => 't',
            },
            name,
            id
        );
    }

    /// <summary>Puts a member into the table that MemberTable reads.</summary>
    void Enter(char kind, string name, string function, string? setter = null)
    {
        names.Add($"{kind}{name}\0");
        functions.Add($"(nint)({(kind is 'm' or 's' ? "Method" : "Getter")})(&{function})");
        if (setter is not null)
            functions.Add($"(nint)(Setter)(&{setter})");
    }

    void WriteProperty(Property property)
    {
        string target = $"{self}.{property.Member.Name.Escaped()}";
        WriteGetter(property.Name, property.Conversion.WriteFrom(target));
        if (property.CanWrite)
            WriteSetter(
                property.Name,
                property.Conversion.FitsTo("value"),
                property.Type().ToDisplayString(Declared),
                $"{target} = {property.Conversion.ReadFrom("value")};"
            );
        if (property.CanWrite)
            Enter('w', property.Name, $"get_{property.Name}", $"set_{property.Name}");
        else
            Enter('r', property.Name, $"get_{property.Name}");
    }

    void WriteGetter(string name, string value)
    {
        code.Line(Entry);
        code.Open($"static nint get_{name}(nint self, nint _)");
        code.Line($"try {{ {code.ThreadCheck} return {value}.Pointer; }}");
        code.Line("catch (Exception e) { return ScriptErrors.Fail(e, self); }");
        code.Close();
    }

    void WriteSetter(string name, string? fits, string expected, string assignment)
    {
        code.Line(Entry);
        code.Open($"static int set_{name}(nint self, nint given, nint _)");
        code.Line("BorrowedRef value = new(given);");
        code.Open("try");
        code.Line(code.ThreadCheck);
        code.Line(
            $"if (value.IsNull{(fits is null ? "" : $" || !{fits}")}) throw ScriptErrors.BadValue({Text.Literal(expected)}, value);"
        );
        code.Line(assignment);
        code.Line("return 0;");
        code.Close();
        code.Line("catch (Exception e) { return ScriptErrors.FailToSet(e, self); }");
        code.Close();
    }

    /// <summary>
    /// Static values are functions, get_X and set_X, since an attribute of a Python type cannot be computed; instances can read
    /// them as well.
    /// </summary>
    void WriteStatic(Property property)
    {
        string name = property.Name;
        string target = $"{exported.FullName}.{property.Member.Name.Escaped()}";
        WriteGetter(name, property.Conversion.WriteFrom(target));
        Enter('t', $"get_{name}", $"get_{name}");
        if (!exported.Symbol.IsStatic && !IsConstant(property))
            Enter('r', name, $"get_{name}");
        if (!property.CanWrite)
            return;
        string fits = property.Conversion.FitsTo("a[0]") is { } condition ? $" && {condition}" : "";
        string assignment =
            $"if (n == 1{fits}) {{ {target} = {property.Conversion.ReadFrom("a[0]")}; return ToPython.None.Pointer; }}";
        string misfit = $"ScriptErrors.BadArguments({Text.Literal($"{exported.Symbol.Name}.set_{name}")})";
        WriteEntry("put_" + name, "set_" + name, isStatic: true, [assignment], misfit);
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
        WriteGetter(name, $"ScriptEvents.Open<{type}>()");
        WriteSetter(
            name,
            null,
            listened.Type.Name,
            $"if (ScriptEvents.Read<{type}>(value, {Text.Literal($"{exported.ScriptName}.{name}")}, out var function)) "
                + $"{self}.{name} += function; else {self}.{name} -= function;"
        );
        Enter('w', name, $"get_{name}", $"set_{name}");
    }

    /// <summary>An event of a type itself is a pair of functions, add_X and remove_X, for the same reason as its values.</summary>
    void WriteStaticEvent(IEventSymbol listened, string type)
    {
        foreach (var (verb, token) in new[] { ("add", "+="), ("remove", "-=") })
        {
            string name = $"{verb}_{listened.Name}";
            string subscription =
                $"if (n == 1 && TypeTraits<{type}>.Check(a[0])) {{ {exported.FullName}.{listened.Name} {token} "
                + $"TypeTraits<{type}>.As(a[0]); return ToPython.None.Pointer; }}";
            string misfit = $"ScriptErrors.BadArguments({Text.Literal($"{exported.Symbol.Name}.{name}")})";
            WriteEntry(name, name, isStatic: true, [subscription], misfit);
        }
    }

    void WriteOperator(Function operation)
    {
        string slot = SpecialMethods.Find(operation.Name)!.Value.Slot;
        bool compares = slot == "RichCompare";
        string parameters =
            slot == "Negative" ? "BorrowedRef left"
            : compares ? "BorrowedRef left, BorrowedRef right, int operation"
            : "BorrowedRef left, BorrowedRef right";
        code.Line(Entry);
        code.Open($"static nint operator_{slot}({parameters})");
        code.Open("try");
        code.Line(code.ThreadCheck);
        foreach (Overload overload in operation.Overloads)
            code.Line(CallEmitter.Operation(overload, compares));
        code.Line("return Known.NotImplemented.Own().Pointer;");
        code.Close();
        code.Line("catch (Exception e) { return ScriptErrors.FailToOperate(e); }");
        code.Close();
        string types = string.Join(", ", parameters.Split(',').Select(parameter => parameter.Trim().Split(' ')[0]));
        slots.Add($"members.Slot(SlotId.{slot}, (delegate* unmanaged[Cdecl]<{types}, nint>)&operator_{slot});");
        if (compares)
            slots.Add("CommonMembers.HashByValue(members);");
    }

    void WriteConstructor()
    {
        code.Line(Entry);
        code.Open("static int Make(nint self, BorrowedRef tuple, BorrowedRef _)");
        code.Open("try");
        code.Line(code.ThreadCheck);
        code.Line("Class.CheckInstance(self);");
        code.Line("BorrowedRef* a = InPlace.TupleItems(tuple);");
        code.Line("nint n = InPlace.TupleLength(tuple);");
        foreach (Overload overload in members.Constructors)
            for (
                int count = overload.Parameters.Count(parameter => parameter.Default is null);
                count <= overload.Parameters.Count;
                count++
            )
                code.Line(CallEmitter.Creation(overload, count, exported.FullName));
        code.Line($"throw ScriptErrors.BadArguments({Text.Literal(exported.Symbol.Name + "..ctor")});");
        code.Close();
        code.Line("catch (Exception e) { return ScriptErrors.FailToMake(e); }");
        code.Close();
    }

    static bool IsConstant(Property property) => property.Member is IFieldSymbol { IsConst: true };

    bool HasConstants => members.Properties.Any(IsConstant);

    /// <summary>Constants are attributes of the type as well.</summary>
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

    /// <summary>A type as C# programs write it, with its namespace: "int", "Engine.Camera", "string[]".</summary>
    static readonly SymbolDisplayFormat Declared = new(
        typeQualificationStyle: SymbolDisplayTypeQualificationStyle.NameAndContainingTypesAndNamespaces,
        genericsOptions: SymbolDisplayGenericsOptions.IncludeTypeParameters,
        miscellaneousOptions: SymbolDisplayMiscellaneousOptions.UseSpecialTypes
    );
}
