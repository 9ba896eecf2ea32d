/*
 * Renders four people in a row, first with animators and then as instances of a crowd, and writes
 * each picture to a PNG file in /tmp. Both passes use the same places, clips and relative time, so
 * the two pictures can be laid side by side.
 */
using Engine;
using Engine.Rendering;
using PipelineTests;
using VoskPallad;

namespace RenderFeaturesTests.GameFeatures;

public class CrowdTests : PipelineTest
{
    const string Folder = "Assets/Package/people/";

    static readonly string[] people = ["Farmer", "Baker", "Smith", "Weaver"];

    public CrowdTests()
    {
        AddSun(40f, 30f);
        AddBox(new(0f, -0.5f, 0f), new(20f, 1f, 20f), new(0.4f, 0.4f, 0.3f));
        // Setting the environment variable BIG to 1 gives larger pictures with more detail.
        if (Environment.GetEnvironmentVariable("BIG") == "1")
            Resize(1280, 900);
        AddCamera(new(0f, 2.4f, -9f), new(0f, 0.9f, 0f)).fieldOfView = 26f;
    }

    static SceneObject Add(string file, int place)
    {
        var person = Engine.Object.Instantiate(Resources.Load<SceneObject>(Folder + file + ".json")!);
        // Places 0 to 3 give x = -1.65, -0.55, 0.55 and 1.65, a row centered in front of the
        // camera.
        person.transform.position = new(place * 1.1f - 1.65f, 0f, 0f);
        person.transform.rotation = Quaternion.Euler(0f, 150f, 0f);
        return person;
    }

    static void AddSingle(string name, int place, string clip, float time)
    {
        Animator animator = Add(name, place).GetComponent<Animator>()!;
        animator.Stop();
        animator.Play(clip, 0, time);
        // Evaluating with a step of zero applies the pose at the requested time without advancing
        // it.
        animator.Evaluate(0f);
    }

    static AnimationInstance AddToCrowd(string name, int place, string clip, float time)
    {
        var figure = Add("crowd/" + name, place).GetComponent<AnimationInstance>()!;
        Engine.Frame.Run(0.0);
        figure.PlayAnimation(figure.FindAnimationInfo(TextHash.Of(clip)));
        // Converts the relative time to a frame: 0.3 of 31 frames is frame 9.
        figure.curFrame = time * (figure.GetCurrentAnimationInfo()!.totalFrame - 1);
        return figure;
    }

    static Color[] Picture(string name)
    {
        RenderFrame();
        RenderFrame();
        // The name must differ between calls, because an existing file is overwritten.
        File.WriteAllBytes($"/tmp/crowd-{name}.png", ScreenCapture.Picture(Device.Screen));
        Device.Screen.Use();
        return [];
    }

    [Fact]
    public void LookLikeSingleFigures()
    {
        for (int i = 0; i < people.Length; i++)
            AddSingle(people[i], i, i % 2 == 0 ? "Move" : "State2", 0.3f);
        Picture("single");
        // This must happen before the crowd is added, or both groups would stand in the same
        // places.
        foreach (Animator single in SceneObject.FindComponents<Animator>())
            Engine.Object.Destroy(single.sceneObject);
        for (int i = 0; i < people.Length; i++)
            AddToCrowd(people[i], i, i % 2 == 0 ? "Move" : "State2", 0.3f);
        Picture("crowd");
    }
}
