using Engine;
using static SampleScene.Figures.Forms;

namespace SampleScene.Figures;

/// <summary>Makes the parts that a villager is put together from, body and clothes.</summary>
sealed class Tailor
{
    static readonly Color leather = new(0.27f, 0.17f, 0.1f);

    readonly Anatomy body;
    readonly Wardrobe wardrobe;
    readonly Villager villager;

    public Tailor(Villager villager)
    {
        this.villager = villager;
        body = new(villager.IsWoman);
        wardrobe = new(body, villager.IsWoman);
    }

    /// <summary>All that is to be seen of somebody, and whether it is skin, hair, cloth or leather.</summary>
    public IEnumerable<(Stuff stuff, Part part)> Parts()
    {
        yield return (Stuff.Skin, Head());
        yield return (Stuff.Skin, Hands());
        Form shirt = wardrobe.Shirt();
        yield return (Stuff.Cloth, Garment("Shirt", shirt, villager.Shirt, 1700, new(0f, 1.15f, 0f), new(1.3f, 0.85f, 0.5f)));
        if (villager.IsWoman)
        {
            Form skirt = wardrobe.Skirt(0.13f);
            yield return (Stuff.Cloth, Garment("Skirt", skirt, villager.Legs, 1000, new(0f, 0.6f, 0f), new(0.75f, 1.05f, 0.75f)));
            if (villager.HasApron)
                yield return (
                    Stuff.Cloth,
                    Garment("Apron", Wardrobe.Apron(skirt), villager.Over, 300, new(0f, 0.72f, 0.15f), new(0.6f, 0.75f, 0.4f))
                );
        }
        else
        {
            yield return (
                Stuff.Cloth,
                Garment("Trousers", wardrobe.Trousers(), villager.Legs, 900, new(0f, 0.6f, 0f), new(0.5f, 0.95f, 0.4f))
            );
            yield return (
                Stuff.Leather,
                Garment("Belt", Wardrobe.Band(shirt, 0.985f, 1.03f, 0.006f), leather, 260, new(0f, 1.0f, 0f), new(0.5f, 0.12f, 0.42f))
            );
        }
        if (villager.HasWaistcoat)
            yield return (
                Stuff.Cloth,
                Garment("Waistcoat", wardrobe.Waistcoat(shirt), villager.Over, 700, new(0f, 1.18f, 0f), new(0.5f, 0.62f, 0.45f))
            );
        yield return (
            Stuff.Leather,
            Garment("Boots", Wardrobe.Boots(villager.IsWoman ? 0.2f : 0.34f), leather, 800, new(0f, 0.2f, 0.05f), new(0.4f, 0.5f, 0.5f))
        );
        yield return (Stuff.Hair, Hair("Hair", wardrobe.Hair(villager.Hair), 900));
        if (villager.HasBeard)
            yield return (Stuff.Hair, Hair("Beard", wardrobe.Beard(), 650));
        if (villager.HasHat)
            yield return (
                Stuff.Straw,
                new()
                {
                    Name = "Hat",
                    Form = Wardrobe.Hat(),
                    Box = new(new(0f, 1.76f, 0f), new(0.5f, 0.25f, 0.5f)),
                    Cell = 0.006f,
                    Triangles = 500,
                    Follows = bone => bone.Name == "Head",
                    Paint = (p, _) => Color.Lerp(new(0.78f, 0.65f, 0.4f), new(0.45f, 0.14f, 0.1f), Face.Drawn(p).y is > 1.745f and < 1.768f ? 1f : 0f),
                }
            );
    }

    public Form Whole() => Melt(0.001f, [.. Parts().Select(part => part.part.Form)]);

    Part Head() =>
        new()
        {
            Name = "Head",
            Form = Both(body.Head, Beyond(new(0f, 1.41f, 0f), Vector3.up)),
            Box = new(new(0f, 1.61f, 0f), new(0.25f, 0.44f, 0.32f)),
            Cell = 0.0028f,
            Triangles = 2400,
            Follows = bone => bone.Name is "Head" or "Neck" or "UpperChest",
            Softness = 0.025f,
            Paint = (p, _) => Face.Paint(villager.Skin, p),
        };

    Part Hands() =>
        new()
        {
            Name = "Hands",
            Form = body.Hands,
            Box = new(new(0f, 0.97f, 0f), new(1.5f, 0.36f, 0.2f)),
            Cell = 0.0035f,
            Triangles = 1300,
            Follows = bone => bone.Name.StartsWith("Hand") || Array.Exists(Finger.All, finger => bone.Name.StartsWith(finger.Name)),
            Softness = 0.007f,
            Paint = (_, _) => villager.Skin,
        };

    static Part Hair(string name, Form form, int triangles, Color color) =>
        new()
        {
            Name = name,
            Form = form,
            Box = new(new(0f, 1.58f, -0.02f), new(0.29f, 0.56f, 0.4f)),
            Cell = 0.0034f,
            Triangles = triangles,
            Follows = bone => bone.Name is "Head" or "UpperChest",
            Softness = 0.03f,
            Tile = 0.12f,
            Paint = (_, _) => color,
        };

    Part Hair(string name, Form form, int triangles) => Hair(name, form, triangles, villager.HairColor);

    static Part Garment(string name, Form form, Color color, int triangles, Vector3 middle, Vector3 size) =>
        new()
        {
            Name = name,
            Form = form,
            Box = new(middle, size),
            Cell = 0.009f,
            Triangles = triangles,
            Follows = bone => MovesCloth(name, bone.Name),
            Softness = name is "Skirt" or "Apron" ? 0.09f : 0.045f,
            Paint = (_, _) => color,
        };

    static bool MovesCloth(string garment, string bone) =>
        garment switch
        {
            "Boots" => bone.StartsWith("LowerLeg") || bone.StartsWith("Foot") || bone.StartsWith("Toes"),
            "Trousers" or "Skirt" or "Apron" => bone is "Hips" or "Spine" || bone.StartsWith("UpperLeg") || bone.StartsWith("LowerLeg"),
            "Belt" => bone is "Hips" or "Spine",
            _ => bone is "Hips" or "Spine" or "Chest" or "UpperChest"
                || bone.StartsWith("UpperLeg")
                || bone.StartsWith("Shoulder")
                || bone.StartsWith("UpperArm")
                || bone.StartsWith("LowerArm"),
        };
}

enum Stuff
{
    Skin,
    Hair,
    Cloth,
    Leather,
    Straw,
}
