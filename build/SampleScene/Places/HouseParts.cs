using Engine;
using Engine.Rendering;
using SampleScene.Shapes;

namespace SampleScene.Places;

/// <summary>The meshes of a house design, which all houses with this design share.</summary>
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
        // These parts are flat on the walls and do not change their shadow.
        placing.ShowPart(house, "Woodwork", woodwork, wood).shadowCastingMode = ShadowCastingMode.Off;
        placing.ShowPart(house, "Glass", glass, materials.Window).shadowCastingMode = ShadowCastingMode.Off;
        Placing.AddPart(house, "Chimney", design.Chimney);
    }
}
