/*
 * Sorts the lines of a compute shader into a common part and one part for each kernel. Parse reads
 * the directives in order while a local variable points to the list that receives plain lines. It
 * starts at Common and moves to a new list at each kernel directive, so code above the first
 * kernel is common.
 */
namespace Engine.Rendering;

/// <summary>A parsed file of compute kernels.</summary>
sealed class ComputeText
{
    public sealed record Kernel(string Name, string LocalSize, List<SourceLine> Lines);

    public KeywordList Keywords { get; } = new();

    /// <summary>Gets the lines that all kernels share.</summary>
    public List<SourceLine> Common { get; } = [];
    public List<Kernel> Kernels { get; } = [];

    public static ComputeText Parse(string file, IEnumerable<SourceLine> lines)
    {
        var shader = new ComputeText();
        var code = shader.Common;
        foreach (Directives.Item item in Directives.Read(lines))
        {
            switch (item.Directive)
            {
                case null:
                    code.Add(item.Line);
                    break;
                // Keyword directives leave the current list unchanged and apply to the whole file,
                // even when they stand below a kernel.
                case "keywords":
                    shader.Keywords.AddKeywords(item.Line, item.Words);
                    break;
                case "switches":
                    shader.Keywords.AddSwitches(item.Line, item.Words);
                    break;
                case "kernel":
                    if (item.Words is not [var name, var x, var y, var z])
                        throw item.Line.Fault("A kernel needs a name and three group sizes.");
                    string size = $"layout(local_size_x = {x}, local_size_y = {y}, local_size_z = {z}) in;\n";
                    shader.Kernels.Add(new(name, size, code = []));
                    break;
                default:
                    throw item.Line.Fault($"Unknown directive \"@{item.Directive}\".");
            }
        }
        return shader.Kernels.Count > 0 ? shader : throw new ShaderException(file, 1, "The file has no kernel.");
    }
}
