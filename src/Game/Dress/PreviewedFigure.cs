using Engine;
using VoskEngine;

/// <summary>
/// The same for tools that show models: it takes what textures are painted with from its template, uses up the model that it is handed,
/// and changes materials for everybody who has them.
/// </summary>
public sealed class CharacterMeshHelper : DressedFigure
{
    protected override void OnCombined(SceneObject source) => DestroyImmediate(source);

    protected override void End(SceneObject part) => DestroyImmediate(part);

    protected override Material?[] MaterialsOf(Renderer renderer) => renderer.sharedMaterials;
}
