using Interpreter.CApi;

namespace Interpreter.Runtime;

/// <summary>
/// The location of the interpreter's standard library. Extension modules are in a separate directory, because they cannot be
/// loaded from an archive.
/// </summary>
public sealed record PythonInstallation(string Prefix, string Modules)
{
    public string CompiledModules => Path.Combine(Modules, "lib-dynload");

    /// <summary>Gets the existing directories for installed packages.</summary>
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
    /// Finds the installation of the loaded library in one of its parent directories:
    /// "/usr/lib/x86_64-linux-gnu/libpython3.11.so" belongs to "/usr/lib/python3.11".
    /// </summary>
    /// <exception cref="PythonLibraryException">The installation was not found.</exception>
    public static PythonInstallation Find()
    {
        string name = $"python{PythonLibrary.Version}";
        string library = new FileInfo(PythonLibrary.Path) is { LinkTarget: not null } link
            ? link.ResolveLinkTarget(returnFinalTarget: true)!.FullName
            : Path.GetFullPath(PythonLibrary.Path);
        for (var directory = Directory.GetParent(library); directory?.Parent is not null; directory = directory.Parent)
        {
            string modules = Path.Combine(directory.FullName, name);
            if (File.Exists(Path.Combine(modules, "os.py")))
                return new(directory.Parent.FullName, modules);
        }
        throw new PythonLibraryException(
            $"The standard library of {PythonLibrary.Path} was not found: no parent directory contains {name}."
        );
    }
}
