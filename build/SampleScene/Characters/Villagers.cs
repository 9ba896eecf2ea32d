/*
 * Builds the villagers in the constructor: first the shared clips, then the controller that plays
 * them, then a template per style and two coats as separate garments. A template gets its bones
 * from Skeleton.All and skinned parts whose meshes carry two coarser levels. The same step makes
 * the crowd variants, so Meshes, Templates and Crowd grow together. Later steps read what earlier
 * ones stored, so their order matters.
 */
using Engine;
using SampleScene.Motions;
using SampleScene.Scenery;

namespace SampleScene.Characters;

/// <summary>The villagers as templates, with the skeleton and clips that they share.</summary>
sealed class Villagers
{
    const string RoleController = "Assets/Content/Actor/Animator/RoleAnimator2/RoleAnimator2.controller";

    /// <summary>
    /// These names are compared with clip names, so one without a matching clip is dropped
    /// silently. CrowdClips follows the order of Clips, not of this list.
    /// </summary>
    static readonly string[] crowdClips =
    [
        "StartPose",
        "Move",
        "State1",
        "State2",
        "State3",
        "State5",
        "State7",
        "State8",
        "State9",
        "State11",
    ];

    /// <summary>
    /// The constructor takes the second entry as the model for the coats, so the order matters. The
    /// names also become template names, by which FiresideCutin finds Weaver and Smith.
    /// </summary>
    static readonly VillagerStyle[] villagers =
    [
        new("Smith", IsWoman: false) { HasBeard = true, HasWaistcoat = true },
        new("Farmer", IsWoman: false)
        {
            HasHat = true,
            ShirtColor = new(0.42f, 0.5f, 0.56f),
            LegsColor = new(0.43f, 0.38f, 0.3f),
            HairColor = new(0.5f, 0.38f, 0.2f),
            SkinColor = new(0.8f, 0.58f, 0.45f),
        },
        new("Baker", IsWoman: true)
        {
            HairStyle = HairStyle.Bun,
            HasApron = true,
            LegsColor = new(0.24f, 0.33f, 0.45f),
            OuterColor = new(0.85f, 0.82f, 0.75f),
            HairColor = new(0.45f, 0.25f, 0.12f),
        },
        new("Weaver", IsWoman: true)
        {
            HairStyle = HairStyle.Braid,
            HasWaistcoat = true,
            ShirtColor = new(0.85f, 0.78f, 0.62f),
            LegsColor = new(0.5f, 0.18f, 0.14f),
            OuterColor = new(0.22f, 0.27f, 0.2f),
            HairColor = new(0.13f, 0.09f, 0.07f),
            SkinColor = new(0.72f, 0.5f, 0.38f),
            IrisColor = new(0.3f, 0.2f, 0.12f),
        },
    ];

    readonly Materials materials;

    public Villagers(Materials materials)
    {
        this.materials = materials;
        Clips =
        [
            Gestures.CreateStand(),
            Walking.CreateWalk(),
            .. Gestures.CreateStates(),
            .. Fighting.CreateAll(),
            Casting.CreateThrow(),
        ];
        AnimatorController roleController =
            Resources.Load<AnimatorController>(RoleController)
            ?? throw new InvalidOperationException($"The controller {RoleController} does not exist.");
        Controller = new(roleController) { name = "Villager" };
        // Pairs each clip of the controller with the first clip of the same name in Clips. Find
        // gives null when there is none, so a renamed clip leaves a pair without a replacement.
        Controller.ApplyOverrides(
            roleController.animationClips.Select(clip => new ClipOverride(
                clip,
                Clips.Find(candidate => candidate.name == clip.name)
            ))
        );
        foreach (VillagerStyle villager in villagers)
            Templates.Add(CreateTemplate(villager));
        // The farmer, a man without a beard or waistcoat, is the model for both coats, so his
        // style and his place in the list matter here.
        var tailor = new PartFactory(villagers[1]);
        Clothes =
        [
            CreateTemplate("BlueCoat", tailor.CreateCoat(new(0.16f, 0.24f, 0.42f), new(0.75f, 0.58f, 0.3f))),
            CreateTemplate("RedCoat", tailor.CreateCoat(new(0.5f, 0.12f, 0.1f), new(0.8f, 0.76f, 0.68f))),
        ];
    }

    public List<AnimationClip> Clips { get; }

    /// <summary>Gets the clips for crowds: standing, walking, talking and gestures.</summary>
    public AnimationClip[] CrowdClips => [.. Clips.Where(clip => crowdClips.Contains(clip.name))];
    public AnimatorOverrideController Controller { get; }
    public List<Mesh> Meshes { get; } = [];
    public List<SceneObject> Templates { get; } = [];

    /// <summary>
    /// Gets clothes that men can wear. Each garment has its own bones, which correspond to the bones of the character by name.
    /// </summary>
    public List<SceneObject> Clothes { get; }

    /// <summary>Gets variants of the villagers for crowds.</summary>
    public List<SceneObject> Crowd { get; } = [];

    SceneObject CreateTemplate(VillagerStyle villager)
    {
        var person = new SceneObject(villager.Name);
        person.AddComponent<Animator>().controller = Controller;
        List<Transform> bones = AddBones(person);
        (CharacterPart part, Material material)[] parts = [.. new PartFactory(villager).CreateParts(materials)];
        SignedDistance characterShape = PartFactory.CombineShapes(parts.Select(part => part.part));
        // The parts are built in parallel against the same combined shape, so Build must not
        // change shared state. AsOrdered keeps meshes[i] in step with parts[i], on which the loop
        // below depends.
        Mesh[] meshes =
        [
            .. parts
                .AsParallel()
                .AsOrdered()
                .Select(part => BuildWithDetailLevels(part.part, characterShape, GetFarDetail(part.part, villager))),
        ];
        for (int i = 0; i < parts.Length; i++)
            AddRenderer(person, parts[i].part.Name, meshes[i], parts[i].material, bones);
        Mesh eyes = BuildEyes(villager);
        // The eyes are inside the head, so they need no shadows.
        AddRenderer(person, "Eyes", eyes, materials.Eyes, bones).shadowCastingMode = ShadowCastingMode.Off;
        AddToCrowd(villager, parts, characterShape, eyes.coarser!);
        return person;
    }

    /// <summary>
    /// Makes a garment with its own skeleton. There is no body here, so the part is built against
    /// its own shape.
    /// </summary>
    SceneObject CreateTemplate(string name, CharacterPart part)
    {
        var garment = new SceneObject(name);
        AddRenderer(
            garment,
            part.Name,
            BuildWithDetailLevels(part, part.Shape, CrowdCharacter.BeltDetail),
            materials.Cloth,
            AddBones(garment)
        );
        return garment;
    }

    /// <summary>
    /// Creates the mesh of a part with two coarser meshes. The coarsest mesh has the fraction <paramref name="farDetail"/> of the
    /// triangles.
    /// </summary>
    static Mesh BuildWithDetailLevels(CharacterPart part, SignedDistance characterShape, float farDetail)
    {
        Mesh mesh = part.Build(characterShape);
        // The square root puts the middle level at an equal ratio between both ends: for a
        // farDetail of 0.04, the fractions are 1, 0.2 and 0.04.
        mesh.coarser = part.Build(characterShape, MathF.Sqrt(farDetail));
        mesh.coarser.coarser = part.Build(characterShape, farDetail, isFar: true);
        if (part.IsHair)
        {
            CrowdCharacter.Inflate(mesh.coarser, 0.003f);
            CrowdCharacter.InflateHair(mesh.coarser.coarser);
        }
        return mesh;
    }

    /// <summary>Creates the mesh of the eyes with two coarser meshes. The coarsest mesh is empty.</summary>
    static Mesh BuildEyes(VillagerStyle villager)
    {
        Mesh eyes = Eyes.Build(villager.IrisColor, villager.HairColor);
        eyes.coarser = CrowdCharacter.Inflate(Eyes.Build(villager.IrisColor, villager.HairColor, sides: 6), 0.0022f);
        // Without triangles the eyes vanish at a distance, but the bind poses stay so that the
        // mesh still matches the bones of its renderer.
        eyes.coarser.coarser = new() { bindposes = eyes.bindposes };
        return eyes;
    }

    /// <summary>
    /// The first matching case wins. A part named Shirt gets BeltDetail for a man but falls through
    /// to Detail for a woman.
    /// </summary>
    static float GetFarDetail(CharacterPart part, VillagerStyle villager) =>
        IsOnHead(part) ? CrowdCharacter.HeadDetail
        : part.Name == "Shirt" && !villager.IsWoman ? CrowdCharacter.BeltDetail
        : IsHat(part) ? CrowdCharacter.HatDetail
        : CrowdCharacter.Detail;

    static bool IsOnHead(CharacterPart part) => part.IsHair || part.Name == "Head";

    static bool IsHat(CharacterPart part) => part.Name == "Hat";

    /// <summary>
    /// Skeleton.All must list a parent before its children, because bones[bone.Parent] is read
    /// while the list is still growing. The result keeps that order, so an index means the same
    /// bone in both lists.
    /// </summary>
    static List<Transform> AddBones(SceneObject character)
    {
        var bones = new List<Transform>();
        foreach (Bone bone in Skeleton.All)
        {
            // A child is placed relative to its parent: starts at heights 1 and 1.4 give an offset
            // of 0.4. A negative Parent marks a root, which hangs on the character itself and
            // keeps its full position.
            var (parent, parentPosition) =
                bone.Parent < 0 ? (character, default) : (bones[bone.Parent].sceneObject, Skeleton.All[bone.Parent].Start);
            bones.Add(SceneBuilder.AddPart(parent, bone.Name, bone.Start - parentPosition).transform);
        }
        return bones;
    }

    void AddToCrowd(
        VillagerStyle villager,
        (CharacterPart part, Material material)[] parts,
        SignedDistance characterShape,
        Mesh eyes
    )
    {
        var crowdCharacter = new CrowdCharacter();
        foreach (var (part, material) in parts)
        {
            float detail = GetFarDetail(part, villager);
            Mesh mesh = part.Build(characterShape, detail);
            // Compared with the level before, parts on the head keep a quarter of the detail and
            // other parts keep 0.4. A detail of 0.1 becomes 0.025 or 0.04.
            mesh.coarser = part.Build(characterShape, detail * (IsOnHead(part) ? 0.25f : 0.4f), isFar: true);
            for (Mesh? hair = part.IsHair ? mesh : null; hair is not null; hair = hair.coarser)
                CrowdCharacter.InflateHair(hair);
            // The joined mesh below replaces the parts from this level on, so they become empty.
            // The hat is not in that mesh and keeps a small one of its own.
            mesh.coarser.coarser = IsHat(part) ? part.Build(characterShape, 0.04f, isFar: true) : new();
            crowdCharacter.Add(mesh, material);
        }
        crowdCharacter.Add(eyes, materials.Eyes);
        // At a distance, everything is one mesh except for the hat, whose brim would disappear.
        CharacterPart[] joinedParts = [.. parts.Select(part => part.part).Where(part => !IsHat(part))];
        CharacterPart combinedPart = PartFactory.CombineParts(joinedParts, PartFactory.CombineShapes(joinedParts));
        Mesh farMesh = combinedPart.Build(characterShape, isFar: true);
        farMesh.coarser = combinedPart.Build(characterShape, 0.45f, isFar: true);
        farMesh.coarser.coarser = combinedPart.Build(characterShape, 0.2f, isFar: true);
        // The two empty levels in front move the joined mesh to level 2, where the separate parts
        // end; its coarser versions become levels 3 and 4. Without them, the joined body would
        // overlap the parts at close range.
        crowdCharacter.Add(new() { coarser = new() { coarser = farMesh } }, materials.Cloth);
        // The next statement reads the last variant, so Build has to return at least one, with a
        // renderer and a mesh.
        Crowd.AddRange(crowdCharacter.Build(villager.Name, materials.Cloth, materials.DyedCloths));
        // These meshes have fewer details than single characters, so they are used from a shorter distance.
        AddMesh(Crowd[^1].GetComponent<SkinnedMeshRenderer>()!.sharedMesh!, villager.Name + "InCrowd", coarserFrom: 0.34f);
    }

    /// <summary>
    /// Registers the mesh chain and adds a child that shows it. The first bone must be the root.
    /// The renderer is returned so that the caller can adjust it, as for the eyes.
    /// </summary>
    SkinnedMeshRenderer AddRenderer(SceneObject person, string name, Mesh mesh, Material material, List<Transform> bones)
    {
        AddMesh(mesh, person.name + name);
        SkinnedMeshRenderer renderer = SceneBuilder.AddPart(person, name).AddComponent<SkinnedMeshRenderer>();
        renderer.sharedMesh = mesh;
        renderer.bones = [.. bones];
        renderer.rootBone = bones[0];
        renderer.sharedMaterial = material;
        return renderer;
    }

    /// <summary>
    /// Adds a mesh and its coarser meshes, starting with the coarsest, because each mesh refers to the next coarser mesh. The
    /// factor <paramref name="coarserFrom"/> for the distance of the coarser meshes is below 1, because the details of characters
    /// disappear earlier than those of houses.
    /// </summary>
    void AddMesh(Mesh mesh, string name, float coarserFrom = 0.3f, int detailLevel = 0)
    {
        // For the shirt of the smith, the chain is named SmithShirt, SmithShirtFar1 and
        // SmithShirtFar2.
        mesh.name = detailLevel == 0 ? name : $"{name}Far{detailLevel}";
        mesh.coarserFrom = coarserFrom;
        if (mesh.coarser is { } coarser)
            AddMesh(coarser, name, coarserFrom, detailLevel + 1);
        Meshes.Add(mesh);
    }
}
