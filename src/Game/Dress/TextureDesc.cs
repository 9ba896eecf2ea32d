using Engine;

namespace VoskEngine;

/// <summary>Identifies a texture of a renderer's material.</summary>
/// <param name="rendererName">The name of the object with the renderer.</param>
/// <param name="matIndex">The index of the material in the renderer.</param>
/// <param name="textureName">The name of the texture property.</param>
[ScriptApi]
public readonly record struct TextureDesc(string rendererName, int matIndex, string textureName);
