using Interpreter.CApi;

namespace Interpreter.Runtime;

/// <summary>
/// Where the loaded interpreter keeps its standard library: the modules in Python below one folder, and the compiled ones,
/// which no archive can hold, in another.
/// </summary>
public sealed record PythonInstallation(string Prefix, string Modules)
{
    public string CompiledModules => Path.Combine(Modules, "lib-dynload");

    /// <summary>Where packages are that were installed for this interpreter.</summary>
    public IEnumerable<string> Packages =>
        new[]
        {
            Path.Combine(Modules, "..", "python3", "dist-packages"),
            Path.Combine(Modules, "dist-packages"),
            Path.Combine(Modules, "site-packages"),
        }
            .Select(Path.GetFullPath)
            .Where(Directory.Exists);

    /// <summary>
    /// The installation that the interpreter's shared library belongs to. It lies in one of the folders above the library:
    /// "/usr/lib/x86_64-linux-gnu/libpython3.11.so" goes with "/usr/lib/python3.11".
    /// </summary>
    /// <exception cref="PythonLibraryException">There is none.</exception>
    public static PythonInstallation Find()
    {
        string name = $"python{PythonLibrary.Version}";
        string library = new FileInfo(PythonLibrary.Path) is { LinkTarget: not null } link
            ? link.ResolveLinkTarget(returnFinalTarget: true)!.FullName
            : Path.GetFullPath(PythonLibrary.Path);
        for (var folder = Directory.GetParent(library); folder?.Parent is not null; folder = folder.Parent)
        {
            string modules = Path.Combine(folder.FullName, name);
            if (File.Exists(Path.Combine(modules, "os.py")))
                return new(folder.Parent.FullName, modules);
        }
        throw new PythonLibraryException(
            $"The standard library of {PythonLibrary.Path} is missing: there is no folder {name} near it."
        );
    }
}
