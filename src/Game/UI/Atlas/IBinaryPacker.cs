using Engine;

namespace VoskPallad;

/// <summary>Packs small rectangles into a larger one.</summary>
public interface IBinaryPacker
{
    /// <summary>
    /// Reserves space for a rectangle and returns its position. All values are -1 if there is not enough free space.
    /// </summary>
    RectInt Insert(int w, int h);

    void Remove(RectInt pos);
}
