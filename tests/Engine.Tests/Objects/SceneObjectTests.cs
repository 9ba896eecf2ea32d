/*
 * Checks how components and objects are found by type, interface, name and tag, and how a
 * singleton is found or created. Lookups skip inactive objects unless told otherwise, and they
 * reflect a changed tag, activation or destruction at once, without a frame in between. The nested
 * types Marked and Single exist only to be searched for.
 */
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
        var inactiveObject = new SceneObject("off", active: false);
        var child = new SceneObject("child");
        inactiveObject.transform.SetParent(parent.transform);
        child.transform.SetParent(parent.transform);
        Marked inactive = inactiveObject.AddComponent<Marked>(),
            active = child.AddComponent<Marked>();

        Assert.Same(active, child.GetComponent<IMarked>());
        Assert.Same(active, child.GetComponent(typeof(Marked)));
        Assert.Same(active, child.GetComponent("Marked"));
        Assert.Same(child.transform, child.GetComponent<Transform>());
        Assert.Equal([active], parent.GetComponentsInChildren<Marked>());
        // The results follow the order of the children, so the component of the inactive child,
        // attached first, comes first.
        Assert.Equal([inactive, active], parent.GetComponentsInChildren(typeof(Marked), includeInactive: true));
        // The search through parents begins at the object itself, whereas GetComponent does not
        // look into children.
        Assert.Same(parent.transform, parent.GetComponentInParent<Transform>());
        Assert.Null(parent.GetComponent<Marked>());
        Assert.Same(active, SceneObject.FindComponent<Marked>());

        Engine.Object.Destroy(active);
        // No frame has run since Destroy, so lookups must leave out a component whose destruction
        // is still pending.
        Assert.Null(child.GetComponent<Marked>());
        Assert.Empty(SceneObject.FindComponents<IMarked>());
    }

    [Fact]
    public void ObjectsAreFoundByNameAndTag()
    {
        SceneObject a = new("a") { tag = "Fur" },
            b = new("b") { tag = "Fur" },
            inactiveObject = new("c", active: false) { tag = "Fur" };
        Assert.Same(b, SceneObject.Find("b"));
        Assert.Null(SceneObject.Find("c"));
        Assert.Equal([a, b], SceneObject.FindAllWithTag("Fur"));

        a.tag = "Other";
        inactiveObject.SetActive(true);
        // "a" left the list with its new tag, and the third object joined it on activation.
        Assert.Equal([b, inactiveObject], SceneObject.FindAllWithTag("Fur"));
        Engine.Object.Destroy(b);
        Assert.Same(inactiveObject, SceneObject.FindWithTag("Fur"));
        Assert.Empty(SceneObject.FindAllWithTag("Unused"));
    }

    sealed class Single : MonoSingleton<Single>
    {
        /// <summary>
        /// Counts the calls to Init, to show that it ran exactly once for the created instance.
        /// </summary>
        public int initCount;

        public override void Init() => initCount++;
    }

    [Fact]
    public void SingletonIsFoundOrCreatedBelowBoot()
    {
        // This object has the right name but is not a root, so the singleton must not be placed
        // below it.
        new SceneObject("Boot").transform.SetParent(new SceneObject("other parent").transform);
        // Like the first scene, this one has a root object "Boot". It is kept with its children when the scene is unloaded.
        var boot = new SceneObject("Boot");
        Single created = Single.Instance;
        Assert.Equal(("Single", boot.transform, 1), (created.name, created.transform.parent, created.initCount));
        // Creating the singleton has moved the boot object, and the singleton with it, out of the
        // active scene.
        Assert.NotSame(SceneManager.activeScene, created.sceneObject.scene);
        Assert.Same(created, Single.Instance);
        // The instance must be gone before the next part. Otherwise, Instance could return it
        // instead of the authored component.
        created.DestroySelf();
        Assert.False(created.Exists());

        Single authored = new SceneObject("authored").AddComponent<Single>();
        // A component that already exists is used instead of a new one. It also leaves the active
        // scene, although it is not below the boot object.
        Assert.Same(authored, Single.Instance);
        Assert.NotSame(SceneManager.activeScene, authored.sceneObject.scene);
    }
}
