using Engine;

namespace EngineTests.Objects;

public class ComponentCallbackTests : EngineTest
{
    sealed class Witness : Component
    {
        public readonly List<string> calls = [];

        public override void OnCreate() => calls.Add("create");

        public override void OnEnable() => calls.Add("enable");

        public override void Start() => calls.Add("start");

        public override void Update() => calls.Add("update");

        public override void LateUpdate() => calls.Add("late");

        public override void OnDisable() => calls.Add("disable");

        public override void OnDestroy() => calls.Add("destroy");
    }

    [Fact]
    public void CallbacksRunInOrderFromCreationToDestruction()
    {
        var o = new SceneObject("o");
        var witness = o.AddComponent<Witness>();
        Assert.Equal(["create", "enable"], witness.calls);
        Frame.Run();
        Engine.Object.Destroy(o);
        Assert.False(witness.Exists());
        Assert.Equal(["create", "enable", "start", "update", "late"], witness.calls);
        Frame.Run();
        Assert.Equal(["create", "enable", "start", "update", "late", "disable", "destroy"], witness.calls);
    }
}
