using Engine;
using VoskEngine;

/// <summary>
/// Changes the clothes of a character in authoring tools. Unlike <see cref="VoskEngine.CharacterMeshHelper"/>, the materials for
/// painting are stored in the component, the source model is destroyed, and shared materials are changed directly.
/// </summary>
public sealed class CharacterMeshHelper : DressedCharacter
{
    protected override void OnCombined(SceneObject source) => DestroyImmediate(source);

    protected override void End(SceneObject part) => DestroyImmediate(part);

    protected override Material?[] GetMaterials(Renderer renderer) => renderer.sharedMaterials;
}
