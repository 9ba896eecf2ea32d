using Engine;

namespace VoskPallad;

/// <summary>Finds places for rectangles in a larger one.</summary>
public interface IBinaryPacker
{
    /// <summary>The place of a new piece; one of -1 in all numbers when it does not fit.</summary>
    RectInt Insert(int w, int h);

    void Remove(RectInt pos);
}
