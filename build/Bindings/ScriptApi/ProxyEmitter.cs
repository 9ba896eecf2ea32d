using Bindings.Emission;
using Bindings.Model;
using Interpreter.CApi;
using Microsoft.CodeAnalysis;

namespace Bindings.ScriptApi;

/// <summary>
/// Writes the binding of an exported class: a static class with the functions that the interpreter calls, the list of these
/// functions, and the ProxyClass that describes the type. The list of a derived class includes that of its base class.
/// </summary>
sealed class ProxyEmitter
{
    readonly CodeWriter code = new();
    readonly ExportedClass exported;
    readonly ExportedMembers members;
    readonly MemberTable table = new();

    /// <summary>The expression for the C# object or struct on which a member is called.</summary>
    readonly string target;

    ProxyEmitter(ExportedClass exported, ExportedMembers members)
    {
        (this.exported, this.members) = (exported, members);
        target = $"Proxies.{(exported.Symbol.IsValueType ? "GetReference" : "Self")}<{exported.FullName}>(self)";
    }

    public static string Write(ExportedClass exported, ExportedTypes exports, List<string> omittedMembers)
    {
        var emitter = new ProxyEmitter(exported, new(exported, exports, omittedMembers));
        emitter.Write();
        return emitter.code.ToString();
    }

    void Write()
    {
        // Scripts import types without a namespace from the module ZAZ. Python warns about types without a module name.
        string qualifiedName = exported.Symbol.ContainingNamespace.IsGlobalNamespace
            ? "ZAZ." + exported.ScriptName
            : exported.ScriptName;
        FileStructure.WriteHeader(code, "ScriptHost");
        code.Open("namespace ScriptApi");
        code.Open($"public static unsafe class {exported.BindingName}");
        string name = $"typeof({exported.FullName}), {Literals.QuoteUtf8(qualifiedName)}";
        if (exported.Symbol.TypeKind == TypeKind.Enum)
            code.Line($"public static readonly ProxyClass Class = ProxyClass.ForEnum({name});");
        else
            WriteClass(name);
        code.Close();
        code.Close();
    }

    void WriteClass(string name)
    {
        string constructor = members.Constructors.Count == 0 ? "null" : "&Make";
        string doc =
            members.Constructors.Count == 0
                ? exported.Symbol.Name
                : SignatureText.GetSignatures(members.Constructors, exported.Symbol.Name);
        code.Line($"public static readonly ProxyClass Class = new({name}, {Literals.QuoteUtf8(doc)},");
        code.Line($"    Members, {constructor}{(HasConstants ? ", Complete" : "")});");
        foreach (ScriptFunction function in members.Functions)
            WriteFunction(function);
        foreach (ScriptProperty property in members.Properties)
            if (property.IsConstant)
                WriteStaticProperty(property);
            else
                WriteProperty(property);
        foreach (IEventSymbol eventSymbol in members.Events)
            WriteEvent(eventSymbol);
        foreach (ScriptFunction operation in members.Operators)
            WriteOperator(operation);
        if (members.Constructors.Count > 0)
            WriteConstructor();

        code.Line("public static PyMembers Members(PyMembers members) =>");
        code.Line($"    {members.Base?.BindingName ?? "CommonMembers"}.Members({table.GetAddExpression()});");
        if (HasConstants)
            WriteConstants();
    }

    void WriteFunction(ScriptFunction function)
    {
        var cases = new List<string>();
        foreach (Overload overload in function.Overloads)
        foreach (int count in CallEmitter.GetArgumentCounts(overload))
            cases.Add(CallEmitter.GetCall(overload, count, target, function.Overloads));
        WriteEntry(
            function.Id,
            function.Name,
            function.IsStatic,
            cases,
            SignatureText.GetSignatures(function.Overloads, function.Name)
        );
    }

    /// <summary>Writes a function of a type. It runs the first case that accepts the arguments.</summary>
    /// <param name="signatures">The signatures of the function for the help text and for errors about wrong arguments.</param>
    void WriteEntry(string id, string name, bool isStatic, List<string> cases, string signatures)
    {
        bool hasNoArguments = cases.Count == 1 && cases[0].StartsWith(CallEmitter.WithoutArguments);
        code.WriteEntryPointAttribute();
        code.Open($"static nint {id}(nint self, {(hasNoArguments ? "nint _" : "BorrowedRef* a, nint n")})");
        code.Open("try");
        code.Line(code.ThreadCheck);
        if (hasNoArguments)
            code.Line(cases[0].Substring(CallEmitter.WithoutArguments.Length));
        else
        {
            foreach (string statement in cases)
                code.Line(statement);
            string type = isStatic ? "Class.PyType" : "ObjectMemory.Type(new(self))";
            code.Line($"throw ScriptErrors.InvalidArguments({type}, {Literals.Quote(name)}, a, n);");
        }
        code.Close();
        string call = (isStatic ? "0" : "self") + (hasNoArguments ? "" : ", a, n");
        code.Line($"catch (Exception e) {{ return ScriptErrors.Fail(e, {call}); }}");
        code.Close();
        table.AddExported(name, id, isStatic, hasNoArguments: hasNoArguments, signatures);
    }

    void WriteProperty(ScriptProperty property)
    {
        string target = $"{this.target}.{property.Member.Name.Escape()}";
        WriteGetter(property.Name, property.Conversion.GetWriteExpression(target));
        if (property.CanWrite)
            WriteSetter(
                property.Name,
                property.Conversion.GetCondition("value"),
                GetTypeName(property.GetValueType()),
                $"{target} = {property.Conversion.GetReadExpression("value")};"
            );
        table.AddProperty(property.Name, property.CanWrite, TypeAnnotations.Get(property.GetValueType()));
    }

    void WriteGetter(string name, string value)
    {
        code.WriteEntryPointAttribute();
        code.Open($"static nint get_{name}(nint self, nint _)");
        code.Line($"try {{ {code.ThreadCheck} return {value}.Pointer; }}");
        code.Line("catch (Exception e) { return ScriptErrors.Fail(e, self); }");
        code.Close();
    }

    void WriteSetter(string name, string? condition, string expected, string assignment)
    {
        code.WriteEntryPointAttribute();
        code.Open($"static int set_{name}(nint self, nint given, nint _)");
        code.Line("BorrowedRef value = new(given);");
        code.Open("try");
        code.Line(code.ThreadCheck);
        code.Line(
            $"if (value.IsNull{(condition is null ? "" : $" || !{condition}")}) throw ScriptErrors.InvalidValue(self, {Literals.Quote(name)}, {Literals.Quote(expected)}, value);"
        );
        code.Line(assignment);
        code.Line("return 0;");
        code.Close();
        code.Line("catch (Exception e) { return ScriptErrors.FailSetter(e, self, value); }");
        code.Close();
    }

    /// <summary>
    /// Writes a static property as the functions get_X and set_X, because attributes of a Python type cannot be computed.
    /// Instances can also read the value as an attribute.
    /// </summary>
    void WriteStaticProperty(ScriptProperty property)
    {
        string name = property.Name;
        string target = $"{exported.FullName}.{property.Member.Name.Escape()}";
        WriteGetter(name, property.Conversion.GetWriteExpression(target));
        string? type = TypeAnnotations.Get(property.GetValueType());
        string result = type is null ? "" : " -> " + type;
        table.AddExported($"get_{name}", $"get_{name}", isStatic: true, hasNoArguments: true, $"get_{name}(){result}");
        if (!exported.Symbol.IsStatic && !IsConstant(property))
            table.AddProperty(name, canWrite: false, type);
        if (!property.CanWrite)
            return;
        string typeCondition = property.Conversion.GetCondition("a[0]") is { } condition ? $" && {condition}" : "";
        string assignment =
            $"if (n == 1{typeCondition}) {{ {target} = {property.Conversion.GetReadExpression("a[0]")}; return ToPython.None.Pointer; }}";
        WriteEntry("put_" + name, "set_" + name, isStatic: true, [assignment], $"set_{name}({type ?? "value"})");
    }

    void WriteEvent(IEventSymbol eventSymbol)
    {
        string type = eventSymbol.Type.WithNullableAnnotation(NullableAnnotation.None).ToDisplayString(Conversions.FullName);
        string name = eventSymbol.Name;
        if (eventSymbol.IsStatic)
        {
            WriteStaticEvent(eventSymbol, type);
            return;
        }
        string typeName = GetTypeName(eventSymbol.Type);
        string names = $"{Literals.Quote(typeName)}, {Literals.Quote($"{exported.ScriptName}.{name}")}";
        WriteGetter(name, $"ScriptEvents.Open<{type}>()");
        WriteSetter(
            name,
            null,
            typeName,
            $"if (ScriptEvents.Read<{type}>(value, {names}, out var function)) "
                + $"{target}.{name} += function; else {target}.{name} -= function;"
        );
        table.AddProperty(name, canWrite: true, "event for " + GetListenerType(eventSymbol));
    }

    /// <summary>
    /// Writes a static event as the functions add_X and remove_X, because attributes of a Python type cannot be computed.
    /// </summary>
    void WriteStaticEvent(IEventSymbol eventSymbol, string type)
    {
        foreach (var (verb, token) in new[] { ("add", "+="), ("remove", "-=") })
        {
            string name = $"{verb}_{eventSymbol.Name}";
            string subscription =
                $"if (n == 1 && TypeTraits<{type}>.Check(a[0])) {{ {exported.FullName}.{eventSymbol.Name} {token} "
                + $"TypeTraits<{type}>.As(a[0]); return ToPython.None.Pointer; }}";
            WriteEntry(name, name, isStatic: true, [subscription], $"{name}({GetListenerType(eventSymbol)})");
        }
    }

    static string? GetListenerType(IEventSymbol eventSymbol) =>
        TypeAnnotations.Get(eventSymbol.Type.WithNullableAnnotation(NullableAnnotation.NotAnnotated));

    void WriteOperator(ScriptFunction operation)
    {
        int slot = SpecialMethods.Find(operation.Name)!.Value.Slot;
        bool isComparison = slot == SlotId.RichCompare;
        string[] parameters = slot == SlotId.Negative ? ["BorrowedRef left"] : ["BorrowedRef left", "BorrowedRef right"];
        if (isComparison)
            parameters = [.. parameters, "int operation"];
        code.WriteEntryPointAttribute();
        code.Open($"static nint operator_{slot}({string.Join(", ", parameters)})");
        code.Open("try");
        code.Line(code.ThreadCheck);
        foreach (Overload overload in operation.Overloads)
            code.Line(CallEmitter.GetOperation(overload, isComparison));
        code.Line("return Builtins.NotImplemented.Own().Pointer;");
        code.Close();
        code.Line("catch (Exception e) { return ScriptErrors.FailOperator(e); }");
        code.Close();
        var types = parameters.Select(parameter => parameter.Split(' ')[0]).Append("nint");
        table.AddSlot(slot, string.Join(", ", types), $"operator_{slot}");
        // Objects that are compared by value need a hash code of their value.
        if (isComparison)
            table.AddSlot(SlotId.Hash, "nint, nint", "CommonMembers.HashByValue");
    }

    void WriteConstructor()
    {
        code.WriteEntryPointAttribute();
        code.Open("static int Make(nint self, BorrowedRef tuple, BorrowedRef names)");
        code.Line("BorrowedRef* a = ObjectMemory.TupleItems(tuple);");
        code.Line("nint n = ObjectMemory.TupleLength(tuple);");
        code.Open("try");
        code.Line(code.ThreadCheck);
        code.Line("Class.CheckInstance(self);");
        code.Line("if (!names.IsNull) ScriptErrors.WarnAboutKeywords(Class.Name, names);");
        foreach (Overload overload in members.Constructors)
        foreach (int count in CallEmitter.GetArgumentCounts(overload))
            code.Line(CallEmitter.GetConstruction(overload, count, exported.FullName, members.Constructors));
        code.Line("throw ScriptErrors.InvalidArguments(Class.PyType, a, n);");
        code.Close();
        code.Line("catch (Exception e) { return ScriptErrors.FailConstructor(e, a, n); }");
        code.Close();
    }

    static bool IsConstant(ScriptProperty property) => property.Member is IFieldSymbol { IsConst: true };

    bool HasConstants => members.Properties.Any(IsConstant);

    /// <summary>Writes the code that sets constants as attributes of the type.</summary>
    void WriteConstants()
    {
        code.Open("static void Complete(BorrowedRef type)");
        foreach (ScriptProperty constant in members.Properties.Where(IsConstant))
        {
            string value = constant.Conversion.GetWriteExpression($"{exported.FullName}.{constant.Member.Name.Escape()}");
            code.Line($"PyModule.Set(type, {Literals.Quote(constant.Name)}, {value});");
        }
        code.Close();
    }

    /// <summary>Returns the full C# name of a type. Vectors and quaternions get the name of their script module.</summary>
    static string GetTypeName(ITypeSymbol type) =>
        type.ToDisplayString(TypeNameFormat)
            .Replace("Engine.Vector3", "vosk_math.Vector3")
            .Replace("Engine.Quaternion", "vosk_math.Quaternion");

    /// <summary>The format of type names, such as "int", "Engine.Camera" or "string[]".</summary>
    static readonly SymbolDisplayFormat TypeNameFormat = new(
        typeQualificationStyle: SymbolDisplayTypeQualificationStyle.NameAndContainingTypesAndNamespaces,
        genericsOptions: SymbolDisplayGenericsOptions.IncludeTypeParameters,
        miscellaneousOptions: SymbolDisplayMiscellaneousOptions.UseSpecialTypes
    );
}
