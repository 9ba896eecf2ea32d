namespace Engine.UI;

/// <summary>Shows nothing and is hit by pointers: the area of a control that is larger than what one sees of it.</summary>
[ScriptApi]
public sealed class EmptyRaycast : MaskableGraphic
{
    protected override void OnPopulateMesh(MeshBuilder vh) { }
}
