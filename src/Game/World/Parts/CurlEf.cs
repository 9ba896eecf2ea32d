using Engine;

/// <summary>
/// Arranges a page that is being turned, depending on the position of its corner: the page, the mask that hides the part behind
/// the fold, and the shadow along the fold.
/// </summary>
[UpdateOrder(UpdateOrderAttribute.Followers)]
public sealed class CurlEf : Component
{
    /// <summary>The surface on which the page lies.</summary>
    public Transform? root;

    /// <summary>The part of the page that is turned.</summary>
    public Transform? _Front;
    public Transform? _Mask;
    public Transform? _GradOutter;

    /// <summary>The position of this object relative to <see cref="root"/>.</summary>
    public Vector3 _Pos = new(-2.3999999f, -4.7f, 0f);

    public override void LateUpdate()
    {
        if (!root.Exists() || !_Front.Exists() || !_Mask.Exists() || !_GradOutter.Exists())
            return;
        ResetPose();
        Vector3 corner = _Front.localPosition;
        float angle = MathF.Atan2(corner.y, corner.x) * Mathf.Rad2Deg;
        if (angle is <= 0f or >= 90f)
            return;
        float foldAngle = (90f - angle) * -2f;
        _Front.rotation = GetRotation(foldAngle);
        _Mask.SetPositionAndRotation((transform.position + _Front.position) * 0.5f, GetRotation(foldAngle * 0.5f));
        _GradOutter.SetPositionAndRotation(_Mask.position, GetRotation(foldAngle * 0.5f + 90f));
        ResetPose();
    }

    void ResetPose() => transform.SetPositionAndRotation(root!.TransformPoint(_Pos), GetRotation(0f));

    /// <summary>Returns a rotation by an angle in degrees relative to <see cref="root"/>.</summary>
    Quaternion GetRotation(float angle) => root!.rotation * Quaternion.Euler(0f, 0f, angle);
}
