using Engine;

/// <summary>The marker of a unit in a <see cref="QuadTreeDebug"/>.</summary>
public sealed class QuadTreeUnitComp : Component
{
    public SceneObject? parent;
    public long unitID;
    public long level;
    public long parentID;
    public Vector3 target_pos;
    public float speed = 30f;

    public override void Update() => Markers.MoveTowards(transform, target_pos, speed);
}
