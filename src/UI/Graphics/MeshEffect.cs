namespace Engine.UI;

/// <summary>
/// Changes what the element on the same object draws, after the element has made its mesh. Several of them work in the order of the
/// components.
/// </summary>
[ScriptApi]
public abstract class MeshEffect : UIComponent
{
    /// <summary>The element that is changed, or null.</summary>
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
