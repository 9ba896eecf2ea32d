using Engine;

namespace NimbraRenderer;

/// <summary>
/// A set of textures, vectors and keywords for a full-screen draw. They are set globally, so they also apply to later draws. A
/// set can be used once: the draw returns it to the pool.
/// </summary>
public sealed class Params : ObjectAlloc
{
    readonly Dictionary<int, ResourceProxy> textures = [];
    readonly Dictionary<int, string> namedTextures = [];
    readonly Dictionary<int, Vector4> vectors = [];
    readonly Dictionary<string, bool> keywords = [];

    public Params Add(int id, ResourceProxy handle)
    {
        textures.Add(id, handle);
        return this;
    }

    /// <summary>Adds a texture by name. The name is resolved when the pass runs.</summary>
    public Params Add(int id, string handleName)
    {
        namedTextures.Add(id, handleName);
        return this;
    }

    public Params Add(int id, Vector4 vector)
    {
        vectors.Add(id, vector);
        return this;
    }

    public Params Add(string propertyName, Vector4 vector) => Add(Shader.PropertyToID(propertyName), vector);

    public Params Add(string keyword, bool enable)
    {
        keywords.Add(keyword, enable);
        return this;
    }

    /// <summary>Declares the textures as inputs of the pass. For set-up functions.</summary>
    public void ConfigInput(PassSetUpContext ctx)
    {
        foreach (string name in namedTextures.Values)
            ctx.pass.InputTexture(name);
        foreach (ResourceProxy handle in textures.Values)
            ctx.pass.InputTexture(handle, InputIDConst.None);
    }

    /// <summary>Sets all values for the following draws. For render functions.</summary>
    public void Handle(PassRenderContext ctx)
    {
        foreach (var (id, handle) in textures)
            ctx.SetGlobalTexture(handle, id);
        foreach (var (id, name) in namedTextures)
            ctx.SetGlobalTexture(ctx.graph.Resources.GetHandle(name, ResourceType.Texture), id);
        foreach (var (id, vector) in vectors)
            ctx.cmd.SetGlobalVector(id, vector);
        foreach (var (keyword, enable) in keywords)
            ctx.cmd.SetKeyword(keyword, enable);
    }

    public void Reset()
    {
        textures.Clear();
        namedTextures.Clear();
        vectors.Clear();
        keywords.Clear();
    }
}
