using System.Reflection;
using System.Text.Json;

namespace Engine;

/// <summary>
/// Registers a class that the engine finds by its base class or interface, such as a format of asset files. Write the attribute
/// in the file of that class: adding or removing the file then adds or removes the feature. Components and settings do not need
/// the attribute, because files refer to them by name.
/// </summary>
/// <example><code>[assembly: Feature(typeof(MeshFormat))]</code></example>
[AttributeUsage(AttributeTargets.Assembly, AllowMultiple = true)]
public sealed class FeatureAttribute(Type type) : Attribute
{
    public Type Type => type;
}

/// <summary>Finds the classes that the projects of the program register with <see cref="FeatureAttribute"/>.</summary>
public static class Features
{
    /// <summary>Gets the assemblies of all projects of the program, including those that have not been used yet.</summary>
    public static Assembly[] Assemblies { get; } = [.. ReadProjectNames().Select(Assembly.Load)];

    static readonly Type[] types =
    [
        .. Assemblies.SelectMany(assembly => assembly.GetCustomAttributes<FeatureAttribute>()).Select(feature => feature.Type),
    ];

    /// <summary>Creates an instance of each registered class that is assignable to the type.</summary>
    public static T[] All<T>()
        where T : class =>
        [.. types.Where(type => type.IsAssignableTo(typeof(T))).Select(type => (T)Activator.CreateInstance(type)!)];

    /// <summary>
    /// Returns the names of the projects from the .deps.json file that the build writes next to the program. The file
    /// distinguishes projects from packages.
    /// </summary>
    static List<string> ReadProjectNames()
    {
        // The file names are separated by semicolons, but the path of the program's folder may also contain semicolons.
        const string Suffix = ".deps.json";
        string files = (string?)AppContext.GetData("APP_CONTEXT_DEPS_FILES") ?? "";
        string dependenciesFile = files[files.IndexOf(AppContext.BaseDirectory, StringComparison.Ordinal)..];
        dependenciesFile = dependenciesFile[
            ..(dependenciesFile.IndexOf(Suffix, AppContext.BaseDirectory.Length, StringComparison.Ordinal) + Suffix.Length)
        ];
        using var document = JsonDocument.Parse(File.ReadAllBytes(dependenciesFile));
        var names = new List<string>();
        foreach (JsonProperty library in document.RootElement.GetProperty("libraries").EnumerateObject())
            if (library.Value.GetProperty("type").ValueEquals("project"))
                names.Add(library.Name.Split('/')[0]);
        return names;
    }
}
