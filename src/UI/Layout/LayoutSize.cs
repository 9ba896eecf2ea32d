/*
 * Combines the lengths that the ILayoutElement components of one object report, resolving minimum,
 * preferred and flexible separately by priority, into the non-negative values with which
 * LineLayout and SizeFitter calculate.
 */
namespace Engine.UI;

/// <summary>The length that an object needs in one direction.</summary>
readonly record struct LayoutSize(float Min, float Preferred, float Flexible)
{
    /// <summary>
    /// Returns the combined values of an object's components. If no component specifies a length, the object keeps its current
    /// length.
    /// </summary>
    public static LayoutSize Get(RectTransform element, Axis axis)
    {
        float min = GetValue(element, axis, 0);
        float preferred = GetValue(element, axis, 1);
        float flexible = GetValue(element, axis, 2);
        // A flexible value alone is enough to skip the current length: -1, -1 and 1 become 0, 0
        // and 1.
        if (min < 0f && preferred < 0f && flexible < 0f)
            min = preferred = axis == Axis.Horizontal ? element.rect.width : element.rect.height;
        min = MathF.Max(min, 0f);
        // Preferred is raised to the minimum, so 50 and 30 become 50 and 50. LineLayout passes
        // both to Math.Clamp, which throws if the minimum is larger.
        return new(min, MathF.Max(preferred, min), MathF.Max(flexible, 0f));
    }

    static float GetValue(RectTransform element, Axis axis, int valueIndex)
    {
        float result = -1f;
        int priority = int.MinValue;
        foreach (UIComponent component in element.Elements)
        {
            if (component is not ILayoutElement layoutElement || layoutElement.layoutPriority < priority)
                continue;
            float value = (axis, valueIndex) switch
            {
                (Axis.Horizontal, 0) => layoutElement.minWidth,
                (Axis.Horizontal, 1) => layoutElement.preferredWidth,
                (Axis.Horizontal, _) => layoutElement.flexibleWidth,
                (_, 0) => layoutElement.minHeight,
                (_, 1) => layoutElement.preferredHeight,
                _ => layoutElement.flexibleHeight,
            };
            // Skip before the priority is stored, so that a component with a lower priority can
            // still supply this value.
            if (value < 0f)
                continue;
            result = layoutElement.layoutPriority > priority ? value : MathF.Max(result, value);
            priority = layoutElement.layoutPriority;
        }
        return result;
    }
}
