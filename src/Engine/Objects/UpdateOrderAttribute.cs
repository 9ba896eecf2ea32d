namespace Engine;

/// <summary>
/// Says when a component's turn comes within each step of the frame: lower numbers first, 0 where nothing is said, and
/// among equals in the order of their creation. Of the named places only the first is taken so far.
/// </summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class UpdateOrderAttribute(int order) : Attribute
{
    /// <summary>The start-up component, before everything else.</summary>
    public const int First = -10000;

    /// <summary>The camera manager, after the components that move cameras.</summary>
    public const int CameraManager = 1000;

    /// <summary>What follows a camera or places itself on the screen by it.</summary>
    public const int Followers = 2000;

    public int Order => order;
}
