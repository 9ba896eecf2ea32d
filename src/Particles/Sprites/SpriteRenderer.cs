namespace Engine;

/// <summary>Shows a <see cref="Sprite"/> as a flat thing in the scene, on the object's x and y axes.</summary>
[ScriptApi]
public sealed class SpriteRenderer : Renderer
{
    [Stored("sprite")]
    Sprite? shown;

    [Stored("color")]
    Color tint = Color.white;

    public Sprite? sprite
    {
        get => shown;
        set => shown = value;
    }

    public Color color
    {
        get => tint;
        set => tint = value;
    }

    protected override MeshBase? DrawnMesh => null;
}
