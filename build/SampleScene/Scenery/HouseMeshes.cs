using Engine;
using Engine.Rendering;
using SampleScene.Shapes;

namespace SampleScene.Scenery;

/// <summary>The meshes of a house design, which all houses with this design share.</summary>
sealed class HouseMeshes(House design, SceneBuilder builder, Materials materials)
{
    readonly Mesh walls = design.CreateWalls();
    readonly Mesh stonework = design.CreateStonework();
    readonly Mesh roof = design.CreateRoof();
    readonly Mesh woodwork = design.CreateWoodwork();
    readonly Mesh glass = design.CreateGlass();

    public void AddTo(SceneObject house, Material plaster, Material tiles, Material wood)
    {
        builder.AddVisiblePart(house, "Walls", walls, plaster);
        builder.AddVisiblePart(house, "Stonework", stonework, materials.Masonry);
        builder.AddVisiblePart(house, "Roof", roof, tiles);
        // These parts are flat on the walls and do not change their shadow.
        builder.AddVisiblePart(house, "Woodwork", woodwork, wood).shadowCastingMode = ShadowCastingMode.Off;
        builder.AddVisiblePart(house, "Glass", glass, materials.Window).shadowCastingMode = ShadowCastingMode.Off;
        SceneBuilder.AddPart(house, "Chimney", design.Chimney);
    }
}
