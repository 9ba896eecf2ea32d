using Engine;
using Engine.Rendering;
using Silk.NET.OpenGL;

[assembly: Feature(typeof(ComputeShaderFormat))]

namespace Engine;

/// <summary>
/// Programs that compute instead of draw, one a kernel. Values stay set across dispatches and frames. A kernel that does
/// not compile names file and line in the log and does nothing.
/// </summary>
[ScriptApi(WithoutMembers = true)]
public sealed class ComputeShader : Object
{
    /// <summary>By their names. Programs are freed when their shader is destroyed, so it stays also while nobody uses it.</summary>
    static readonly Dictionary<string, ComputeShader> kept = [];

    readonly ComputeText text;
    readonly ComputeKernel[] kernels;

    ComputeShader(string name, ComputeText text)
    {
        this.name = name;
        this.text = text;
        kernels = [.. text.Kernels.Select(kernel => new ComputeKernel(this, text, kernel))];
    }

    /// <summary>The compute shader of that name: a file of the content's shader folder, without its ending.</summary>
    public static ComputeShader? Find(string name) =>
        Resources.LoadAt(ShaderFiles.PathOf(name, ".compute"), typeof(ComputeShader)) as ComputeShader;

    internal static Object? LoadAsset(string path, ReadOnlyMemory<byte> content, Type type) =>
        type.IsAssignableFrom(typeof(ComputeShader)) ? Parse(path, ShaderFiles.Lines(path, content)) : null;

    /// <summary>Kernels from text; null when it is faulty, after the log has named the place.</summary>
    internal static ComputeShader? Parse(string path, IEnumerable<SourceLine> lines)
    {
        string name = ShaderFiles.NameOf(path);
        try
        {
            return kept[name] = new(name, ComputeText.Parse(path, lines));
        }
        catch (ShaderException e)
        {
            Debug.LogError($"{name}: {e.Message}");
            return null;
        }
    }

    /// <summary>The kernel's number in the order of the file; an unknown name is an error.</summary>
    public int FindKernel(string name) =>
        HasKernel(name)
            ? Array.FindIndex(kernels, kernel => kernel.Name == name)
            : throw new ArgumentException($"{this} has no kernel \"{name}\"", nameof(name));

    public bool HasKernel(string name) => Array.Exists(kernels, kernel => kernel.Name == name);

    public void SetInt(int id, int value) => Values.Set(id, ValueKind.Int, value);

    public void SetTexture(int kernel, int id, Texture? texture, int mip = 0) =>
        kernels[kernel].Resources.Set(id, ValueKind.Texture, texture, mip);

    public void SetBuffer(int kernel, int id, ComputeBuffer? buffer) =>
        kernels[kernel].Resources.Set(id, ValueKind.Buffer, buffer);

    /// <summary>Runs a kernel at once.</summary>
    public void Dispatch(int kernel, int groupsX, int groupsY, int groupsZ)
    {
        if (Prepare(kernel))
        {
            Device.Gl.DispatchCompute((uint)groupsX, (uint)groupsY, (uint)groupsZ);
            ShaderWrites.NoteRun();
        }
    }

    /// <summary>The same with the three group counts from a buffer, at a byte offset.</summary>
    public void Dispatch(int kernel, ComputeBuffer arguments, int offset)
    {
        uint buffer = arguments.Use();
        if (!Prepare(kernel))
            return;
        Device.Gl.BindBuffer(BufferTargetARB.DispatchIndirectBuffer, buffer);
        Device.Gl.DispatchComputeIndirect(offset);
        ShaderWrites.NoteRun();
    }

    /// <summary>Gives back the programs.</summary>
    protected override void TakeApart()
    {
        foreach (ComputeKernel kernel in kernels)
            kernel.Free();
    }

    internal PropertySheet Values { get; } = new();

    bool Prepare(int kernel)
    {
        DrawState.Disturb();
        return kernels[kernel].Use(text.Keywords.Global);
    }
}

sealed class ComputeShaderFormat : IAssetFormat
{
    public string[] Extensions => [".compute"];

    public Object? Load(string path, ReadOnlyMemory<byte> content, Type type) => ComputeShader.LoadAsset(path, content, type);
}
