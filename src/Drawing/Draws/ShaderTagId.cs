namespace Engine.Rendering;

/// <summary>The name or value of a shader's tag as a number, so that passes are found without comparing text.</summary>
public readonly record struct ShaderTagId(int id)
{
    public ShaderTagId(string name)
        : this(Shader.TagToID(name)) { }
}
