/*
 * Splits a compute shader into the GLSL that its kernels share and the GLSL of each single kernel.
 * Parse walks the directives once, with includes already expanded, and appends plain lines to
 * whichever list is the current target. ComputeShader then builds one ComputeKernel from each
 * entry in Kernels.
 */
namespace Engine.Rendering;

/// <summary>A parsed file of compute kernels.</summary>
sealed class ComputeSource
{
    public sealed record Kernel(string Name, string LocalSize, List<SourceLine> Lines);

    public KeywordList Keywords { get; } = new();

    /// <summary>Gets the lines that all kernels share.</summary>
    public List<SourceLine> SharedLines { get; } = [];
    public List<Kernel> Kernels { get; } = [];

    public static ComputeSource Parse(string file, IEnumerable<SourceLine> lines)
    {
        var shader = new ComputeSource();
        var target = shader.SharedLines;
        foreach (Directives.Item item in Directives.Read(lines))
        {
            switch (item.Directive)
            {
                case null:
                    target.Add(item.Line);
                    break;
                case "keywords":
                    shader.Keywords.AddKeywords(item.Line, item.GetArgumentWords);
                    break;
                case "switches":
                    shader.Keywords.AddSwitches(item.Line, item.GetArgumentWords);
                    break;
                case "kernel":
                    if (item.GetArgumentWords is not [var name, var x, var y, var z])
                        throw item.Line.Error("A kernel needs a name and three group sizes.");
                    string size = $"layout(local_size_x = {x}, local_size_y = {y}, local_size_z = {z}) in;\n";
                    shader.Kernels.Add(new(name, size, target = []));
                    break;
                default:
                    throw item.Line.Error($"Unknown directive \"@{item.Directive}\".");
            }
        }
        return shader.Kernels.Count > 0 ? shader : throw new ShaderException(file, 1, "The file has no kernel.");
    }
}
