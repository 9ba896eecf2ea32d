namespace Engine;

// Cached results of <see cref="Rendering.PassChoices"/>.
public sealed partial class Material
{
    internal int LastDraw;
    internal int PlaceInDraw;
}
