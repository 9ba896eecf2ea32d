using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Lets its object follow another one without standing below it. It stays where it is when that has gone.
/// </summary>
[ScriptApi]
[UpdateOrder(UpdateOrderAttribute.Followers)]
public sealed class PositionBindHelper : Component
{
    [Stored]
    BindType bindType;

    /// <summary>What is followed.</summary>
    [Stored]
    public Transform? parent { get; set; }

    /// <summary>Follows from now on.</summary>
    /// <param name="bindType">The numbers of <see cref="BindType"/>.</param>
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

    /// <summary>What is followed may have been moved by its animation, and the camera too.</summary>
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
