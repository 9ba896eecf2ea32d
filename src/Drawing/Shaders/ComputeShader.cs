using Engine;
using Engine.Rendering;
using Silk.NET.OpenGL;

[assembly: Feature(typeof(ComputeShaderFormat))]

namespace Engine;

/// <summary>
/// A shader for computations on the GPU, with one or more kernels. Values stay set across dispatches and frames. If a kernel does
/// not compile, the error is logged with file and line, and dispatching the kernel does nothing.
/// </summary>
[ScriptApi(WithoutMembers = true)]
public sealed class ComputeShader : Object
{
    /// <summary>
    /// All compute shaders by name. The references prevent garbage collection, because destroying a shader would free its
    /// programs.
    /// </summary>
    static readonly Dictionary<string, ComputeShader> loadedShaders = [];

    readonly ComputeSource source;
    readonly ComputeKernel[] kernels;

    ComputeShader(string name, ComputeSource source)
    {
        this.name = name;
        this.source = source;
        kernels = [.. source.Kernels.Select(kernel => new ComputeKernel(this, source, kernel))];
    }

    /// <summary>
    /// Returns the compute shader with a name, which is its path in the shader directory without the extension. Returns null if
    /// there is none.
    /// </summary>
    public static ComputeShader? Find(string name) =>
        Resources.LoadAt(ShaderFiles.GetPath(name, ".compute"), typeof(ComputeShader)) as ComputeShader;

    internal static Object? LoadAsset(string path, ReadOnlyMemory<byte> content, Type type) =>
        type.IsAssignableFrom(typeof(ComputeShader)) ? Parse(path, ShaderFiles.SplitLines(path, content)) : null;

    /// <summary>Parses a compute shader. If it contains an error, logs the error and returns null.</summary>
    internal static ComputeShader? Parse(string path, IEnumerable<SourceLine> lines)
    {
        string name = ShaderFiles.GetName(path);
        try
        {
            return loadedShaders[name] = new(name, ComputeSource.Parse(path, lines));
        }
        catch (ShaderException e)
        {
            Debug.LogError($"{name}: {e.Message}");
            return null;
        }
    }

    /// <summary>Returns the index of a kernel. Throws an exception if it does not exist.</summary>
    public int FindKernel(string name) =>
        HasKernel(name)
            ? Array.FindIndex(kernels, kernel => kernel.Name == name)
            : throw new ArgumentException($"{this} has no kernel \"{name}\".", nameof(name));

    public bool HasKernel(string name) => Array.Exists(kernels, kernel => kernel.Name == name);

    public void SetInt(int id, int value) => Values.Set(id, ValueKind.Int, value);

    public void SetTexture(int kernel, int id, Texture? texture, int mip = 0) =>
        kernels[kernel].Resources.Set(id, ValueKind.Texture, texture, mip);

    public void SetBuffer(int kernel, int id, ComputeBuffer? buffer) =>
        kernels[kernel].Resources.Set(id, ValueKind.Buffer, buffer);

    /// <summary>Runs a kernel immediately.</summary>
    public void Dispatch(int kernel, int groupsX, int groupsY, int groupsZ)
    {
        if (Prepare(kernel))
        {
            Device.Gl.DispatchCompute((uint)groupsX, (uint)groupsY, (uint)groupsZ);
            ShaderWrites.OnDispatch();
        }
    }

    /// <summary>Runs a kernel with three group counts that are stored in a buffer at a byte offset.</summary>
    public void Dispatch(int kernel, ComputeBuffer arguments, int offset)
    {
        uint buffer = arguments.Use();
        if (!Prepare(kernel))
            return;
        Device.Gl.BindBuffer(BufferTargetARB.DispatchIndirectBuffer, buffer);
        Device.Gl.DispatchComputeIndirect(offset);
        ShaderWrites.OnDispatch();
    }

    /// <summary>Frees the programs.</summary>
    protected override void DestroyCore()
    {
        foreach (ComputeKernel kernel in kernels)
            kernel.Free();
    }

    internal PropertySheet Values { get; } = new();

    bool Prepare(int kernel)
    {
        DrawState.Invalidate();
        return kernels[kernel].Use(source.Keywords.Global);
    }
}

sealed class ComputeShaderFormat : IAssetFormat
{
    public string[] Extensions => [".compute"];

    public Object? Load(string path, ReadOnlyMemory<byte> content, Type type) => ComputeShader.LoadAsset(path, content, type);
}
