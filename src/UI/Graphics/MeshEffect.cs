namespace Engine.UI;

/// <summary>
/// The base class for components that change the mesh of the element on the same object. Several effects are applied in the order
/// of the components.
/// </summary>
[ScriptApi]
public abstract class MeshEffect : UIComponent
{
    /// <summary>Gets the element whose mesh is changed, or null.</summary>
    public Graphic? graphic => GetComponent<Graphic>();

    [NoVAzaviz]
    public abstract void ModifyMesh(MeshBuilder vh);

    public override void OnEnable()
    {
        base.OnEnable();
        graphic?.SetVerticesDirty();
    }

    public override void OnDisable()
    {
        graphic?.SetVerticesDirty();
        base.OnDisable();
    }
}
