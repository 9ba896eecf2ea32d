using Engine;

namespace VoskEngine;

/// <summary>A texture of one material of a renderer.</summary>
/// <param name="rendererName">The name of the object that carries the renderer.</param>
/// <param name="matIndex">The material's place among those of the renderer.</param>
/// <param name="textureName">The property that holds the texture.</param>
[ScriptApi]
public readonly record struct TextureDesc(string rendererName, int matIndex, string textureName);
