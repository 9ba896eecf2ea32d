namespace Engine;

// What a draw of renderers has found out about the material; see Rendering.PassChoices.
public sealed partial class Material
{
    internal int LastDraw;
    internal int PlaceInDraw;
}
