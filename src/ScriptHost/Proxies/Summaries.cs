using System.Reflection;
using System.Runtime.CompilerServices;
using System.Text.RegularExpressions;
using System.Xml.Linq;
using Engine;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// Finds the summaries of exported classes and members for <c>__doc__</c> and <c>help</c>. The compiler writes them to XML files
/// next to the assemblies. The files are read when a script first asks for a summary.
/// </summary>
static partial class Summaries
{
    const BindingFlags DeclaredMembers =
        BindingFlags.Public | BindingFlags.Instance | BindingFlags.Static | BindingFlags.DeclaredOnly;

    /// <summary>The XML comments of all types and members, by key.</summary>
    static readonly Lazy<Dictionary<string, XElement>> comments = new(ReadComments);

    /// <summary>The extension methods by name.</summary>
    static readonly Lazy<ILookup<string, MethodInfo>> extensions = new(() =>
        Features
            .Assemblies.SelectMany(assembly => assembly.GetExportedTypes())
            .Where(type => type.IsDefined(typeof(ExtensionAttribute)))
            .SelectMany(type => type.GetMethods().Where(method => method.IsDefined(typeof(ExtensionAttribute))))
            .ToLookup(method => method.Name)
    );

    /// <summary>Gets whether the XML files with the comments have been read.</summary>
    public static bool AreLoaded => comments.IsValueCreated;

    /// <summary>
    /// Returns the summaries of an exported class and its constructors, or of a member and its overloads. Returns null if there
    /// are none. Without a comment of its own, a class has the summary of its nearest base class, and a member that of the member
    /// it overrides or implements.
    /// </summary>
    /// <param name="member">The name in scripts, or null for the class itself.</param>
    public static string? Find(BorrowedRef pyType, string? member)
    {
        if (ProxyClass.Find(pyType)?.Type is not { } type)
            return null;
        var hierarchy = new List<Type>();
        for (Type? current = type; current is not null; current = current.BaseType)
            hierarchy.Add(current.IsGenericType ? current.GetGenericTypeDefinition() : current);
        // The values of an enum are integers in scripts, which have no documentation themselves.
        IEnumerable<MemberInfo> members =
            member is not null
                ? hierarchy
                    .Concat(type.GetInterfaces())
                    .SelectMany(current => GetMembers(current, Accessor().Replace(member, "")))
            : type.IsEnum ? [type, .. type.GetFields(DeclaredMembers)]
            : [.. hierarchy, .. type.GetConstructors()];
        var summaries =
            from target in members
            let text = FindSummary(target)
            where text is not null
            group type.IsEnum && target is FieldInfo ? $"{target.Name}: {text}" : text by GetSignature(target) into overload
            select overload.First();
        string summary = string.Join('\n', summaries.Distinct());
        return summary.Length > 0 ? summary : null;
    }

    static IEnumerable<MemberInfo> GetMembers(Type type, string name) =>
        type.GetMember(name, DeclaredMembers)
            .Where(member => !member.IsDefined(typeof(NoVAzaviz)))
            .Concat(extensions.Value[name].Where(method => method.GetParameters()[0].ParameterType == type));

    /// <summary>
    /// Returns the summary from the comment of a type or member, or from the comment that it names in inheritdoc.
    /// </summary>
    static string? FindSummary(MemberInfo member)
    {
        var visited = new HashSet<string>();
        string? key = GetKey(member);
        while (key is not null && visited.Add(key) && comments.Value.TryGetValue(key, out XElement? comment))
        {
            if (comment.Element("summary") is { } summary)
                return LineBreak().Replace(GetText(summary), "\n").Trim();
            key = (string?)comment.Element("inheritdoc")?.Attribute("cref") is { } id ? GetKey(id) : null;
        }
        return null;
    }

    /// <summary>Returns the text of a comment with the names of the types, members and parameters to which it refers.</summary>
    static string GetText(XNode node) =>
        node switch
        {
            XText text => text.Value,
            XElement { IsEmpty: true, FirstAttribute: { } reference } => GetShortName(reference.Value),
            XElement element => string.Concat(element.Nodes().Select(GetText)),
            _ => "",
        };

    /// <summary>
    /// Returns the short name for a documentation ID: "Type" for a type and "Type.Member" for a member. Other strings are
    /// returned unchanged.
    /// </summary>
    static string GetShortName(string id)
    {
        if (!id.Contains(':'))
            return id;
        string[] names = Arity().Replace(id[2..].Split('(')[0], "").Split('.');
        return string.Join('.', names.TakeLast(id[0] == 'T' ? 1 : 2));
    }

    static Dictionary<string, XElement> ReadComments()
    {
        var members = new Dictionary<string, XElement>();
        foreach (string file in Directory.EnumerateFiles(AppContext.BaseDirectory, "*.xml"))
        foreach (XElement member in XDocument.Load(file, LoadOptions.PreserveWhitespace).Descendants("member"))
            members[GetKey((string)member.Attribute("name")!)] = member;
        return members;
    }

    /// <summary>
    /// Returns the key for the ID of a comment, such as "M:Engine.Light.Find(System.String)". IDs and reflection write nested and
    /// generic types differently, so keys contain neither their punctuation nor type parameters.
    /// </summary>
    static string GetKey(string id) => Punctuation().Replace(id[2..], "");

    static string GetKey(MemberInfo member) =>
        GetKey("T:" + (member as Type ?? member.DeclaringType!).ToString().Split('[')[0]) + GetSignature(member);

    /// <summary>Returns the part of a member's key that follows the declaring type, or an empty string for a type.</summary>
    static string GetSignature(MemberInfo member)
    {
        if (member is Type)
            return "";
        var parameters =
            from parameter in (member as MethodBase)?.GetParameters() ?? []
            select parameter.ParameterType.IsGenericParameter ? null : parameter.ParameterType;
        return GetKey($"M:{member.Name}({string.Join(',', parameters)})");
    }

    /// <summary>
    /// Matches the prefix of the functions through which scripts access static properties and events, such as "get_".
    /// </summary>
    [GeneratedRegex("^(get|set|add|remove)_")]
    private static partial Regex Accessor();

    [GeneratedRegex(@"`+\d+")]
    private static partial Regex Arity();

    /// <summary>Matches everything except names, commas, the brackets of arrays and the arity of the declaring type.</summary>
    [GeneratedRegex(@"`\d+(?=\[)|(?<!\w)`+\d+|\[(?!\])|(?<!\[)\]|[^\w,\[\]]")]
    private static partial Regex Punctuation();

    [GeneratedRegex(@"\s*\n\s*")]
    private static partial Regex LineBreak();
}
