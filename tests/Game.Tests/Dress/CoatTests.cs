/*
 * Draws four farmers in a row, 0.9 apart, and compares the screen with a reference image. `Add`
 * creates a farmer in a fixed pose, with a coat if one is named, and `Freeze` gives a finished
 * figure frozen materials. The order matters, as `Freeze` reaches only the renderers that are
 * already there.
 */
using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using PipelineTests;

namespace GameTests.Dress;

/// <summary>Renders a villager of the sample scene: fading out, with a coat, partly frozen and completely frozen.</summary>
public class CoatTests : PipelineTest
{
    const string Folder = "Assets/Package/people/";

    static SceneObject Add(float x, string? coat)
    {
        SceneObject person = Engine.Object.Instantiate(Resources.Load<SceneObject>(Folder + "Farmer.json")!);
        person.transform.position = new(x, 0f, 0f);
        person.transform.rotation = Quaternion.Euler(0f, 165f, 0f);
        Animator animator = person.GetComponent<Animator>()!;
        animator.Stop();
        // Starts "Move" at 0.2 of its length; `Evaluate(0f)` then applies this pose without
        // letting time pass.
        animator.Play("Move", 0, 0.2f);
        animator.Evaluate(0f);
        if (coat is null)
            return person;
        SceneObject model = Engine.Object.Instantiate(Resources.Load<SceneObject>($"{Folder}clothes/{coat}.json")!);
        // The global class CharacterMeshHelper destroys the model after combining it.
        person.AddComponent<CharacterMeshHelper>().CombineMesh(model, coat);
        Assert.False(model.Exists());
        // The coat takes the place of the shirt, which would otherwise be drawn as well.
        person.transform.Find("Shirt")!.GetComponent<Renderer>()!.enabled = false;
        return person;
    }

    static void Freeze(SceneObject person, float frost)
    {
        foreach (Renderer part in person.GetComponentsInChildren<Renderer>())
        {
            var ice = new Material(Shader.Find("Objects/Frozen")!);
            // Reads from the old material, so it has to run before `sharedMaterial` is
            // overwritten. Color and relief stay those of the clothing.
            ice.SetTexture("_BaseMap", part.sharedMaterial!.GetTexture("_BaseMap"));
            ice.SetTexture("_BumpMap", part.sharedMaterial.GetTexture("_BumpMap"));
            ice.SetFloat("_Frost", frost);
            part.sharedMaterial = ice;
        }
    }

    [Fact]
    public void FitAndFreeze()
    {
        AddSun(40f, 30f);
        AddBox(new(0f, -0.5f, 0f), new(20f, 1f, 20f), new(0.4f, 0.4f, 0.3f));
        foreach (Renderer part in Add(-1.35f, null).GetComponentsInChildren<Renderer>())
            part.material!.color = new(1f, 1f, 1f, 0.5f);
        Add(-0.45f, "BlueCoat");
        Freeze(Add(0.45f, "RedCoat"), 0.5f);
        Freeze(Add(1.35f, "BlueCoat"), 1f);
        AddCamera(new(0f, 1.3f, -4f), new(0f, 0.9f, 0f)).fieldOfView = 36f;
        // Runs a frame of no length, which keeps the pose that `Add` has set.
        Engine.Frame.Run(0.0);
        RenderFrame();
        Reference.Check(Device.Screen, "Coats");
    }
}
