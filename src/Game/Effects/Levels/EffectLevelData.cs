using Engine;

namespace VoskEngine;

/// <summary>The levels at which a part of an effect is shown.</summary>
[Stored]
public record struct EffectLevelData(bool high, bool medium, bool low, bool ultra)
{
    public bool h = high;
    public bool m = medium;
    public bool l = low;

    /// <summary>Kept with the effect; what is shown at the highest level goes by <see cref="h"/>.</summary>
    public bool u = ultra;

    /// <summary>Whether the part is shown; true for levels that there are not.</summary>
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
