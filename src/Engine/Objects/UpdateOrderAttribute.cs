namespace Engine;

/// <summary>
/// Says when a component's turn comes within each step of the frame: lower numbers first, 0 where nothing is said, and
/// among equals in the order of their creation.
/// </summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class UpdateOrderAttribute(int order) : Attribute
{
    /// <summary>The start-up component, before everything else.</summary>
    public const int First = -10000;

    /// <summary>Lists, which show what somebody has scrolled to before.</summary>
    public const int Lists = 500;

    /// <summary>Components that move cameras, after what these follow.</summary>
    public const int CameraRigs = 900;

    /// <summary>The camera manager, which has the last word on the main camera.</summary>
    public const int CameraManager = 1000;

    /// <summary>What follows a camera or places itself on the screen by it.</summary>
    public const int Followers = 2000;

    public int Order => order;
}
