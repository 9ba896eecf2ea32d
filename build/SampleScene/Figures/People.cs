/*
 * Builds the villagers, two coats and the crowd variants in the constructor and exposes them as
 * lists. The clips and the override controller come first, because each villager made afterwards
 * takes that shared controller. Making a villager turns the parts from a Tailor into meshes with
 * two coarser levels, hangs them on a new skeleton, and then reuses the same parts for a crowd
 * figure. On the way, AddMesh names the meshes and collects them in Meshes.
 */
using Engine;
using SampleScene.Motions;
using SampleScene.Places;

namespace SampleScene.Figures;

/// <summary>The villagers as templates, with the skeleton and clips that they share.</summary>
sealed class People
{
    const string RoleController = "Assets/Content/Actor/Animator/RoleAnimator2/RoleAnimator2.controller";

    /// <summary>
    /// ClipsOfCrowd compares these with the clip names exactly. A name without a matching clip is
    /// dropped silently, so renaming a clip means changing it here too.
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
    /// The names become prefixes of object and mesh names, so keep them distinct. The constructor
    /// also picks the entry at index 1 for the coats.
    /// </summary>
    static readonly Villager[] villagers =
    [
        new("Smith", IsWoman: false) { HasBeard = true, HasWaistcoat = true },
        new("Farmer", IsWoman: false)
        {
            HasHat = true,
            Shirt = new(0.42f, 0.5f, 0.56f),
            Legs = new(0.43f, 0.38f, 0.3f),
            HairColor = new(0.5f, 0.38f, 0.2f),
            Skin = new(0.8f, 0.58f, 0.45f),
        },
        new("Baker", IsWoman: true)
        {
            Hair = HairStyle.Bun,
            HasApron = true,
            Legs = new(0.24f, 0.33f, 0.45f),
            Over = new(0.85f, 0.82f, 0.75f),
            HairColor = new(0.45f, 0.25f, 0.12f),
        },
        new("Weaver", IsWoman: true)
        {
            Hair = HairStyle.Braid,
            HasWaistcoat = true,
            Shirt = new(0.85f, 0.78f, 0.62f),
            Legs = new(0.5f, 0.18f, 0.14f),
            Over = new(0.22f, 0.27f, 0.2f),
            HairColor = new(0.13f, 0.09f, 0.07f),
            Skin = new(0.72f, 0.5f, 0.38f),
            Iris = new(0.3f, 0.2f, 0.12f),
        },
    ];

    readonly Materials materials;

    public People(Materials materials)
    {
        this.materials = materials;
        Clips = [Gestures.Stand(), Walking.Walk(), .. Gestures.States(), .. Fighting.All(), Casting.Throw()];
        AnimatorController role =
            Resources.Load<AnimatorController>(RoleController)
            ?? throw new InvalidOperationException($"The controller {RoleController} does not exist.");
        // Clips are matched by name. Find returns null for a clip of the controller that has no
        // counterpart in Clips.
        Controller = new(role) { name = "Villager" };
        Controller.ApplyOverrides(
            role.animationClips.Select(clip => new ClipOverride(clip, Clips.Find(own => own.name == clip.name)))
        );
        foreach (Villager villager in villagers)
            All.Add(Make(villager));
        // The coats are cut for a man's body. The tailor passes only IsWoman on to body and
        // wardrobe, and Coat gets its colors as arguments, so the farmer's own colors do not
        // matter here.
        var tailor = new Tailor(villagers[1]);
        Clothes =
        [
            Make("BlueCoat", tailor.Coat(new(0.16f, 0.24f, 0.42f), new(0.75f, 0.58f, 0.3f))),
            Make("RedCoat", tailor.Coat(new(0.5f, 0.12f, 0.1f), new(0.8f, 0.76f, 0.68f))),
        ];
    }

    public List<AnimationClip> Clips { get; }

    /// <summary>Gets the clips for crowds: standing, walking, talking and gestures.</summary>
    public AnimationClip[] ClipsOfCrowd => [.. Clips.Where(clip => crowdClips.Contains(clip.name))];
    public AnimatorOverrideController Controller { get; }
    public List<Mesh> Meshes { get; } = [];
    public List<SceneObject> All { get; } = [];

    /// <summary>
    /// Gets clothes that men can wear. Each garment has its own bones, which correspond to the bones of the character by name.
    /// </summary>
    public List<SceneObject> Clothes { get; }

    /// <summary>Gets variants of the villagers for crowds.</summary>
    public List<SceneObject> Crowd { get; } = [];

    SceneObject Make(Villager villager)
    {
        var person = new SceneObject(villager.Name);
        person.AddComponent<Animator>().controller = Controller;
        List<Transform> bones = AddBones(person);
        (Part part, Material material)[] parts = [.. new Tailor(villager).Parts(materials)];
        // All parts together cast the ambient occlusion, so that a garment also darkens the skin
        // next to it.
        Form whole = Tailor.Together(parts.Select(piece => piece.part));
        // Parts are built in parallel, and AsOrdered keeps meshes[i] matched to parts[i]. Showing
        // them stays sequential, because Show appends to the shared list Meshes.
        Mesh[] meshes =
        [
            .. parts.AsParallel().AsOrdered().Select(piece => InSteps(piece.part, whole, FarDetail(piece.part, villager))),
        ];
        for (int i = 0; i < parts.Length; i++)
            Show(person, parts[i].part.Name, meshes[i], parts[i].material, bones);
        Mesh eyes = EyesInSteps(villager);
        // The eyes are inside the head, so they need no shadows.
        Show(person, "Eyes", eyes, materials.Eyes, bones).shadowCastingMode = ShadowCastingMode.Off;
        // The crowd figure starts with the coarser eyes. Its parts are the same objects as above,
        // so their sampled surfaces are reused instead of being computed again.
        AddToCrowd(villager, parts, whole, eyes.coarser!);
        return person;
    }

    SceneObject Make(string name, Part piece)
    {
        var garment = new SceneObject(name);
        // The garment is its own occluder, because its wearer is not known here. It also gets a
        // skeleton of its own.
        Show(garment, piece.Name, InSteps(piece, piece.Form, CrowdFigure.BeltDetail), materials.Cloth, AddBones(garment));
        return garment;
    }

    /// <summary>
    /// Creates the mesh of a part with two coarser meshes. The last one has the fraction <paramref name="farDetail"/> of the
    /// triangles.
    /// </summary>
    static Mesh InSteps(Part part, Form whole, float farDetail)
    {
        // The first build samples the surface and keeps it in the part. The next two only simplify
        // that result.
        Mesh mesh = part.Build(whole);
        // The square root puts the middle level at an equal ratio between its neighbors. For
        // example, a far fraction of 0.16 gives 0.4, so each step divides the triangles by 2.5.
        mesh.coarser = part.Build(whole, MathF.Sqrt(farDetail));
        mesh.coarser.coarser = part.Build(whole, farDetail, isFar: true);
        if (part.IsHair)
        {
            CrowdFigure.Lift(mesh.coarser, 0.003f);
            CrowdFigure.LiftHair(mesh.coarser.coarser);
        }
        return mesh;
    }

    /// <summary>Creates the mesh of the eyes with a coarser mesh. The coarsest mesh is empty.</summary>
    static Mesh EyesInSteps(Villager villager)
    {
        Mesh eyes = Eyes.Build(villager.Iris, villager.HairColor);
        eyes.coarser = CrowdFigure.Lift(Eyes.Build(villager.Iris, villager.HairColor, sides: 6), 0.0022f);
        eyes.coarser.coarser = new() { bindposes = eyes.bindposes };
        return eyes;
    }

    /// <summary>
    /// The order matters: hair and head are tested before the garments. Only a man's shirt includes
    /// a belt, so a woman's shirt falls through to the general fraction. The names must match those
    /// that Tailor assigns.
    /// </summary>
    static float FarDetail(Part part, Villager villager) =>
        IsOfHead(part) ? CrowdFigure.HeadDetail
        : part.Name == "Shirt" && !villager.IsWoman ? CrowdFigure.BeltDetail
        : IsHat(part) ? CrowdFigure.HatDetail
        : CrowdFigure.Detail;

    static bool IsOfHead(Part part) => part.IsHair || part.Name == "Head";

    static bool IsHat(Part part) => part.Name == "Hat";

    /// <summary>
    /// The list has the order of Bones.All, which the bone indices in the meshes refer to.
    /// </summary>
    static List<Transform> AddBones(SceneObject figure)
    {
        var bones = new List<Transform>();
        foreach (Bone bone in Bones.All)
        {
            // A parent must precede its children in Bones.All, because it is looked up among the
            // bones created so far. Places are absolute, so the parent's place is subtracted: a
            // bone at height 1.2 below a parent at 1.0 gets the offset 0.2.
            var (above, place) =
                bone.Parent < 0 ? (figure, default) : (bones[bone.Parent].sceneObject, Bones.All[bone.Parent].Place);
            bones.Add(Placing.AddPart(above, bone.Name, bone.Place - place).transform);
        }
        return bones;
    }

    void AddToCrowd(Villager villager, (Part part, Material material)[] parts, Form whole, Mesh eyes)
    {
        var figure = new CrowdFigure();
        foreach (var (part, material) in parts)
        {
            // The crowd starts at the fraction where a single character ends. A head then goes on
            // with a quarter of that, other parts with 0.4 of it.
            float detail = FarDetail(part, villager);
            Mesh mesh = part.Build(whole, detail);
            mesh.coarser = part.Build(whole, detail * (IsOfHead(part) ? 0.25f : 0.4f), isFar: true);
            for (Mesh? hair = part.IsHair ? mesh : null; hair is not null; hair = hair.coarser)
                CrowdFigure.LiftHair(hair);
            // From this level on, the joined mesh below replaces the parts, so they become empty.
            // The hat is left out of the joined mesh and keeps 4 percent of its triangles, which
            // is 20 of 500.
            mesh.coarser.coarser = IsHat(part) ? part.Build(whole, 0.04f, isFar: true) : new();
            figure.Add(mesh, material);
        }
        figure.Add(eyes, materials.Eyes);
        // At a distance, everything is one mesh except for the hat, whose brim would disappear.
        Part[] joined = [.. parts.Select(piece => piece.part).Where(part => !IsHat(part))];
        Part all = Tailor.Join(joined, Tailor.Together(joined));
        Mesh far = all.Build(whole, isFar: true);
        far.coarser = all.Build(whole, 0.45f, isFar: true);
        far.coarser.coarser = all.Build(whole, 0.2f, isFar: true);
        // Two empty levels come first, so that the joined mesh appears at the level where the
        // separate parts become empty. Its own coarser levels follow as the fourth and fifth.
        figure.Add(new() { coarser = new() { coarser = far } }, materials.Cloth);
        // The next statement takes its mesh from the last object added here, so nothing may be
        // added to Crowd in between.
        Crowd.AddRange(figure.Build(villager.Name, materials.Cloth, materials.DyedCloths));
        // These meshes have fewer details than single characters, so they are used from a shorter distance.
        AddMesh(Crowd[^1].GetComponent<SkinnedMeshRenderer>()!.sharedMesh!, villager.Name + "InCrowd", coarserFrom: 0.34f);
    }

    SkinnedMeshRenderer Show(SceneObject person, string name, Mesh mesh, Material material, List<Transform> bones)
    {
        AddMesh(mesh, person.name + name);
        SkinnedMeshRenderer renderer = Placing.AddPart(person, name).AddComponent<SkinnedMeshRenderer>();
        renderer.sharedMesh = mesh;
        renderer.bones = [.. bones];
        renderer.rootBone = bones[0];
        renderer.sharedMaterial = material;
        return renderer;
    }

    /// <summary>
    /// Adds a mesh after its coarser mesh, because it refers to that mesh. Use a smaller factor than for houses, because the
    /// details of characters disappear earlier.
    /// </summary>
    void AddMesh(Mesh mesh, string name, float coarserFrom = 0.3f, int step = 0)
    {
        // The hair of Smith becomes SmithHair, SmithHairFar1 and SmithHairFar2. They are added in
        // reverse order, the coarsest first.
        mesh.name = step == 0 ? name : $"{name}Far{step}";
        mesh.coarserFrom = coarserFrom;
        if (mesh.coarser is { } coarser)
            AddMesh(coarser, name, coarserFrom, step + 1);
        Meshes.Add(mesh);
    }
}
