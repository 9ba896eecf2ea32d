using Bindings.Model;
using Interpreter.CApi;
using Microsoft.CodeAnalysis;

namespace Bindings.Emission;

/// <summary>
/// Writes the generated part of a class or struct with [PyType]: the nested class PyBinding, which contains the functions that
/// the interpreter calls and the PyClass that describes the type.
/// </summary>
sealed class TypeEmitter
{
    readonly CodeWriter code = new();
    readonly BoundType type;
    readonly AttributeData attribute;
    readonly INamedTypeSymbol symbol;
    readonly INamedTypeSymbol? baseClass;
    readonly bool isStruct;

    TypeEmitter(BoundType type, AttributeData attribute)
    {
        (this.type, this.attribute, symbol) = (type, attribute, type.Symbol);
        isStruct = symbol.TypeKind == TypeKind.Struct;
        code.ReadThreadOption(attribute);
        for (baseClass = symbol.BaseType; baseClass is not null; baseClass = baseClass.BaseType)
            if (Attributes.Find(baseClass, Attributes.Type) is not null)
                break;
    }

    /// <summary>
    /// Gets whether the type is a metaclass, which is declared as a static class. Its methods receive the class on which they
    /// are called.
    /// </summary>
    bool IsMetaclass => symbol.IsStatic;

    string Name => attribute.GetScriptName();

    public static string Write(BoundType type, AttributeData attribute)
    {
        var emitter = new TypeEmitter(type, attribute);
        int depth = FileStructure.Open(emitter.code, type.Symbol, emitter.GetInterfaces());
        if (!emitter.isStruct && !emitter.IsMetaclass)
            emitter.WriteInstanceMembers();
        else if (!emitter.IsMetaclass)
            emitter.code.Line("static PyClass IPyDeclared.Declaration => PyBinding.Class;");
        emitter.WriteBinding();
        FileStructure.Close(emitter.code, depth);
        return emitter.code.ToString();
    }

    string GetInterfaces() =>
        IsMetaclass ? ""
        : isStruct ? " : IPyDeclared"
        : ImplementsVisit ? " : IPyInstance, IPyDeclared, IPyReferences"
        : " : IPyInstance, IPyDeclared";

    bool ImplementsVisit => !isStruct && HandleFields.GetNames(symbol).Count > 0;

    void WriteInstanceMembers()
    {
        code.Line("static PyClass IPyDeclared.Declaration => PyBinding.Class;");
        code.Line("PyClass IPyInstance.PyClass => PyBinding.Class;");
        if (baseClass is null)
        {
            code.Line("PyLink pyLink;");
            code.Line("ref PyLink IPyInstance.PyLink => ref pyLink;");
            code.Line(
                $"public static implicit operator PyValue({symbol.Name} value) => PyValue.Of(PyInstances.ToPython(value));"
            );
        }
        if (ImplementsVisit)
            WriteVisit();
    }

    /// <summary>
    /// Writes the method that visits the Python objects in the fields of the class. The base class visits its own fields.
    /// </summary>
    void WriteVisit()
    {
        bool isBaseVisited = HandleFields.Any(symbol.BaseType);
        string modifiers =
            isBaseVisited ? "protected override"
            : symbol.IsSealed ? "private"
            : "protected virtual";
        code.Line("void IPyReferences.Visit(PyVisitor visitor) => VisitPyReferences(visitor);");
        code.Open($"{modifiers} void VisitPyReferences(PyVisitor visitor)");
        if (isBaseVisited)
            code.Line("base.VisitPyReferences(visitor);");
        foreach (string field in HandleFields.GetNames(symbol))
            code.Line($"visitor.Visit(this.{field});");
        code.Close();
    }

    void WriteBinding()
    {
        string self =
            IsMetaclass ? type.FullName
            : isStruct ? $"PyStructs.GetReference<{type.FullName}>(self)"
            : $"PyInstances.Self<{type.FullName}>(self)";
        string create = isStruct ? self + " = {0}" : "PyInstances.Attach(self, {0})";
        var functions = new FunctionEmitter(
            code,
            self,
            create,
            Name.Substring(Name.LastIndexOf('.') + 1),
            attribute.GetNamedArgument<string>("MismatchMessage")
        );
        var table = new MemberTable();
        var properties = new PropertyEmitter(code, self);

        code.Line("[global::System.ComponentModel.EditorBrowsable(global::System.ComponentModel.EditorBrowsableState.Never)]");
        code.Open($"public {(baseClass is null ? "" : "new ")}static unsafe class PyBinding");
        new SlotEmitter(code, type, self, functions, table).Write();
        var ordinaryFunctions = type.Functions.Where(function => !SlotEmitter.IsSpecial(function)).ToList();
        foreach (ScriptFunction function in ordinaryFunctions)
        {
            functions.Write(function);
            if (!HasNamesake(function))
                table.Add(function, inType: true);
        }
        foreach (ScriptProperty property in type.Properties.Where(property => !property.IsConstant))
        {
            properties.Write(property);
            table.AddProperty(property.Name, property.CanWrite, property.Doc);
        }
        if (attribute.GetNamedArgument<bool>("CreatedByNew"))
            WriteNew(table);
        if (isStruct && type.RawSlots.All(slot => slot.Name != "__dealloc__"))
            WriteDeallocation(table);
        bool hasCompletion = WriteCompletion(ordinaryFunctions);
        code.Line(
            $"public static readonly PyClass Class = new({Literals.QuoteUtf8(Name)}, {Literals.QuoteUtf8(GetDocumentation())},"
        );
        code.Line($"    {GetBaseClass()}, {GetLayout()}, {table}, {(hasCompletion ? "Complete" : "null")}, {GetMetaclass()});");
        code.Close();
    }

    /// <summary>Writes the function that creates the C# object together with the Python object, before __init__ runs.</summary>
    void WriteNew(MemberTable table)
    {
        code.WriteEntryPointAttribute();
        code.Open("static nint New(nint type, nint arguments, nint keywords)");
        code.Line($"try {{ {code.ThreadCheck} return PyInstances.New(type, new {type.FullName}()); }}");
        code.Line("catch (global::System.Exception e) { return PyError.Fail(e); }");
        code.Close();
        table.AddSlot(SlotId.New, "nint, nint, nint, nint", "New");
    }

    void WriteDeallocation(MemberTable table)
    {
        code.WriteEntryPointAttribute();
        code.Line("static void Deallocate(nint self) => PyStructs.Free(self, Class);");
        table.AddSlot(SlotId.Dealloc, "nint, void", "Deallocate");
    }

    /// <summary>
    /// Writes the function that runs when the Python type is complete. Returns false if no such function is needed.
    /// </summary>
    bool WriteCompletion(List<ScriptFunction> ordinaryFunctions)
    {
        var sameNameStatics = ordinaryFunctions.Where(function => function.IsStatic && HasNamesake(function)).ToList();
        var constants = type.Properties.Where(property => property.IsConstant).ToList();
        if (sameNameStatics.Count + constants.Count == 0)
            return false;
        code.Open("static void Complete(BorrowedRef type)");
        foreach (ScriptFunction staticMethod in sameNameStatics)
        {
            ScriptFunction instanceMethod = ordinaryFunctions.First(function =>
                function.Name == staticMethod.Name && !function.IsStatic
            );
            code.Line(
                $"PyHybridMethod.Add(type, {FunctionEmitter.GetDefinition(instanceMethod)}, {FunctionEmitter.GetDefinition(staticMethod)});"
            );
        }
        foreach (ScriptProperty constant in constants)
            code.Line(GetConstantStatement(constant, "type"));
        code.Close();
        return true;
    }

    /// <summary>
    /// Determines whether the type has both an instance method and a static method with the name of this function.
    /// </summary>
    bool HasNamesake(ScriptFunction function) => type.Functions.Count(other => other.Name == function.Name) > 1;

    /// <summary>Returns the statement that sets a constant of a type or module.</summary>
    public static string GetConstantStatement(ScriptProperty constant, string target)
    {
        string value = constant.Member.ContainingType.ToDisplayString(Conversions.FullName) + "." + constant.Member.Name;
        return $"PyModule.Set({target}, {Literals.Quote(constant.Name)}, {constant.Conversion.GetWriteExpression(value)});";
    }

    /// <summary>Returns the documentation of the type, including the parameters of its constructor.</summary>
    string? GetDocumentation()
    {
        string? text = attribute.GetNamedArgument<string>("Doc");
        return type.Functions.FirstOrDefault(function => function.Name == "__init__") is { } constructor
            ? SignatureText.GetDocumentation(constructor, Name.Split('.').Last(), text)
            : text;
    }

    string GetBaseClass() => baseClass is null ? "null" : baseClass.ToDisplayString(Conversions.FullName) + ".PyBinding.Class";

    string GetMetaclass() =>
        attribute.NamedArguments.FirstOrDefault(argument => argument.Key == "Metaclass").Value.Value is INamedTypeSymbol meta
            ? meta.ToDisplayString(Conversions.FullName) + ".PyBinding.Class"
            : "null";

    string GetLayout()
    {
        if (IsMetaclass)
            return "PyLayout.Metaclass";
        if (isStruct)
        {
            bool isTracked = type.RawSlots.Any(slot => slot.Name == "__traverse__");
            return $"PyLayout.Inline(sizeof({type.FullName}), collected: {(isTracked ? "true" : "false")})";
        }
        return $"PyLayout.Object(collected: {(HandleFields.Any(symbol) ? "true" : "false")})";
    }
}
