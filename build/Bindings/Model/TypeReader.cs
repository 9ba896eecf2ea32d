/*
 * Turns one C# class symbol into a BoundType, the model that the emitters write code from. The
 * static Read creates a reader, walks the members that carry the member attribute and sends each
 * to a branch by its symbol kind. Methods pass through ReadMethod, which returns an Overload or
 * null, and overloads with the same name collect in one ScriptFunction. A member that cannot be
 * converted does not stop the run: Report adds a diagnostic to the same BoundType, so a caller
 * must look at its Diagnostics before it uses the rest.
 */
using Microsoft.CodeAnalysis;

namespace Bindings.Model;

/// <summary>Reads the marked members of a C# type, and reports members that cannot be converted.</summary>
sealed class TypeReader
{
    /// <summary>
    /// A method with 16 parameters passes and one with 17 is reported. A skipped receiver does not
    /// count.
    /// </summary>
    const int MaxParameters = 16;

    readonly Conversions conversions;
    readonly bool snakeCase;
    readonly BoundType type;

    /// <summary>
    /// Whether the type declares one error text for wrong arguments of all methods. The methods then accept no keyword
    /// arguments.
    /// </summary>
    readonly bool hasMismatchMessage;

    TypeReader(INamedTypeSymbol symbol, Conversions conversions, bool snakeCase) =>
        (type, this.conversions, this.snakeCase, hasMismatchMessage) = (
            new(symbol),
            conversions,
            snakeCase,
            Attributes.Find(symbol, Attributes.Type)?.GetNamedArgument<string>("MismatchMessage") is not null
        );

    public static BoundType Read(INamedTypeSymbol symbol, Conversions conversions, bool snakeCase)
    {
        var reader = new TypeReader(symbol, conversions, snakeCase);
        // GetMembers returns the members declared in the class itself, so marked members of a base
        // class are not read here.
        foreach (ISymbol member in symbol.GetMembers())
            if (Attributes.Find(member, Attributes.Member) is { } attribute)
                reader.Read(member, attribute);
        return reader.type;
    }

    void Read(ISymbol member, AttributeData attribute)
    {
        switch (member)
        {
            // This case must stay before the general method case, which would otherwise take the
            // method and try to convert its parameters. A raw slot is stored as it is, without any
            // check of its signature.
            case IMethodSymbol method when Attributes.Find(method, Attributes.UnmanagedCallersOnly) is not null:
                type.RawSlots.Add((attribute.GetScriptName(), method));
                break;
            case IMethodSymbol method:
                ReadFunction(method, attribute);
                break;
            // A property with a special name is exported as a function through its getter. The
            // case must precede the general property case, which matches the same symbols.
            case IPropertySymbol { GetMethod: { } getter } when IsSpecial(attribute):
                ReadFunction(getter, attribute);
                break;
            case IPropertySymbol property:
                // A setter that is less accessible than its property is not exported.
                bool canWrite =
                    property.SetMethod is { IsInitOnly: false } setter
                    && setter.DeclaredAccessibility == property.DeclaredAccessibility;
                ReadProperty(property, property.Type, canWrite, attribute);
                break;
            case IFieldSymbol field:
                ReadProperty(field, field.Type, !field.IsReadOnly && !field.IsConst, attribute);
                break;
        }
    }

    /// <summary>Determines whether a property implements a special method such as "__len__".</summary>
    static bool IsSpecial(AttributeData attribute) =>
        attribute.ConstructorArguments.FirstOrDefault().Value is string name && SpecialMethods.Find(name) is not null;

    void ReadFunction(IMethodSymbol method, AttributeData attribute)
    {
        // A constructor is "__init__" whatever its attribute says. An operator takes its special
        // name only if the attribute gives no name, so an explicit name wins and goes through
        // Naming.GetName like that of any other method.
        string name =
            method.MethodKind == MethodKind.Constructor ? "__init__"
            : attribute.ConstructorArguments.FirstOrDefault().Value is null
            && SpecialMethods.FindOperator(method.Name) is { } special
                ? special.Method
            : Naming.GetName(method, attribute, snakeCase);
        // ReadMethod has already reported the reason. Returning before GetOrAddFunction keeps a
        // function without overloads out of the model.
        if (ReadMethod(method) is not { } overload)
            return;
        ScriptFunction function = type.GetOrAddFunction(name, method.IsStatic && !overload.HasReceiver);
        function.Overloads.Add(overload);
        // The overloads share one function, so the first one that supplies a text sets it, and
        // later texts are ignored.
        function.Doc ??= attribute.GetNamedArgument<string>("Doc");
        function.MismatchMessage ??= attribute.GetNamedArgument<string>("MismatchMessage");
        function.WrongObjectMessage ??= attribute.GetNamedArgument<string>("WrongObjectMessage");
        // One overload is enough to make the whole function positional-only. This must follow the
        // assignment of MismatchMessage, or a message given by this overload would not count.
        function.IsPositionalOnly |=
            attribute.GetNamedArgument<bool>("PositionalOnly") || function.MismatchMessage is not null || hasMismatchMessage;
    }

    void ReadProperty(ISymbol member, ITypeSymbol memberType, bool canWrite, AttributeData attribute)
    {
        if (conversions.Find(memberType) is not { } conversion)
        {
            Report(Diagnostics.NotConvertible, member, "value", member.Name, memberType.ToDisplayString());
            return;
        }
        string name = Naming.GetName(member, attribute, snakeCase);
        type.Properties.Add(
            new(name, member, conversion, canWrite, isConstant: member.IsStatic)
            {
                Doc = attribute.GetNamedArgument<string>("Doc"),
                MismatchMessage = attribute.GetNamedArgument<string>("MismatchMessage"),
            }
        );
    }

    Overload? ReadMethod(IMethodSymbol method)
    {
        var parameters = new List<Parameter>();
        // The methods of a metaclass receive the class on which they are called.
        bool takesReceiver =
            method.ContainingType.IsStatic && Attributes.Find(method.ContainingType, Attributes.Type) is not null;
        // With a receiver, a method (cls, x) yields the single parameter x. HasReceiver on the
        // overload records that the first argument was left out.
        foreach (IParameterSymbol parameter in method.Parameters.Skip(takesReceiver ? 1 : 0))
        {
            bool takesAll = parameter.Type.ToDisplayString() == Attributes.Namespace + ".PyArguments";
            Conversion? conversion = takesAll ? null : conversions.Find(parameter.Type);
            // A missing conversion and one that can write but not read are both rejected. A
            // PyArguments parameter is accepted with a null conversion, so code that uses the
            // model must expect null there.
            if (conversion?.Read is null && !takesAll)
            {
                Report(
                    Diagnostics.NotConvertible,
                    method,
                    $"parameter {parameter.Name}",
                    method.Name,
                    parameter.Type.ToDisplayString()
                );
                return null;
            }
            string name = Naming.GetName(parameter, Attributes.Find(parameter, Attributes.Member), snakeCase);
            parameters.Add(new(name, conversion, DefaultValues.GetExpression(parameter), parameter.RefKind == RefKind.Ref));
        }
        // The overload is still returned after this report. ModuleGenerator.Write emits no code
        // for a type with diagnostics, so the emitters do not receive it.
        if (parameters.Count > MaxParameters)
            Report(Diagnostics.TooManyParameters, method, method.Name);
        // A null result stands for a method that returns nothing.
        if (method.ReturnsVoid || method.MethodKind == MethodKind.Constructor)
            return new(method, parameters, null) { HasReceiver = takesReceiver };
        if (conversions.Find(method.ReturnType) is { } result)
            return new(method, parameters, result) { HasReceiver = takesReceiver };
        Report(Diagnostics.NotConvertible, method, "result", method.Name, method.ReturnType.ToDisplayString());
        return null;
    }

    void Report(DiagnosticDescriptor descriptor, ISymbol member, params object[] arguments) =>
        type.Diagnostics.Add(Diagnostic.Create(descriptor, member.Locations.FirstOrDefault(), arguments));
}
