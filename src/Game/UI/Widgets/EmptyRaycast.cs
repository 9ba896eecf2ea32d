namespace Engine.UI;

/// <summary>
/// An invisible element that receives pointer events. It gives a control a touch area that is larger than its image.
/// </summary>
[ScriptApi]
public sealed class EmptyRaycast : MaskableGraphic
{
    protected override void OnPopulateMesh(MeshBuilder vh) { }
}
