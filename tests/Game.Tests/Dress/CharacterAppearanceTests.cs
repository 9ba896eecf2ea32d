/*
 * Renders four villagers side by side and compares the picture with a stored reference image.
 * `AddVillager` loads the farmer, fixes the pose and may put on a coat, and `Freeze` then replaces
 * the materials. Freezing has to come after dressing so that the coat is frozen too.
 */
using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using PipelineTests;

namespace GameTests.Dress;

/// <summary>Renders a villager of the sample scene: fading out, with a coat, partly frozen and completely frozen.</summary>
public class CharacterAppearanceTests : PipelineTest
{
    const string Folder = "Assets/Package/people/";

    static SceneObject AddVillager(float x, string? coat)
    {
        SceneObject villager = Engine.Object.Instantiate(Resources.Load<SceneObject>(Folder + "Farmer.json")!);
        villager.transform.position = new(x, 0f, 0f);
        villager.transform.rotation = Quaternion.Euler(0f, 165f, 0f);
        Animator animator = villager.GetComponent<Animator>()!;
        // Poses the figure at a fixed point, 0.2 into the "Move" state, so that the picture is the
        // same in every run. Evaluating with 0 applies the pose without advancing it.
        animator.Stop();
        animator.Play("Move", 0, 0.2f);
        animator.Evaluate(0f);
        if (coat is null)
            return villager;
        SceneObject model = Engine.Object.Instantiate(Resources.Load<SceneObject>($"{Folder}clothes/{coat}.json")!);
        // The global class CharacterMeshHelper destroys the model after combining it.
        villager.AddComponent<CharacterMeshHelper>().CombineMesh(model, coat);
        Assert.False(model.Exists());
        villager.transform.Find("Shirt")!.GetComponent<Renderer>()!.enabled = false;
        return villager;
    }

    static void Freeze(SceneObject villager, float frost)
    {
        foreach (Renderer renderer in villager.GetComponentsInChildren<Renderer>())
        {
            // Each renderer gets a frozen material of its own, which takes over the textures of
            // the old one. They must be read before `sharedMaterial` is replaced.
            var frozenMaterial = new Material(Shader.Find("Objects/Frozen")!);
            frozenMaterial.SetTexture("_BaseMap", renderer.sharedMaterial!.GetTexture("_BaseMap"));
            frozenMaterial.SetTexture("_BumpMap", renderer.sharedMaterial.GetTexture("_BumpMap"));
            frozenMaterial.SetFloat("_Frost", frost);
            renderer.sharedMaterial = frozenMaterial;
        }
    }

    [Fact]
    public void CoatsAndFrostMatchReferenceImage()
    {
        AddSun(40f, 30f);
        AddBox(new(0f, -0.5f, 0f), new(20f, 1f, 20f), new(0.4f, 0.4f, 0.3f));
        foreach (Renderer renderer in AddVillager(-1.35f, null).GetComponentsInChildren<Renderer>())
            renderer.material!.color = new(1f, 1f, 1f, 0.5f);
        AddVillager(-0.45f, "BlueCoat");
        Freeze(AddVillager(0.45f, "RedCoat"), 0.5f);
        Freeze(AddVillager(1.35f, "BlueCoat"), 1f);
        AddCamera(new(0f, 1.3f, -4f), new(0f, 0.9f, 0f)).fieldOfView = 36f;
        // A step of zero time runs the frame without moving the animation on from its pose.
        Engine.Frame.Run(0.0);
        RenderFrame();
        // `CoatTests` checks against the same image name, so a new reference affects both classes.
        Reference.Check(Device.Screen, "Coats");
    }
}
