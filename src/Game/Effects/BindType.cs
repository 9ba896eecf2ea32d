namespace VoskEngine;

/// <summary>What an object takes over from the transform that it follows.</summary>
[Flags]
public enum BindType
{
    Position = 1,
    Rotation = 2,
    Scale = 4,

    /// <summary>All three, but only once.</summary>
    CurTransform = 8,

    /// <summary>Has no effect.</summary>
    UnbindAnimEnd = 16,

    /// <summary>The position; the object stands upright and turns to the camera.</summary>
    LookAtCamera = 32,
}
