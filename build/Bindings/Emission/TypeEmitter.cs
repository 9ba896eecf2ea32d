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
    readonly INamedTypeSymbol? parent;
    readonly bool isStruct;

    TypeEmitter(BoundType type, AttributeData attribute)
    {
        (this.type, this.attribute, symbol) = (type, attribute, type.Symbol);
        isStruct = symbol.TypeKind == TypeKind.Struct;
        code.ReadThreads(attribute);
        for (parent = symbol.BaseType; parent is not null; parent = parent.BaseType)
            if (Attributes.Find(parent, Attributes.Type) is not null)
                break;
    }

    /// <summary>
    /// Gets whether the type is a metaclass, which is declared as a static class. Its methods receive the class on which they
    /// are called.
    /// </summary>
    bool IsMetaclass => symbol.IsStatic;

    string Name => attribute.Name();

    public static string Write(BoundType type, AttributeData attribute)
    {
        var emitter = new TypeEmitter(type, attribute);
        int depth = Enclosure.Open(emitter.code, type.Symbol, emitter.Interfaces());
        if (!emitter.isStruct && !emitter.IsMetaclass)
            emitter.WriteInstanceMembers();
        else if (!emitter.IsMetaclass)
            emitter.code.Line("static PyClass IPyDeclared.Declaration => PyBinding.Class;");
        emitter.WriteBinding();
        Enclosure.Close(emitter.code, depth);
        return emitter.code.ToString();
    }

    string Interfaces() =>
        IsMetaclass ? ""
        : isStruct ? " : IPyDeclared"
        : WritesVisit ? " : IPyInstance, IPyDeclared, IPyReferences"
        : " : IPyInstance, IPyDeclared";

    bool WritesVisit => !isStruct && References.Of(symbol).Count > 0;

    void WriteInstanceMembers()
    {
        code.Line("static PyClass IPyDeclared.Declaration => PyBinding.Class;");
        code.Line("PyClass IPyInstance.PyClass => PyBinding.Class;");
        if (parent is null)
        {
            code.Line("PyLink pyLink;");
            code.Line("ref PyLink IPyInstance.PyLink => ref pyLink;");
            code.Line(
                $"public static implicit operator PyValue({symbol.Name} value) => PyValue.Of(PyInstances.ToPython(value));"
            );
        }
        if (WritesVisit)
            WriteVisit();
    }

    /// <summary>
    /// Writes the method that visits the Python objects in the fields of the class. The base class visits its own fields.
    /// </summary>
    void WriteVisit()
    {
        bool baseVisits = References.Any(symbol.BaseType);
        string modifiers =
            baseVisits ? "protected override"
            : symbol.IsSealed ? "private"
            : "protected virtual";
        code.Line("void IPyReferences.Visit(PyVisitor visitor) => VisitPyReferences(visitor);");
        code.Open($"{modifiers} void VisitPyReferences(PyVisitor visitor)");
        if (baseVisits)
            code.Line("base.VisitPyReferences(visitor);");
        foreach (string field in References.Of(symbol))
            code.Line($"visitor.Visit(this.{field});");
        code.Close();
    }

    void WriteBinding()
    {
        string self =
            IsMetaclass ? type.FullName
            : isStruct ? $"PyStructs.Fields<{type.FullName}>(self)"
            : $"PyInstances.Self<{type.FullName}>(self)";
        string create = isStruct ? self + " = {0}" : "PyInstances.Attach(self, {0})";
        var functions = new FunctionEmitter(
            code,
            self,
            create,
            Name.Substring(Name.LastIndexOf('.') + 1),
            attribute.Named<string>("Misfit")
        );
        var table = new MemberTable();
        var properties = new PropertyEmitter(code, self);

        code.Line("[global::System.ComponentModel.EditorBrowsable(global::System.ComponentModel.EditorBrowsableState.Never)]");
        code.Open($"public {(parent is null ? "" : "new ")}static unsafe class PyBinding");
        new SlotEmitter(code, type, self, functions, table).Write();
        var ordinary = type.Functions.Where(function => !SlotEmitter.IsSpecial(function)).ToList();
        foreach (Function function in ordinary)
        {
            functions.Write(function);
            if (!HasTwin(function))
                table.Add(function, inType: true);
        }
        foreach (Property property in type.Properties.Where(property => !property.IsConstant))
        {
            properties.Write(property);
            table.AddProperty(property.Name, property.CanWrite, property.Doc);
        }
        if (attribute.Named<bool>("MadeByNew"))
            WriteNew(table);
        if (isStruct && type.RawSlots.All(slot => slot.Name != "__dealloc__"))
            WriteDeallocation(table);
        bool hasMore = WriteCompletion(ordinary);
        code.Line($"public static readonly PyClass Class = new({Text.Utf8(Name)}, {Text.Utf8(Doc())},");
        code.Line($"    {ParentClass()}, {Storage()}, {table}, {(hasMore ? "Complete" : "null")}, {Metaclass()});");
        code.Close();
    }

    /// <summary>Writes the function that creates the C# object together with the Python object, before __init__ runs.</summary>
    void WriteNew(MemberTable table)
    {
        code.MarkEntry();
        code.Open("static nint New(nint type, nint arguments, nint keywords)");
        code.Line($"try {{ {code.ThreadCheck} return PyInstances.New(type, new {type.FullName}()); }}");
        code.Line("catch (global::System.Exception e) { return PyError.Fail(e); }");
        code.Close();
        table.AddSlot(SlotId.New, "nint, nint, nint, nint", "New");
    }

    void WriteDeallocation(MemberTable table)
    {
        code.MarkEntry();
        code.Line("static void Deallocate(nint self) => PyStructs.Free(self, Class);");
        table.AddSlot(SlotId.Dealloc, "nint, void", "Deallocate");
    }

    /// <summary>Writes the code that requires the finished Python type. Returns false if there is none.</summary>
    bool WriteCompletion(List<Function> ordinary)
    {
        var twins = ordinary.Where(function => function.IsStatic && HasTwin(function)).ToList();
        var constants = type.Properties.Where(property => property.IsConstant).ToList();
        if (twins.Count + constants.Count == 0)
            return false;
        code.Open("static void Complete(BorrowedRef type)");
        foreach (Function shared in twins)
        {
            Function method = ordinary.First(function => function.Name == shared.Name && !function.IsStatic);
            code.Line($"PyTwinMethod.Add(type, {FunctionEmitter.Definition(method)}, {FunctionEmitter.Definition(shared)});");
        }
        foreach (Property constant in constants)
            code.Line(Constant(constant, "type"));
        code.Close();
        return true;
    }

    /// <summary>Determines whether an instance method and a static method have the same name.</summary>
    bool HasTwin(Function function) => type.Functions.Count(other => other.Name == function.Name) > 1;

    /// <summary>Returns the statement that sets a constant of a type or module.</summary>
    public static string Constant(Property constant, string target)
    {
        string value = constant.Member.ContainingType.ToDisplayString(Conversions.FullName) + "." + constant.Member.Name;
        return $"PyModule.Set({target}, {Text.Literal(constant.Name)}, {constant.Conversion.WriteFrom(value)});";
    }

    /// <summary>Returns the documentation of the type, including the parameters of its constructor.</summary>
    string? Doc()
    {
        string? text = attribute.Named<string>("Doc");
        return type.Functions.FirstOrDefault(function => function.Name == "__init__") is { } constructor
            ? Forms.Doc(constructor, Name.Split('.').Last(), text)
            : text;
    }

    string ParentClass() => parent is null ? "null" : parent.ToDisplayString(Conversions.FullName) + ".PyBinding.Class";

    string Metaclass() =>
        attribute.NamedArguments.FirstOrDefault(argument => argument.Key == "Metaclass").Value.Value is INamedTypeSymbol meta
            ? meta.ToDisplayString(Conversions.FullName) + ".PyBinding.Class"
            : "null";

    string Storage()
    {
        if (IsMetaclass)
            return "PyStorage.Metaclass";
        if (isStruct)
        {
            bool collected = type.RawSlots.Any(slot => slot.Name == "__traverse__");
            return $"PyStorage.Inline(sizeof({type.FullName}), collected: {(collected ? "true" : "false")})";
        }
        return $"PyStorage.Object(collected: {(References.Any(symbol) ? "true" : "false")})";
    }
}
