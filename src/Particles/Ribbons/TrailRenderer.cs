namespace Engine;

/// <summary>A band along the way that the object has come, which fades away behind it.</summary>
[ScriptApi]
public sealed class TrailRenderer : RibbonRenderer
{
    /// <summary>The seconds that each piece of the trail stays.</summary>
    public float time = 1f;

    /// <summary>The trail gets a new point whenever the object is so far from the last one.</summary>
    public float minVertexDistance = 0.1f;

    /// <summary>The trail grows; without it, it only fades.</summary>
    public bool emitting = true;

    public int positionCount => 0;

    /// <summary>Takes the trail away; it begins anew where the object is.</summary>
    public void Clear() { }

    protected override MeshBase? DrawnMesh => null;
}
