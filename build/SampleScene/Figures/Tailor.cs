/*
 * Describes each body part and garment as a Part: a form from the anatomy or wardrobe, the box and
 * cell size for sampling it, a number of triangles, the bones that may move it and a color for
 * each position. Parts selects the pieces from the properties of the villager, and Coat makes an
 * extra garment. Together and Join merge finished parts into one shape for occlusion and for
 * distant figures. No mesh is created until Part.Build runs.
 */
using Engine;
using static SampleScene.Figures.Forms;

namespace SampleScene.Figures;

/// <summary>Creates the parts of a villager: body and clothes.</summary>
sealed class Tailor
{
    static readonly Color leather = new(0.27f, 0.17f, 0.1f);

    readonly Anatomy body;
    readonly Wardrobe wardrobe;
    readonly Villager villager;

    public Tailor(Villager villager)
    {
        this.villager = villager;
        // The wardrobe takes the body as an argument, so the body must exist first.
        body = new(villager.IsWoman);
        wardrobe = new(body, villager.IsWoman);
    }

    /// <summary>Returns all visible parts except for the eyes, with their materials.</summary>
    public IEnumerable<(Part part, Material material)> Parts(Materials materials)
    {
        // This is an iterator, so each enumeration creates new parts without their cached
        // surfaces. Store the result if the parts are built more than once.
        yield return (Head(), materials.Skin);
        yield return (Hands(), materials.Skin);
        yield return (Top(), materials.Cloth);
        yield return (villager.IsWoman ? Skirt() : Trousers(), materials.Cloth);
        yield return (Boots(), materials.Leather);
        yield return (Hair("Hair", wardrobe.Hair(villager.Hair), 900), materials.Hair);
        if (villager.HasBeard)
            yield return (Hair("Beard", wardrobe.Beard(), 650), materials.Hair);
        if (villager.HasHat)
            yield return (Hat(), materials.Cloth);
    }

    /// <summary>Returns the shape of the entire character.</summary>
    public static Form Together(IEnumerable<Part> parts) => Melt(0.001f, [.. parts.Select(part => part.Form)]);

    /// <summary>Returns the entire character as one part, which is used when it is only a few pixels wide.</summary>
    public static Part Join(IEnumerable<Part> parts, Form whole) =>
        new()
        {
            Name = "Figure",
            Form = whole,
            Box = new(new(0f, 0.95f, 0f), new(1.6f, 2.1f, 0.8f)),
            Cell = 0.025f,
            Triangles = 140,
            Follows = bone =>
                !bone.Name.StartsWith("Toes") && !Array.Exists(Finger.All, finger => bone.Name.StartsWith(finger.Name)),
            Softness = 0.06f,
            Color = p => parts.MinBy(part => part.Form(p))!.Color(p),
        };

    /// <summary>
    /// The hat follows the head bone only and thus stays rigid. The red band depends on the height
    /// that Face.Drawn returns, not on that of the position itself.
    /// </summary>
    static Part Hat() =>
        new()
        {
            Name = "Hat",
            Form = Wardrobe.Hat(),
            Box = new(new(0f, 1.76f, 0f), new(0.5f, 0.25f, 0.5f)),
            Cell = 0.006f,
            Triangles = 500,
            Follows = bone => bone.Name == "Head",
            Color = p => Face.Drawn(p).y is > 1.745f and < 1.768f ? new(0.45f, 0.14f, 0.1f) : new(0.78f, 0.65f, 0.4f),
        };

    Part Boots() =>
        Garment(
            "Boots",
            Wardrobe.Boots(villager.IsWoman ? 0.2f : 0.34f),
            800,
            new(0f, 0.2f, 0.05f),
            new(0.4f, 0.5f, 0.5f),
            _ => leather
        );

    /// <summary>Creates the upper garments. Layers that move together are one part with several colors.</summary>
    Part Top()
    {
        // The belt and the waistcoat are derived from the shirt, so it comes first. The color
        // function tests the waistcoat before the belt, so the waistcoat wins where both are
        // close. The tolerance of 0.003 is needed because blending moves the joint surface
        // slightly outside the separate forms.
        Form shirt = wardrobe.Shirt();
        Form belt = villager.IsWoman ? Nothing : Wardrobe.Belt(shirt);
        Form waistcoat = villager.HasWaistcoat ? wardrobe.Waistcoat(shirt) : Nothing;
        return Garment(
            "Shirt",
            Melt(0.003f, shirt, belt, waistcoat),
            villager.HasWaistcoat ? 2300 : 1700,
            new(0f, 1.15f, 0f),
            new(1.3f, 0.85f, 0.5f),
            p =>
                waistcoat(p) < 0.003f ? villager.Over
                : belt(p) < 0.003f ? leather
                : villager.Shirt
        );
    }

    /// <summary>Creates a coat that covers the shirt, with a scarf.</summary>
    public Part Coat(Color cloth, Color trim)
    {
        // The trim of scarf and border takes precedence over the belt. The belt is only a color,
        // without a form: a band from 0.986 to 1.034 in height, limited to 0.25 on each side of
        // the middle so that it does not continue further out.
        Form coat = wardrobe.Coat();
        Form border = Wardrobe.Border(coat);
        Form scarf = Wardrobe.Scarf();
        return Garment(
            "Coat",
            Melt(0.003f, coat, border, scarf),
            2400,
            new(0f, 1.02f, 0f),
            new(1.35f, 1.1f, 0.65f),
            p =>
                scarf(p) < 0.003f || border(p) < 0.003f ? trim
                : MathF.Abs(p.y - 1.01f) < 0.024f && MathF.Abs(p.x) < 0.25f ? leather
                : cloth
        );
    }

    Part Trousers() =>
        Garment("Trousers", wardrobe.Trousers(), 900, new(0f, 0.6f, 0f), new(0.5f, 0.95f, 0.4f), _ => villager.Legs);

    Part Skirt()
    {
        // The apron is derived from the skirt. It shares the color Over with the waistcoat, so a
        // villager with both gets them in the same color.
        Form skirt = wardrobe.Skirt();
        Form apron = villager.HasApron ? Wardrobe.Apron(skirt) : Nothing;
        return Garment(
            "Skirt",
            Melt(0.003f, skirt, apron),
            1300,
            new(0f, 0.6f, 0f),
            new(0.75f, 1.05f, 0.75f),
            p => apron(p) < 0.003f ? villager.Over : villager.Legs
        );
    }

    /// <summary>
    /// Stands for a missing layer. A constant distance of 1 never passes the color tests below
    /// 0.003, and near a surface it does not affect Melt: the union of 0.01 and 1 with a width of
    /// 0.003 is still 0.01.
    /// </summary>
    static float Nothing(Vector3 p) => 1f;

    /// <summary>
    /// The pattern lets villagers with the same value of IsWoman share one surface, so the form may
    /// depend on nothing else and the color must be uniform. The half-space keeps what is above
    /// 1.41. The box starts at 1.39, which leaves room to close the neck at the cut.
    /// </summary>
    Part Head() =>
        new()
        {
            Name = "Head",
            Pattern = villager.IsWoman ? "Woman's head" : "Man's head",
            Form = Both(body.Head, Beyond(new(0f, 1.41f, 0f), Vector3.up)),
            Box = new(new(0f, 1.61f, 0f), new(0.25f, 0.44f, 0.32f)),
            Cell = 0.0032f,
            Triangles = 2400,
            Follows = bone => bone.Name is "Head" or "Neck" or "UpperChest",
            Softness = 0.02f,
            Color = _ => villager.Skin,
            Tint = Face.Blush,
        };

    /// <summary>
    /// Men and women share this key, so the villager built first supplies the surface for all.
    /// Small softness keeps the fingers apart: 0.007 / 0.0038 squared is about 3.4, so the weights
    /// are smoothed 3 times.
    /// </summary>
    Part Hands() =>
        new()
        {
            Name = "Hands",
            Pattern = "Hands",
            Form = body.Hands,
            Box = new(new(0f, 0.97f, 0f), new(1.5f, 0.36f, 0.2f)),
            Cell = 0.0038f,
            Triangles = 1300,
            Follows = bone =>
                bone.Name.StartsWith("Hand") || Array.Exists(Finger.All, finger => bone.Name.StartsWith(finger.Name)),
            Softness = 0.007f,
            Color = _ => villager.Skin,
        };

    /// <summary>
    /// Short hair follows the head alone and stays rigid. Long hair may also follow the upper
    /// chest, so that its weights blend between the two bones.
    /// </summary>
    static Part Hair(string name, Form form, int triangles, Color color, bool isLong) =>
        new()
        {
            Name = name,
            Form = form,
            Box = new(new(0f, 1.58f, -0.02f), new(0.29f, 0.56f, 0.4f)),
            Cell = 0.0048f,
            Triangles = triangles,
            Follows = bone => bone.Name == "Head" || isLong && bone.Name == "UpperChest",
            Softness = 0.03f,
            Tile = 0.12f,
            IsHair = true,
            Color = _ => color,
        };

    /// <summary>
    /// A beard passes through here too, so a braid would also let the beard follow the upper chest.
    /// </summary>
    Part Hair(string name, Form form, int triangles) =>
        Hair(name, form, triangles, villager.HairColor, villager.Hair == HairStyle.Braid);

    /// <summary>
    /// The name is more than a label: it selects the bones and the softness. Weights are smoothed
    /// (softness / cell)² times, which is 73 rounds for a skirt but 18 for other garments.
    /// </summary>
    static Part Garment(string name, Form form, int triangles, Vector3 middle, Vector3 size, Func<Vector3, Color> color) =>
        new()
        {
            Name = name,
            Form = form,
            Box = new(middle, size),
            Cell = 0.0105f,
            Triangles = triangles,
            Follows = bone => MovesCloth(name, bone.Name),
            Softness = name == "Skirt" ? 0.09f : 0.045f,
            Color = color,
        };

    /// <summary>
    /// Only these bones can get weight, so a boot never follows the hips. The prefixes cover all
    /// bones whose names start with them. Shirt and coat use the last case, and so does any new
    /// garment name that is not listed.
    /// </summary>
    static bool MovesCloth(string garment, string bone) =>
        garment switch
        {
            "Boots" => bone.StartsWith("LowerLeg") || bone.StartsWith("Foot") || bone.StartsWith("Toes"),
            "Trousers" or "Skirt" => bone is "Hips" or "Spine" || bone.StartsWith("UpperLeg") || bone.StartsWith("LowerLeg"),
            _ => bone is "Hips" or "Spine" or "Chest" or "UpperChest"
                || bone.StartsWith("UpperLeg")
                || bone.StartsWith("Shoulder")
                || bone.StartsWith("UpperArm")
                || bone.StartsWith("LowerArm"),
        };
}
