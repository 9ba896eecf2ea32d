using Engine;
using EngineTests.Rendering;
using VoskPallad;

namespace GameTests.World;

public sealed class CrowdTests : DrawingTest
{
    [Fact]
    public void SomebodyInACrowdIsHiddenLikeAnybodyElse()
    {
        SceneObject person = Engine.Object.Instantiate(Resources.Load<SceneObject>("Assets/Package/people/crowd/Farmer.json")!);
        foreach (bool isShown in (bool[])[false, true])
        {
            person.Show(isShown);
            Frame.Run(0.01);
            Assert.Equal(isShown ? 1 : 0, AnimationInstanceMgr.Instance.activeInstanceCount);
            Assert.All(person.GetComponentsInChildren<Renderer>(), renderer => Assert.False(renderer.enabled));
        }
    }
}
