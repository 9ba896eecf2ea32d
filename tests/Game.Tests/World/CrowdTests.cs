/*
 * Checks that a crowd character can be hidden and shown by two routes, Show and
 * SetRendererEnabled. AnimationInstanceMgr draws the character, so the instance count tells
 * whether it is visible, and its own renderers stay disabled throughout.
 */
using Engine;
using EngineTests.Rendering;
using VoskEngine;
using VoskPallad;

namespace GameTests.World;

public sealed class CrowdTests : DrawingTest
{
    [Fact]
    public void CrowdCharacterCanBeHidden()
    {
        SceneObject character = Engine.Object.Instantiate(
            Resources.Load<SceneObject>("Assets/Package/people/crowd/Farmer.json")!
        );
        MaterialHelper materials = character.AddComponent<MaterialHelper>();
        foreach (bool isShown in (bool[])[false, true])
        {
            foreach (Action<bool> show in (Action<bool>[])[character.Show, materials.SetRendererEnabled])
            {
                show(isShown);
                Frame.Run(0.01);
                Assert.Equal(isShown ? 1 : 0, AnimationInstanceMgr.Instance.activeInstanceCount);
                Assert.All(character.GetComponentsInChildren<Renderer>(), renderer => Assert.False(renderer.enabled));
                // Restores the opposite state, so that the second route has a real change to make.
                show(!isShown);
            }
        }
        character.SetActive(false);
        // Enabling the renderers must not bring back an inactive character.
        materials.SetRendererEnabled(true);
        Frame.Run(0.01);
        Assert.Equal(0, AnimationInstanceMgr.Instance.activeInstanceCount);
    }
}
