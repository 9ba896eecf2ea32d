namespace Engine.Rendering;

/// <summary>The numeric ID of a shader tag's name or value, which avoids string comparisons.</summary>
public readonly record struct ShaderTagId(int id)
{
    public ShaderTagId(string name)
        : this(Shader.TagToID(name)) { }
}
