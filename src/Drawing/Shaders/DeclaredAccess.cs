using System.Text.RegularExpressions;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// Parses GLSL declarations to determine which buffers and images a program only reads or only writes, because OpenGL does not
/// provide this information.
/// </summary>
sealed partial class DeclaredAccess
{
    readonly Dictionary<string, BufferAccessARB> accessByName = [];

    public DeclaredAccess(string[] sources)
    {
        foreach (string source in sources)
        foreach (Match match in Declaration().Matches(source))
        {
            var words = source.AsSpan(0, match.Index);
            words = words[(words.LastIndexOfAny('\n', ';') + 1)..];
            accessByName[match.Groups[1].Value] =
                words.Contains("readonly", StringComparison.Ordinal) ? BufferAccessARB.ReadOnly
                : words.Contains("writeonly", StringComparison.Ordinal) ? BufferAccessARB.WriteOnly
                : BufferAccessARB.ReadWrite;
        }
    }

    public BufferAccessARB GetAccess(string name) => accessByName.GetValueOrDefault(name, BufferAccessARB.ReadWrite);

    [GeneratedRegex(@"\b(?:buffer|[iu]?image(?:1D|2D|3D|Cube)\w*)\s+(\w+)")]
    private static partial Regex Declaration();
}
