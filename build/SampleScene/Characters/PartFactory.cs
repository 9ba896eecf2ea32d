/*
 * Turns a VillagerStyle into the separate parts of one villager, each described by a distance
 * function. The constructor prepares the body and wardrobe, and the Create methods wrap their
 * shapes, alone or blended, in a CharacterPart with a box, grid size, triangle count, moving bones
 * and color function. CreateParts chooses parts by style and pairs them with materials; the coat
 * is not among them and is requested separately through CreateCoat. CombineShapes merges parts
 * into one distance function, which CombineParts takes as the shape of the coarse figure. Shapes
 * and color functions share the space of the character, so a color can depend on which layer is
 * near a point.
 */
using Engine;
using static SampleScene.Characters.DistanceFunctions;

namespace SampleScene.Characters;

/// <summary>Creates the parts of a villager: body and clothes.</summary>
sealed class PartFactory
{
    static readonly Color leather = new(0.27f, 0.17f, 0.1f);

    readonly Anatomy body;
    readonly ClothingShapes wardrobe;
    readonly VillagerStyle villager;

    public PartFactory(VillagerStyle villager)
    {
        this.villager = villager;
        // The wardrobe is built from the body, so the body must come first. Both receive only
        // IsWoman from the style; the other options are read when a part is created.
        body = new(villager.IsWoman);
        wardrobe = new(body, villager.IsWoman);
    }

    /// <summary>Returns all visible parts except for the eyes, with their materials.</summary>
    public IEnumerable<(CharacterPart part, Material material)> CreateParts(Materials materials)
    {
        // Nothing runs until the result is enumerated, and each enumeration builds new parts. The
        // color function of CombineParts goes through its parts for every point, so store the
        // parts in a list before passing them there.
        yield return (CreateHead(), materials.Skin);
        yield return (CreateHands(), materials.Skin);
        yield return (CreateTop(), materials.Cloth);
        yield return (villager.IsWoman ? CreateSkirt() : CreateTrousers(), materials.Cloth);
        yield return (CreateBoots(), materials.Leather);
        yield return (CreateHair("Hair", wardrobe.CreateHair(villager.HairStyle), 900), materials.Hair);
        if (villager.HasBeard)
            yield return (CreateHair("Beard", wardrobe.CreateBeard(), 650), materials.Hair);
        if (villager.HasHat)
            yield return (CreateHat(), materials.Cloth);
    }

    /// <summary>Returns the shape of the entire character.</summary>
    public static SignedDistance CombineShapes(IEnumerable<CharacterPart> parts) =>
        Blend(0.001f, [.. parts.Select(part => part.Shape)]);

    /// <summary>
    /// Combines the parts of a character into a single part, which is drawn when the character is only a few pixels wide.
    /// </summary>
    public static CharacterPart CombineParts(IEnumerable<CharacterPart> parts, SignedDistance characterShape) =>
        new()
        {
            Name = "Figure",
            Shape = characterShape,
            Bounds = new(new(0f, 0.95f, 0f), new(1.6f, 2.1f, 0.8f)),
            CellSize = 0.025f,
            TriangleCount = 140,
            IsMovedBy = bone =>
                !bone.Name.StartsWith("Toes") && !Array.Exists(Finger.All, finger => bone.Name.StartsWith(finger.Name)),
            BlendDistance = 0.06f,
            GetColor = p => parts.MinBy(part => part.Shape(p))!.GetColor(p),
        };

    /// <summary>
    /// Only the head bone moves the hat, so SkinWeights skips smoothing and no BlendDistance is
    /// needed. The colored band is given in head coordinates: 1.745 to 1.768 there is a height of
    /// about 1.740 to 1.765 on the character, because ToCharacter enlarges by 1.09 from the neck.
    /// </summary>
    static CharacterPart CreateHat() =>
        new()
        {
            Name = "Hat",
            Shape = ClothingShapes.CreateHat(),
            Bounds = new(new(0f, 1.76f, 0f), new(0.5f, 0.25f, 0.5f)),
            CellSize = 0.006f,
            TriangleCount = 500,
            IsMovedBy = bone => bone.Name == "Head",
            GetColor = p => HeadShape.ToModel(p).y is > 1.745f and < 1.768f ? new(0.45f, 0.14f, 0.1f) : new(0.78f, 0.65f, 0.4f),
        };

    CharacterPart CreateBoots() =>
        CreateGarment(
            "Boots",
            ClothingShapes.CreateBoots(villager.IsWoman ? 0.2f : 0.34f),
            800,
            new(0f, 0.2f, 0.05f),
            new(0.4f, 0.5f, 0.5f),
            _ => leather
        );

    /// <summary>Creates the upper garments. Layers that move together are one part with several colors.</summary>
    CharacterPart CreateTop()
    {
        // The belt and waistcoat are derived from the shirt, so the shirt is created first. A
        // missing layer becomes EmptyShape, which lets the blend and the color function below work
        // without special cases.
        SignedDistance shirt = wardrobe.CreateShirt();
        SignedDistance belt = villager.IsWoman ? EmptyShape : ClothingShapes.CreateBelt(shirt);
        SignedDistance waistcoat = villager.HasWaistcoat ? wardrobe.CreateWaistcoat(shirt) : EmptyShape;
        // A point takes the color of a layer if it is less than 3 mm outside that layer's surface,
        // or inside it. The waistcoat is tested first, so it hides the belt where both are near.
        return CreateGarment(
            "Shirt",
            Blend(0.003f, shirt, belt, waistcoat),
            villager.HasWaistcoat ? 2300 : 1700,
            new(0f, 1.15f, 0f),
            new(1.3f, 0.85f, 0.5f),
            p =>
                waistcoat(p) < 0.003f ? villager.OuterColor
                : belt(p) < 0.003f ? leather
                : villager.ShirtColor
        );
    }

    /// <summary>Creates a coat that covers the shirt, with a scarf.</summary>
    public CharacterPart CreateCoat(Color cloth, Color trim)
    {
        SignedDistance coat = wardrobe.CreateCoat();
        SignedDistance border = ClothingShapes.CreateCoatTrim(coat);
        SignedDistance scarf = ClothingShapes.CreateScarf();
        // The belt of the coat is only a color, for y from 0.986 to 1.034. The limit on x keeps it
        // off the sleeves, because the half-lowered arms pass through the same height farther out.
        // Scarf and border are tested first and win over it.
        return CreateGarment(
            "Coat",
            Blend(0.003f, coat, border, scarf),
            2400,
            new(0f, 1.02f, 0f),
            new(1.35f, 1.1f, 0.65f),
            p =>
                scarf(p) < 0.003f || border(p) < 0.003f ? trim
                : MathF.Abs(p.y - 1.01f) < 0.024f && MathF.Abs(p.x) < 0.25f ? leather
                : cloth
        );
    }

    /// <summary>
    /// The box ends at y = 0.6 - 0.475 = 0.125, above the ankle joint at 0.085. It overlaps the box
    /// of the boots, which reaches up to 0.45.
    /// </summary>
    CharacterPart CreateTrousers() =>
        CreateGarment(
            "Trousers",
            wardrobe.CreateTrousers(),
            900,
            new(0f, 0.6f, 0f),
            new(0.5f, 0.95f, 0.4f),
            _ => villager.LegsColor
        );

    CharacterPart CreateSkirt()
    {
        SignedDistance skirt = wardrobe.CreateSkirt();
        SignedDistance apron = villager.HasApron ? ClothingShapes.CreateApron(skirt) : EmptyShape;
        return CreateGarment(
            "Skirt",
            Blend(0.003f, skirt, apron),
            1300,
            new(0f, 0.6f, 0f),
            new(0.75f, 1.05f, 0.75f),
            p => apron(p) < 0.003f ? villager.OuterColor : villager.LegsColor
        );
    }

    /// <summary>
    /// A constant distance of 1 is never inside, so it adds no surface. SmoothMinimum ignores it
    /// wherever the other shape is nearer by at least the blend width, and it fails the 0.003 color
    /// tests.
    /// </summary>
    static float EmptyShape(Vector3 p) => 1f;

    /// <summary>
    /// The half-space keeps what is above y = 1.41. The box starts at 1.39, so the cut lies within
    /// it and the neck gets a closed lower end. The sharing key names only the sex, as the head
    /// shape has no other input from the style; the skin color is supplied separately by GetColor.
    /// </summary>
    CharacterPart CreateHead() =>
        new()
        {
            Name = "Head",
            SharingKey = villager.IsWoman ? "Woman's head" : "Man's head",
            Shape = Intersect(body.Head, HalfSpace(new(0f, 1.41f, 0f), Vector3.up)),
            Bounds = new(new(0f, 1.61f, 0f), new(0.25f, 0.44f, 0.32f)),
            CellSize = 0.0032f,
            TriangleCount = 2400,
            IsMovedBy = bone => bone.Name is "Head" or "Neck" or "UpperChest",
            BlendDistance = 0.02f,
            GetColor = _ => villager.SkinColor,
            GetTint = HeadShape.GetSkinTint,
        };

    CharacterPart CreateHands() =>
        new()
        {
            Name = "Hands",
            SharingKey = "Hands",
            Shape = body.Hands,
            Bounds = new(new(0f, 0.97f, 0f), new(1.5f, 0.36f, 0.2f)),
            CellSize = 0.0038f,
            TriangleCount = 1300,
            IsMovedBy = bone =>
                bone.Name.StartsWith("Hand") || Array.Exists(Finger.All, finger => bone.Name.StartsWith(finger.Name)),
            BlendDistance = 0.007f,
            GetColor = _ => villager.SkinColor,
        };

    /// <summary>
    /// Long hair also follows the upper chest, so that its lower end does not swing rigidly with
    /// the head. With the head as the only bone, BlendDistance has no effect.
    /// </summary>
    static CharacterPart CreateHair(string name, SignedDistance shape, int triangles, Color color, bool isLong) =>
        new()
        {
            Name = name,
            Shape = shape,
            Bounds = new(new(0f, 1.58f, -0.02f), new(0.29f, 0.56f, 0.4f)),
            CellSize = 0.0048f,
            TriangleCount = triangles,
            IsMovedBy = bone => bone.Name == "Head" || isLong && bone.Name == "UpperChest",
            BlendDistance = 0.03f,
            TextureSize = 0.12f,
            IsHair = true,
            GetColor = _ => color,
        };

    /// <summary>
    /// The beard passes through here too, so the Braid style adds the upper chest to its bones as
    /// well.
    /// </summary>
    CharacterPart CreateHair(string name, SignedDistance shape, int triangles) =>
        CreateHair(name, shape, triangles, villager.HairColor, villager.HairStyle == HairStyle.Braid);

    /// <summary>
    /// The name is more than a label: it selects the bones in MovesCloth and the blend distance, so
    /// renaming a garment can change how it deforms. SkinWeights squares BlendDistance / CellSize
    /// to get its smoothing passes: 18 for 0.045, but 73 for the skirt's 0.09, which spreads the
    /// motion of the legs more widely.
    /// </summary>
    static CharacterPart CreateGarment(
        string name,
        SignedDistance shape,
        int triangles,
        Vector3 center,
        Vector3 size,
        Func<Vector3, Color> color
    ) =>
        new()
        {
            Name = name,
            Shape = shape,
            Bounds = new(center, size),
            CellSize = 0.0105f,
            TriangleCount = triangles,
            IsMovedBy = bone => MovesCloth(name, bone.Name),
            BlendDistance = name == "Skirt" ? 0.09f : 0.045f,
            GetColor = color,
        };

    /// <summary>
    /// Prefixes match both sides, such as UpperLegR and UpperLegL. The default case serves the
    /// shirt and the coat; it includes the upper legs, so that a hem follows them. Any new garment
    /// name lands there too.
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
