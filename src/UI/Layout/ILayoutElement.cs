namespace Engine.UI;

/// <summary>
/// Says how large an object wants to be: labels, images and layouts do. Below 0 means that it says nothing. Of several components
/// on an object the one with the highest priority counts, of equal ones the largest value.
/// </summary>
public interface ILayoutElement
{
    float minWidth { get; }
    float preferredWidth { get; }

    /// <summary>The share in width that is left over, compared with the other elements in the layout.</summary>
    float flexibleWidth { get; }
    float minHeight { get; }
    float preferredHeight { get; }
    float flexibleHeight { get; }
    int layoutPriority { get; }
}
