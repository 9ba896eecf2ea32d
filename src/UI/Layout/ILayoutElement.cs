namespace Engine.UI;

/// <summary>
/// A component that tells layouts the size of its object, such as a label, an image or a layout. Negative values mean that the
/// component specifies no size. If an object has several such components, the one with the highest priority is used. For equal
/// priorities, the largest value is used.
/// </summary>
public interface ILayoutElement
{
    float minWidth { get; }
    float preferredWidth { get; }

    /// <summary>
    /// Gets the weight with which the object receives remaining width, relative to the other objects in the layout.
    /// </summary>
    float flexibleWidth { get; }
    float minHeight { get; }
    float preferredHeight { get; }
    float flexibleHeight { get; }
    int layoutPriority { get; }
}
