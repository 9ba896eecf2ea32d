using Engine;

namespace NimbraRenderer;

/// <summary>
/// Textures, vectors and keywords for one full-screen draw. They are global: they hold for later draws too. The draw that
/// takes the set gives it back, so a set serves once.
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

    /// <summary>The texture that has the name when the pass runs.</summary>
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

    /// <summary>Declares the textures as inputs of a pass; for set-up functions.</summary>
    public void ConfigInput(PassSetUpContext ctx)
    {
        foreach (string name in namedTextures.Values)
            ctx.pass.InputTexture(name);
        foreach (ResourceProxy handle in textures.Values)
            ctx.pass.InputTexture(handle, InputIDConst.None);
    }

    /// <summary>Sets everything for the draws that follow; for render functions.</summary>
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
