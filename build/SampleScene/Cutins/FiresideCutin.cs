/*
 * Assembles a small stage under one root object, which Template hands out. The constructor copies
 * things, houses and plants from a finished village and two people from the villagers' templates,
 * adds lights and views, and binds the camera, both animators and the firelight to the timeline by
 * name. The village must therefore hold its groups before this runs. Setting the layer comes last,
 * because it reaches the objects that exist at that moment.
 */
using Engine;
using Engine.CameraRig;
using Engine.Timelines;
using NimbraRenderer;
using SampleScene.Characters;
using SampleScene.Scenery;
using SampleScene.Shapes;

namespace SampleScene.Cutins;

/// <summary>
/// Creates the set of a cut-in, with two people, a fireplace and the cameras. A timeline of the content defines the action. All
/// objects are on the layer "Cutin".
/// </summary>
sealed class FiresideCutin
{
    public const string Timeline = "Assets/Package/cutins/timelines/ByTheFire.json";

    static readonly Vector3 firePosition = new(0f, 0f, 3.2f);
    static readonly Vector3 weaverPosition = new(-1.15f, 0f, 3.7f);
    static readonly Vector3 smithPosition = new(1.2f, 0f, 3.9f);

    readonly SceneObject root = new("ByTheFire");
    readonly SceneBuilder village;

    public FiresideCutin(SceneBuilder village, Materials materials, Villagers people)
    {
        this.village = village;
        var builder = new MeshBuilder();
        // The top of the ground lies at height 0, where the people and things stand.
        builder.AddBox(new(-20f, -0.4f, -14f), new(20f, 0f, 26f), 2.4f);
        SquareMesh = builder.Build("CutinSquare");
        SceneObject square = Add("Square", default);
        square.AddComponent<MeshFilter>().sharedMesh = SquareMesh;
        square.AddComponent<MeshRenderer>().sharedMaterial = materials.Masonry;
        BuildSet();

        SceneObject light = Add("Firelight", firePosition + new Vector3(0f, 1.2f, -0.2f));
        Light flames = light.AddComponent<Light>();
        flames.color = new(1f, 0.74f, 0.46f);
        (flames.intensity, flames.range) = (3f, 8f);

        // Add light, because the moon alone leaves the faces dark.
        Light moonlight = Add("Moonlight", new(-1.5f, 3f, -1f)).AddComponent<Light>();
        moonlight.color = new(0.72f, 0.8f, 1f);
        (moonlight.intensity, moonlight.range) = (12f, 9f);

        TimelineDirector director = root.AddComponent<TimelineDirector>();
        director.asset = new();
        AssetFormats.Written(Timeline, director.asset);
        // The binding names must be those that the timeline uses. The firelight is bound as an
        // object, the people as animators.
        director.SetBinding("Camera", AddCameras());
        director.SetBinding("Weaver", AddPerson(people, "Weaver", weaverPosition, smithPosition).GetComponent<Animator>());
        director.SetBinding("Smith", AddPerson(people, "Smith", smithPosition, weaverPosition).GetComponent<Animator>());
        director.SetBinding("Firelight", light);
        SetLayer(root.transform, LayerMask.NameToLayer("Cutin"));
    }

    public SceneObject Template => root;
    public Mesh SquareMesh { get; }

    void BuildSet()
    {
        Copy("Things", "Fire Place", firePosition, 0f);
        // Brighter than in the village, because it lights the people until the fire burns.
        Light lampLight = Copy("Things", "Lamp", new(-4f, 0f, 5f), 0f).GetComponentInChildren<Light>()!;
        (lampLight.intensity, lampLight.range) = (18f, 12f);
        Copy("Things", "Barrel", new(2.9f, 0f, 5.3f), 20f);
        Copy("Things", "Barrel", new(3.5f, 0f, 4.8f), 70f);
        Copy("Things", "Crate", new(3.6f, 0f, 5.8f), 15f);
        Copy("Houses", "House 2", new(4.5f, 0f, 13.5f), 195f);
        Copy("Houses", "House 3", new(-9f, 0f, 14.5f), 160f);
        // Nine trees stand 4.2 apart, from x = -17 to 16.6, with an oak at every third place. The
        // term i * 7 % 4 gives 0, 3, 2, 1 and repeats, so the depth varies between 21 and 24
        // without random numbers.
        for (int i = 0; i < 9; i++)
            Copy("Plants", i % 3 == 0 ? "Oak" : "Fir", new(-17f + i * 4.2f, 0f, 21f + i * 7 % 4), i * 50f);
        for (int i = 0; i < 4; i++)
            Copy("Plants", "Bush", new(-5.6f + i * 1.1f, 0f, 8.4f + i % 2 * 0.5f), i * 80f);
    }

    /// <summary>
    /// Creates one real camera and five views. The views are rig cameras that start disabled, so
    /// none is active until something enables it.
    /// </summary>
    Camera AddCameras()
    {
        SceneObject cameraObject = Add("Eye", default);
        cameraObject.AddComponent<NimbraAdditionalCameraData>();
        AddView("Wide", new(-1.6f, 2f, -2.6f), new(-0.2f, 1.3f, 3.8f), 44f);
        AddView("Both", new(0.9f, 1.45f, -0.9f), new(0f, 0.95f, 3.8f), 34f);
        AddView("Weaver", new(-0.55f, 1.5f, 1.7f), weaverPosition + Vector3.up * 1.38f, 32f);
        AddView("Smith", new(0.6f, 1.5f, 1.8f), smithPosition + Vector3.up * 1.42f, 32f);
        AddView("Farewell", new(-1.5f, 1.9f, -3f), new(-0.3f, 1.45f, 3.8f), 42f);
        return cameraObject.AddComponent<Camera>();
    }

    void AddView(string name, Vector3 viewPosition, Vector3 target, float fieldOfView)
    {
        SceneObject view = Add(name, viewPosition);
        view.transform.LookAt(target);
        RigCamera camera = view.AddComponent<RigCamera>();
        camera.lens = new(fieldOfView, 0.1f, 500f);
        camera.enabled = false;
    }

    /// <summary>
    /// For the weaver, the target is 0.45 of the way from (1.2, 0, 3.9) to (0, 0, -1), which is
    /// (0.66, 0, 1.695). The heights are 0, so nobody leans.
    /// </summary>
    SceneObject AddPerson(Villagers people, string name, Vector3 position, Vector3 otherPosition)
    {
        // The name must match a template in Villagers, because Find returns null otherwise.
        SceneObject person = Copy(people.Templates.Find(candidate => candidate.name == name)!, position);
        // Turn halfway between the other person and the camera.
        person.transform.LookAt(Vector3.Lerp(otherPosition, new(0f, 0f, -1f), 0.45f));
        return person;
    }

    /// <summary>
    /// Takes an original from the village by group and name, both of which must exist. The angle
    /// replaces the rotation of the original, while the other overload keeps it.
    /// </summary>
    SceneObject Copy(string group, string name, Vector3 position, float angle)
    {
        Transform groupTransform = village.Roots.Find(root => root.name == group)!.transform;
        SceneObject copy = Copy(groupTransform.Find(name)!.sceneObject, position);
        copy.transform.localEulerAngles = new(0f, angle, 0f);
        return copy;
    }

    SceneObject Copy(SceneObject original, Vector3 position)
    {
        SceneObject copy = Engine.Object.Instantiate(original);
        copy.name = original.name;
        // The copy keeps its local rotation and scale under the new parent; its position is
        // replaced next.
        copy.transform.SetParent(root.transform, worldPositionStays: false);
        copy.transform.localPosition = position;
        return copy;
    }

    SceneObject Add(string name, Vector3 position) => SceneBuilder.AddPart(root, name, position);

    /// <summary>
    /// Visits the object and its descendants, because children do not inherit a layer.
    /// </summary>
    static void SetLayer(Transform current, int layer)
    {
        current.sceneObject.layer = layer;
        for (int i = 0; i < current.childCount; i++)
            SetLayer(current.GetChild(i), layer);
    }
}
