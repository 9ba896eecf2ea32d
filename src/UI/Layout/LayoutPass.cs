namespace Engine.UI;

/// <summary>Layouts whose elements have changed, which find their places in the next layout pass or at once.</summary>
public static class LayoutPass
{
    /// <summary>The layouts that the object belongs to are to be done in the next pass.</summary>
    public static void Mark(RectTransform element) { }

    internal static void Run() { }
}
