/*
 * Stores the rectangle and depth of a node's marker, from which QuadTreeDebug.AddNode derives the
 * halved size, centre and level of the node's children.
 */
using Engine;

/// <summary>The marker of a node in a <see cref="QuadTreeDebug"/>.</summary>
public sealed class QuadTreeComp : Component
{
    public SceneObject? parent;
    public float centerX;
    public float centerY;
    public float width;
    public float height;
    public int level;

    public void Init(float width, float height, float centerX, float centerY, int level) =>
        (this.width, this.height, this.centerX, this.centerY, this.level) = (width, height, centerX, centerY, level);
}
