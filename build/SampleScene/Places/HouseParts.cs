using Engine;
using Engine.Rendering;
using SampleScene.Shapes;

namespace SampleScene.Places;

/// <summary>The meshes of a design, made once for all houses of it.</summary>
sealed class HouseParts(House design, Placing placing, Materials materials)
{
    readonly Mesh walls = design.Walls();
    readonly Mesh stonework = design.Stonework();
    readonly Mesh roof = design.Roof();
    readonly Mesh woodwork = design.Woodwork();
    readonly Mesh glass = design.Glass();

    public void Show(SceneObject house, Material plaster, Material tiles, Material wood)
    {
        placing.ShowPart(house, "Walls", walls, plaster);
        placing.ShowPart(house, "Stonework", stonework, materials.Masonry);
        placing.ShowPart(house, "Roof", roof, tiles);
        // They lie flat on the walls, whose shadow is the same without them.
        placing.ShowPart(house, "Woodwork", woodwork, wood).shadowCastingMode = ShadowCastingMode.Off;
        placing.ShowPart(house, "Glass", glass, materials.Window).shadowCastingMode = ShadowCastingMode.Off;
        Placing.AddPart(house, "Chimney", design.Chimney);
    }
}
