/*
 * Reduces the lengths that an object's ILayoutElement components report to one non-negative
 * triple, where Ask picks each value by priority and Of fills the gaps and puts the values in
 * order.
 */
namespace Engine.UI;

/// <summary>The length that an object needs in one direction.</summary>
readonly record struct Wants(float Min, float Preferred, float Flexible)
{
    /// <summary>
    /// Returns the combined values of an object's components. If no component specifies a length, the object keeps its current
    /// one.
    /// </summary>
    public static Wants Of(RectTransform element, Axis axis)
    {
        float min = Ask(element, axis, 0);
        float preferred = Ask(element, axis, 1);
        float flexible = Ask(element, axis, 2);
        // Zero counts as specified, so a single 0 among the three prevents the use of the current
        // length.
        if (min < 0f && preferred < 0f && flexible < 0f)
            min = preferred = axis == Axis.Horizontal ? element.rect.width : element.rect.height;
        min = MathF.Max(min, 0f);
        return new(min, MathF.Max(preferred, min), MathF.Max(flexible, 0f));
    }

    static float Ask(RectTransform element, Axis axis, int what)
    {
        // Stays negative if no component specifies the value, which Of relies on to detect that.
        float found = -1f;
        int priority = int.MinValue;
        foreach (UIComponent component in element.Elements)
        {
            if (component is not ILayoutElement asked || asked.layoutPriority < priority)
                continue;
            float value = (axis, what) switch
            {
                (Axis.Horizontal, 0) => asked.minWidth,
                (Axis.Horizontal, 1) => asked.preferredWidth,
                (Axis.Horizontal, _) => asked.flexibleWidth,
                (_, 0) => asked.minHeight,
                (_, 1) => asked.preferredHeight,
                _ => asked.flexibleHeight,
            };
            if (value < 0f)
                continue;
            // A higher priority wins even with a smaller value: 80 at priority 1 replaces 100 at
            // priority 0. At equal priority the larger value stays, so the order of the components
            // does not matter.
            found = asked.layoutPriority > priority ? value : MathF.Max(found, value);
            priority = asked.layoutPriority;
        }
        return found;
    }
}
