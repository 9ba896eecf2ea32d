using Bindings.Model;
using Microsoft.CodeAnalysis;

namespace Bindings.Emission;

/// <summary>Writes the generated part of a static class with [PyModule]: its functions and the PyModule to install.</summary>
static class ModuleEmitter
{
    public static string Write(BoundType module, AttributeData attribute)
    {
        var code = new CodeWriter();
        code.ReadThreadOption(attribute);
        int depth = FileStructure.Open(code, module.Symbol, "");
        string name = Literals.QuoteUtf8(attribute.GetScriptName()),
            doc = Literals.QuoteUtf8(attribute.GetNamedArgument<string>("Doc"));
        ScriptFunction? initializer = module.Functions.FirstOrDefault(function => function.Name == "__init__");
        var functions = module.Functions.Where(function => function != initializer).ToList();
        var table = new MemberTable();
        foreach (ScriptFunction function in functions)
            table.Add(function, inType: false);
        code.Line("/// <summary>Gets the module for the interpreter. Install it before the interpreter starts.</summary>");
        code.Line($"public static PyModule Module {{ get; }} = PyBinding.Describe({name}, {doc});");
        code.Open("static unsafe partial class PyBinding");
        code.Line("public static PyModule Describe(ReadOnlySpan<byte> name, ReadOnlySpan<byte> doc) =>");
        code.Line($"    new(name, doc, &Import, {table}, Complete, Children());");
        code.WriteEntryPointAttribute();
        code.Line("static nint Import() => Module.Import();");
        code.Line("private static partial PyModule[] Children();");
        code.Line("static partial void AddTypes(BorrowedRef module);");

        var emitter = new FunctionEmitter(code, module.FullName, "", "", null);
        foreach (ScriptFunction function in functions)
            emitter.Write(function);

        code.Open("static void Complete(BorrowedRef module)");
        code.Line("AddTypes(module);");
        foreach (ScriptProperty constant in module.Properties)
            code.Line(TypeEmitter.GetConstantStatement(constant, "module"));
        if (initializer is not null)
        {
            code.Line("BorrowedRef* a = &module;");
            code.Line(CallExpressions.Call(initializer.Overloads[0], "", "a") + ";");
        }
        code.Close();
        code.Close();
        FileStructure.Close(code, depth);
        return code.ToString();
    }

    /// <summary>Writes the part of a module that depends on the types and submodules of the whole assembly.</summary>
    public static string WriteChildren(
        ModuleDeclaration module,
        IEnumerable<ModuleDeclaration> all,
        IEnumerable<TypeDeclaration> types
    )
    {
        var code = new CodeWriter();
        FileStructure.WriteHeader(code);
        if (GetParentName(module.Name) == "")
            code.Line($"[assembly: ModuleClass(typeof({module.FullName}))]");
        if (module.Namespace.Length > 0)
            code.Line($"namespace {module.Namespace};");
        code.Open($"partial class {module.ClassName}");
        code.Open("static unsafe partial class PyBinding");
        var children = all.Where(child => GetParentName(child.Name) == module.Name).Select(child => $"{child.FullName}.Module");
        code.Line($"private static partial PyModule[] Children() => [{string.Join(", ", children)}];");
        code.Open("static partial void AddTypes(BorrowedRef module)");
        foreach (TypeDeclaration type in types.Where(type => GetParentName(type.Name) == module.Name))
            WriteType(code, "module", type, types);
        code.Close();
        code.Close();
        code.Close();
        return code.ToString();
    }

    /// <summary>
    /// Writes the code that sets a type as an attribute of its module, and nested types as attributes of their outer type.
    /// </summary>
    static void WriteType(CodeWriter code, string target, TypeDeclaration type, IEnumerable<TypeDeclaration> all)
    {
        string name = type.Name.Substring(type.Name.LastIndexOf('.') + 1);
        code.Line($"PyModule.Set({target}, {Literals.Quote(name)}, {type.TypeExpression});");
        foreach (TypeDeclaration nested in all.Where(nested => GetParentName(nested.Name) == type.Name))
            WriteType(code, type.TypeExpression, nested, all);
    }

    static string GetParentName(string name) => name.Contains('.') ? name.Substring(0, name.LastIndexOf('.')) : "";
}

/// <summary>The name of a module in scripts, and its C# class.</summary>
readonly record struct ModuleDeclaration(string Name, string Namespace, string ClassName, string FullName);

/// <summary>The name of a type in scripts, and the expression that returns its Python type.</summary>
readonly record struct TypeDeclaration(string Name, string TypeExpression);
