using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Lets its object follow another object without being its child. If the other object is destroyed, the object stays where it is.
/// </summary>
[ScriptApi]
[UpdateOrder(UpdateOrderAttribute.Followers)]
public sealed class PositionBindHelper : Component
{
    [Stored]
    BindType bindType;

    /// <summary>Gets or sets the transform that the object follows.</summary>
    [Stored]
    public Transform? parent { get; set; }

    /// <summary>Starts to follow a transform.</summary>
    /// <param name="bindType">A combination of <see cref="BindType"/> flags.</param>
    public void SetBindData(Transform? parent, int bindType)
    {
        if (HotFix.Replaces(503, this, parent, bindType))
            return;
        this.parent = parent;
        this.bindType = (BindType)bindType;
        UpdateTransform();
        if (this.bindType.HasFlag(BindType.CurTransform) && parent.Exists())
        {
            transform.SetPositionAndRotation(parent.position, parent.rotation);
            transform.localScale = parent.localScale;
        }
    }

    [ScriptApi]
    public override void Update()
    {
        if (HotFix.Replaces(504, this))
            return;
        UpdateTransform();
    }

    /// <summary>Updates the object again, because animations or the camera may have moved since the update.</summary>
    public override void LateUpdate() => UpdateTransform();

    public void UpdateTransform()
    {
        if (HotFix.Replaces(505, this))
            return;
        if (!parent.Exists())
            return;
        if (bindType.HasFlag(BindType.Position))
            transform.position = parent.position;
        if (bindType.HasFlag(BindType.Rotation))
            transform.rotation = parent.rotation;
        if (bindType.HasFlag(BindType.Scale))
            transform.localScale = parent.localScale;
        if (!bindType.HasFlag(BindType.LookAtCamera))
            return;
        transform.position = parent.position;
        if (Camera.main is { } camera)
            transform.eulerAngles = new(0f, Quaternion.LookRotation(-camera.transform.forward).eulerAngles.y, 0f);
    }
}
