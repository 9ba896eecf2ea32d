using Engine;

namespace EngineTests.Objects;

public class SceneObjectTests : EngineTest
{
    interface IMarked;

    sealed class Marked : Component, IMarked;

    [Fact]
    public void ComponentsAreFoundByTypeBaseInterfaceAndName()
    {
        var parent = new SceneObject("parent");
        var off = new SceneObject("off", active: false);
        var child = new SceneObject("child");
        off.transform.SetParent(parent.transform);
        child.transform.SetParent(parent.transform);
        Marked hidden = off.AddComponent<Marked>(),
            shown = child.AddComponent<Marked>();

        Assert.Same(shown, child.GetComponent<IMarked>());
        Assert.Same(shown, child.GetComponent(typeof(Marked)));
        Assert.Same(shown, child.GetComponent("Marked"));
        Assert.Same(child.transform, child.GetComponent<Transform>());
        Assert.Equal([shown], parent.GetComponentsInChildren<Marked>());
        Assert.Equal([hidden, shown], parent.GetComponentsInChildren(typeof(Marked), includeInactive: true));
        Assert.Same(parent.transform, parent.GetComponentInParent<Transform>());
        Assert.Null(parent.GetComponent<Marked>());
        Assert.Same(shown, SceneObject.FindComponent<Marked>());

        Engine.Object.Destroy(shown);
        Assert.Null(child.GetComponent<Marked>());
        Assert.Empty(SceneObject.FindComponents<IMarked>());
    }

    [Fact]
    public void ObjectsAreFoundByNameAndTag()
    {
        SceneObject a = new("a") { tag = "Fur" },
            b = new("b") { tag = "Fur" },
            off = new("c", active: false) { tag = "Fur" };
        Assert.Same(b, SceneObject.Find("b"));
        Assert.Null(SceneObject.Find("c"));
        Assert.Equal([a, b], SceneObject.FindAllWithTag("Fur"));

        a.tag = "Other";
        off.SetActive(true);
        Assert.Equal([b, off], SceneObject.FindAllWithTag("Fur"));
        Engine.Object.Destroy(b);
        Assert.Same(off, SceneObject.FindWithTag("Fur"));
        Assert.Empty(SceneObject.FindAllWithTag("Unused"));
    }

    sealed class Single : MonoSingleton<Single>
    {
        public int inits;

        public override void Init() => inits++;
    }

    [Fact]
    public void ASingletonIsFoundOrMadeBelowBoot()
    {
        new SceneObject("Boot").transform.SetParent(new SceneObject("other parent").transform);
        // Like the first scene, this one has a root object "Boot". It is kept with its children when the scene is unloaded.
        var boot = new SceneObject("Boot");
        Single made = Single.Instance;
        Assert.Equal(("Single", boot.transform, 1), (made.name, made.transform.parent, made.inits));
        Assert.NotSame(SceneManager.activeScene, made.sceneObject.scene);
        Assert.Same(made, Single.Instance);
        made.DestroySelf();
        Assert.False(made.Exists());

        Single authored = new SceneObject("authored").AddComponent<Single>();
        Assert.Same(authored, Single.Instance);
        Assert.NotSame(SceneManager.activeScene, authored.sceneObject.scene);
    }
}
