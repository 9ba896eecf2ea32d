namespace VoskEngine;

/// <summary>Specifies which values an object copies from the transform that it follows.</summary>
[Flags]
public enum BindType
{
    Position = 1,
    Rotation = 2,
    Scale = 4,

    /// <summary>Copies the position, rotation and scale once.</summary>
    CurTransform = 8,

    /// <summary>Has no effect.</summary>
    UnbindAnimEnd = 16,

    /// <summary>Copies the position. The object stays upright and faces the camera.</summary>
    LookAtCamera = 32,
}
