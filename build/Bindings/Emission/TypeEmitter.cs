using Bindings.Model;
using Microsoft.CodeAnalysis;

namespace Bindings.Emission;

/// <summary>
/// Writes the other half of a class or struct with a [PyType]: the nested class PyBinding with the functions that the
/// interpreter calls and the PyClass that describes the type.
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

    /// <summary>A static class is a metaclass: its methods get the class they are called on.</summary>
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

    bool WritesVisit => !isStruct && !References.VisitsByHand(symbol) && References.Of(symbol).Count > 0;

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

    /// <summary>Each class visits its own fields and leaves the others to its base.</summary>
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
        var slots = new SlotEmitter(code, type, self, functions);
        var properties = new PropertyEmitter(code, self);

        code.Open($"internal {(parent is null ? "" : "new ")}static unsafe class PyBinding");
        code.Line($"public static readonly PyClass Class = new({Text.Utf8(Name)}, {Text.Utf8(attribute.Named<string>("Doc"))},");
        code.Line($"    {ParentClass()}, {Storage()}, Declare, Complete, {Metaclass()});");
        slots.Write();
        var ordinary = type.Functions.Where(function => !SlotEmitter.IsSpecial(function)).ToList();
        foreach (Function function in ordinary)
            functions.Write(function);
        var instance = type.Properties.Where(property => !property.IsConstant).ToList();
        foreach (Property property in instance)
            properties.Write(property);

        if (attribute.Named<bool>("MadeByNew"))
        {
            code.Line("[UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]");
            code.Open("static nint New(nint type, nint arguments, nint keywords)");
            code.Line($"try {{ {code.ThreadCheck} return PyInstances.New(type, new {type.FullName}()); }}");
            code.Line("catch (Exception e) { return PyError.Fail(e); }");
            code.Close();
        }
        bool freesPlainFields = isStruct && type.RawSlots.All(slot => slot.Name != "__dealloc__");
        if (freesPlainFields)
        {
            code.Line("[UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]");
            code.Line("static void Deallocate(nint self) => PyStructs.Free(self, Class);");
        }
        code.Open("static void Declare(PyMembers members)");
        if (freesPlainFields)
            code.Line("members.Slot(SlotId.Dealloc, (delegate* unmanaged[Cdecl]<nint, void>)&Deallocate);");
        if (!IsMetaclass)
            code.Line($"members.Creation({Creation()});");
        foreach (string registration in slots.Registrations)
            code.Line(registration);
        foreach (Function function in ordinary.Where(function => !HasTwin(function)))
            code.Line(FunctionEmitter.Registration(function, inType: true));
        foreach (Property property in instance)
            code.Line(PropertyEmitter.Registration(property));
        code.Close();

        code.Open("static void Complete(BorrowedRef type)");
        foreach (Function shared in ordinary.Where(function => function.IsStatic && HasTwin(function)))
        {
            Function method = ordinary.First(function => function.Name == shared.Name && !function.IsStatic);
            code.Line($"PyTwinMethod.Add(type, {FunctionEmitter.Definition(method)}, {FunctionEmitter.Definition(shared)});");
        }
        foreach (Property constant in type.Properties.Where(property => property.IsConstant))
            code.Line(Constant(constant, "type"));
        code.Close();
        code.Close();
    }

    /// <summary>Whether one name is an instance method and a static one at once.</summary>
    bool HasTwin(Function function) => type.Functions.Count(other => other.Name == function.Name) > 1;

    /// <summary>The statement that sets a constant of a type or module.</summary>
    public static string Constant(Property constant, string target)
    {
        string value = constant.Member.ContainingType.ToDisplayString(Conversions.FullName) + "." + constant.Member.Name;
        return $"PyModule.Set({target}, {Text.Literal(constant.Name)}, {constant.Conversion.WriteFrom(value)});";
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

    /// <summary>How scripts make instances: not at all, by the constructor that __init__ runs, or already in __new__.</summary>
    string Creation()
    {
        if (attribute.Named<bool>("MadeByNew"))
            return "&New";
        return type.Functions.Any(function => function.Name == "__init__") ? "possible: true" : "possible: false";
    }
}
