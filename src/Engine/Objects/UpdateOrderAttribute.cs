namespace Engine;

/// <summary>
/// Defines the order in which the callbacks of components run within each step of the frame. Lower values run first. Components
/// without the attribute have the value 0. Components with equal values run in the order of their creation.
/// </summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class UpdateOrderAttribute(int order) : Attribute
{
    /// <summary>The order of the startup component, which runs before all others.</summary>
    public const int First = -10000;

    /// <summary>The order of lists. They run after the components that may scroll them.</summary>
    public const int Lists = 500;

    /// <summary>The order of components that move cameras. They run after the objects that the cameras follow.</summary>
    public const int CameraRigs = 900;

    /// <summary>The order of the camera manager, which makes the final changes to the main camera.</summary>
    public const int CameraManager = 1000;

    /// <summary>The order of components that follow a camera or set their screen position from it.</summary>
    public const int Followers = 2000;

    public int Order => order;
}
