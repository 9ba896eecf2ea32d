/*
 * Describes how one villager looks; the defaults give skin, eyes, dark brown hair and clothes, so
 * an entry in Villagers states just its differences, and PartFactory and the eye mesh take their
 * choices from it.
 */
using Engine;

namespace SampleScene.Characters;

/// <summary>The appearance and clothes of a villager.</summary>
sealed record VillagerStyle(string Name, bool IsWoman)
{
    public Color SkinColor { get; init; } = new(0.85f, 0.64f, 0.52f);
    public Color IrisColor { get; init; } = new(0.28f, 0.4f, 0.46f);
    public Color HairColor { get; init; } = new(0.25f, 0.16f, 0.1f);
    public HairStyle HairStyle { get; init; }
    public bool HasBeard { get; init; }
    public bool HasHat { get; init; }
    public bool HasWaistcoat { get; init; }
    public bool HasApron { get; init; }
    public Color ShirtColor { get; init; } = new(0.82f, 0.77f, 0.66f);
    public Color LegsColor { get; init; } = new(0.36f, 0.29f, 0.22f);
    public Color OuterColor { get; init; } = new(0.35f, 0.2f, 0.14f);
}
