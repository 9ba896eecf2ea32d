/*
 * Loads characters of the sample scene from their resources and puts them into fixed poses. One
 * test renders three of them and compares the screen with a reference image. The other bakes their
 * skinned meshes in many poses to find any that sink into the ground. Both go through
 * AddCharacter, which leaves the animator posed but not advanced.
 */
using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using PipelineTests;

namespace AnimationTests.Skinning;

/// <summary>Tests the characters of the sample scene in close-up.</summary>
public class SampleCharacterTests : PipelineTest
{
    const string Folder = "Assets/Package/people/";

    static Animator AddCharacter(string name, string state, float time, float x)
    {
        SceneObject person = Engine.Object.Instantiate(Resources.Load<SceneObject>($"{Folder}{name}.json")!);
        person.transform.position = new(x, 0f, 0f);
        person.transform.rotation = Quaternion.Euler(0f, 150f, 0f);
        Animator animator = person.GetComponent<Animator>()!;
        animator.Stop();
        // The state is chosen explicitly after stopping, and evaluating zero seconds applies its
        // pose without moving on from the given time.
        animator.Play(state, 0, time);
        animator.Evaluate(0f);
        return animator;
    }

    [Fact]
    public void SampleCharactersMatchReferenceImage()
    {
        AddSun(40f, 30f);
        // The box is 1 high and centred at -0.5, so its top is the ground at height 0.
        AddBox(new(0f, -0.5f, 0f), new(20f, 1f, 20f), new(0.4f, 0.4f, 0.3f));
        AddCharacter("Farmer", "Move", 0.2f, -1.1f);
        AddCharacter("Baker", "State2", 0.5f, 0f);
        AddCharacter("Smith", "State13", 0f, 1.1f);
        AddCamera(new(0f, 1.4f, -4f), new(0f, 0.9f, 0f)).fieldOfView = 36f;
        Engine.Frame.Run(0.0);
        RenderFrame();
        Reference.Check(Device.Screen, "People");
    }

    [Fact]
    public void AnimatedCharacterStaysAboveGround()
    {
        Animator animator = AddCharacter("Smith", "StartPose", 0f, 0f);
        var bakedMesh = new Mesh();
        // Eight states are sampled at nine times. The step of 0.125 is exact in binary, so the
        // loop also reaches time 1.
        foreach (
            string state in (string[])
                ["StartPose", "Move", "State2", "State4", "State12", "State13", "StateDie", "BattleIdlePlane"]
        )
            for (float time = 0f; time <= 1f; time += 0.125f)
            {
                animator.Play(state, 0, time);
                animator.Evaluate(0f);
                foreach (SkinnedMeshRenderer renderer in animator.sceneObject.GetComponentsInChildren<SkinnedMeshRenderer>())
                {
                    // The same mesh receives the result of each renderer in turn, so its bounds
                    // must be read before the next bake.
                    renderer.BakeMesh(bakedMesh);
                    Assert.True(
                        bakedMesh.bounds.min.y > -0.02f,
                        $"{renderer.name} at {time} of {state}: {bakedMesh.bounds.min.y}"
                    );
                }
            }
    }
}
