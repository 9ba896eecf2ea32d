using System.Reflection;
using System.Text.Json;

namespace Engine;

/// <summary>
/// Makes a class known that nobody names, such as a format of asset files. It stands in the file of that class, so that a
/// feature is there because its file is. What files name, as components and settings, needs no such line.
/// </summary>
/// <example><code>[assembly: Feature(typeof(MeshFormat))]</code></example>
[AttributeUsage(AttributeTargets.Assembly, AllowMultiple = true)]
public sealed class FeatureAttribute(Type type) : Attribute
{
    public Type Type => type;
}

/// <summary>What the projects of this program add to the engine.</summary>
public static class Features
{
    /// <summary>One assembly for each project that the program is made of, those included that nothing has used yet.</summary>
    public static Assembly[] Assemblies { get; } = [.. ProjectNames().Select(Assembly.Load)];

    static readonly Type[] types =
    [
        .. Assemblies.SelectMany(assembly => assembly.GetCustomAttributes<FeatureAttribute>()).Select(feature => feature.Type),
    ];

    /// <summary>A new object of each feature of one kind.</summary>
    public static T[] All<T>()
        where T : class =>
        [.. types.Where(type => type.IsAssignableTo(typeof(T))).Select(type => (T)Activator.CreateInstance(type)!)];

    /// <summary>The build lists the program's parts in a file beside it, and tells projects from packages.</summary>
    static List<string> ProjectNames()
    {
        // Semicolons stand between the files, but the folder of the program may have some in its name, too.
        const string Ending = ".deps.json";
        string files = (string?)AppContext.GetData("APP_CONTEXT_DEPS_FILES") ?? "";
        string own = files[files.IndexOf(AppContext.BaseDirectory, StringComparison.Ordinal)..];
        own = own[..(own.IndexOf(Ending, AppContext.BaseDirectory.Length, StringComparison.Ordinal) + Ending.Length)];
        using var parts = JsonDocument.Parse(File.ReadAllBytes(own));
        var names = new List<string>();
        foreach (JsonProperty part in parts.RootElement.GetProperty("libraries").EnumerateObject())
            if (part.Value.GetProperty("type").ValueEquals("project"))
                names.Add(part.Name.Split('/')[0]);
        return names;
    }
}
