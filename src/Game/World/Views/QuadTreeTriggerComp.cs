using Engine;

/// <summary>The marker of a trigger in a <see cref="QuadTreeDebug"/>.</summary>
public sealed class QuadTreeTriggerComp : Component
{
    public SceneObject? parent;
    public long triggerID;
    public long triggerType;
    public Vector3 target_pos;
    public float speed = 30f;

    public override void Update() => Markers.MoveTowards(transform, target_pos, speed);
}
