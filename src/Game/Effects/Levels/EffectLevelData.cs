using Engine;

namespace VoskEngine;

/// <summary>The detail levels at which a part of an effect is visible.</summary>
[Stored]
public record struct EffectLevelData(bool high, bool medium, bool low, bool ultra)
{
    public bool h = high;
    public bool m = medium;
    public bool l = low;

    /// <summary>The stored value for the highest detail level. It has no influence: that level uses <see cref="h"/>.</summary>
    public bool u = ultra;

    /// <summary>Gets or sets whether the part is visible at a detail level. Returns true for unknown levels.</summary>
    public bool this[int level]
    {
        readonly get =>
            level switch
            {
                0 => l,
                1 => m,
                2 or 3 => h,
                _ => true,
            };
        set
        {
            if (level == 0)
                l = value;
            else if (level == 1)
                m = value;
            else if (level == 2)
                h = value;
            else if (level == 3)
                u = value;
        }
    }
}
