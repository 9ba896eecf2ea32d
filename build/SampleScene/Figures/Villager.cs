/*
 * Holds the look of one villager as immutable data: the name and sex are required, while colors
 * fall back to the defaults here, flags to false and the hair to the default value of HairStyle.
 */
using Engine;

namespace SampleScene.Figures;

/// <summary>The appearance and clothes of a villager.</summary>
sealed record Villager(string Name, bool IsWoman)
{
    public Color Skin { get; init; } = new(0.85f, 0.64f, 0.52f);
    public Color Iris { get; init; } = new(0.28f, 0.4f, 0.46f);
    public Color HairColor { get; init; } = new(0.25f, 0.16f, 0.1f);
    public HairStyle Hair { get; init; }
    public bool HasBeard { get; init; }
    public bool HasHat { get; init; }
    public bool HasWaistcoat { get; init; }
    public bool HasApron { get; init; }
    public Color Shirt { get; init; } = new(0.82f, 0.77f, 0.66f);
    public Color Legs { get; init; } = new(0.36f, 0.29f, 0.22f);
    public Color Over { get; init; } = new(0.35f, 0.2f, 0.14f);
}
