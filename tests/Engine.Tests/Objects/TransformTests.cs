using Engine;

namespace EngineTests.Objects;

public class TransformTests : EngineTest
{
    readonly Transform parent;
    readonly Transform child;

    public TransformTests()
    {
        parent = new SceneObject("parent").transform;
        child = new SceneObject("child").transform;
    }

    [Fact]
    public void WorldValuesFollowTheParents()
    {
        child.SetParent(parent, worldPositionStays: false);
        child.localPosition = new(0f, 0f, 1f);
        parent.position = new(10f, 0f, 0f);
        parent.eulerAngles = new(0f, 90f, 0f);
        parent.localScale = new(2f, 2f, 2f);
        AssertNear(new(12f, 0f, 0f), child.position);
        AssertNear(Vector3.right, child.forward);
        AssertNear(new(2f, 2f, 2f), child.lossyScale);
        child.LookAt(child.position);
        AssertNear(Vector3.right, child.forward);

        child.position = new(1f, 2f, 3f);
        child.rotation = Quaternion.identity;
        AssertNear(new(1f, 2f, 3f), child.position);
        AssertNear(Vector3.forward, child.forward);
        AssertNear(new(1f, 2f, 3f), child.TransformPoint(Vector3.zero));
        AssertNear(new(0f, 0f, 5f), child.InverseTransformPoint(child.TransformPoint(new(0f, 0f, 5f))));
    }

    [Fact]
    public void ANewParentKeepsThePlaceInTheWorldOrTheLocalValues()
    {
        parent.SetPositionAndRotation(new(5f, -3f, 2f), Quaternion.Euler(30f, 60f, 90f));
        parent.localScale = new(2f, 2f, 2f);
        var rotation = Quaternion.Euler(10f, 20f, 30f);
        child.SetPositionAndRotation(new(1f, 2f, 3f), rotation);
        child.localScale = new(1f, -3f, 1f);

        child.parent = parent;
        AssertNear(new(1f, 2f, 3f), child.position);
        Assert.Equal(rotation, child.rotation, (a, b) => a == b);
        AssertNear(new(0.5f, -1.5f, 0.5f), child.localScale);

        Vector3 local = child.localPosition;
        child.SetParent(null, worldPositionStays: false);
        Assert.Equal(local, child.position);
    }

    [Fact]
    public void HasChangedHearsOfEveryChangeAbove()
    {
        child.SetParent(parent);
        Assert.True(child.hasChanged);
        for (int i = 0; i < 3; i++)
        {
            child.hasChanged = false;
            Assert.False(child.hasChanged);
            // Nobody reads the pose in between.
            parent.localPosition = new(i, 0f, 0f);
            Assert.True(child.hasChanged);
        }
    }

    [Fact]
    public void ChildrenHaveAnOrderAndAreFoundByPath()
    {
        var names = new[] { "a", "b", "c" };
        foreach (string name in names)
            new SceneObject(name, active: false).transform.SetParent(parent);
        child.SetParent(parent.GetChild(1));
        parent.GetChild(2).siblingIndex = 0;
        Assert.Equal(["c", "a", "b"], Enumerable.Range(0, 3).Select(i => parent.GetChild(i).name));
        Assert.Same(child, parent.Find("b/child"));
        Assert.Null(parent.Find("child"));
        Assert.Throws<ArgumentException>(() => parent.SetParent(child));

        parent.DetachChildren();
        Assert.Equal(0, parent.childCount);
        Assert.Equal(["parent", "c", "a", "b"], SceneManager.activeScene.GetRootObjects().Select(o => o.name));
    }

    sealed class FlatTransform : Transform;

    [Fact]
    public void AnotherKindOfTransformTakesThePlaceOfTheFirst()
    {
        child.SetParent(parent);
        parent.position = new(1f, 2f, 3f);
        Assert.Equal(new Vector3(1f, 2f, 3f), child.position);
        var former = parent;
        var replacement = parent.sceneObject.AddComponent<FlatTransform>();
        Assert.Same(replacement, parent.sceneObject.transform);
        Assert.Same(replacement, parent.sceneObject.AddComponent<Transform>());
        Assert.Same(replacement, child.parent);
        Assert.False(former.Exists());
        replacement.localPosition += Vector3.right;
        Assert.Equal(new Vector3(2f, 2f, 3f), child.position);

        // Who still holds the first one means the object.
        child.SetParent(null);
        child.SetParent(former);
        Assert.Same(replacement, child.parent);
        Assert.Throws<ArgumentException>(() => former.SetParent(child));
    }
}
